import { createHash, generateKeyPairSync, randomBytes } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, readdir, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import { basename, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { selfSignedCertificate } from '../../src/node/certificate.ts';
import { answerFailure } from '../answer-failure.ts';
import { listen } from '../listen.ts';
import type { RunningService } from '../service.ts';

const DAY_MS = 86_400_000;

export interface UpdateService extends RunningService {
  /** The certificate, for whoever shall trust the service. */
  ca: string;
}

/**
 * The maker's update server. What it offers are the files in the folder of each system and processor,
 * as `linux-x64/DUDAriva-1.3.0.AppImage`: the newest by its name.
 */
export async function startUpdates(options: {
  port: number;
  folder: string;
}): Promise<UpdateService> {
  const { port, folder } = options;
  await mkdir(folder, { recursive: true });
  const { key, pem } = makeCertificate();
  const server = createServer({ key, cert: pem }, (request, response) => {
    serve(folder, request, response).catch((error: unknown) =>
      answerFailure('Updates', request, response, error),
    );
  });
  const { url, close } = await listen(server, port);
  return { url: url.replace(/^http:/, 'https:'), close, ca: pem };
}

/** What the site's pages offer, by the file that they link to. */
const LATEST: Readonly<Record<string, string>> = {
  'arm64.dmg': 'mac-arm64',
  'x64.dmg': 'mac-x64',
  'setup.exe': 'win-x64',
  'x64.AppImage': 'linux-x64',
  'arm64.AppImage': 'linux-arm64',
};

async function serve(
  folder: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const latest = LATEST[/^\/desktop\/latest\/([\w.]+)$/.exec(request.url ?? '')?.[1] ?? ''];
  if (latest) {
    const release = await newestIn(join(folder, latest));
    const location = release?.files[0] && `/desktop/${release.files[0].url}`;
    response.writeHead(location ? 302 : 404, location ? { location } : {}).end();
    return;
  }
  const [, system = '', name] =
    /^\/desktop\/([a-z\d]+-[a-z\d]+)(?:\.json|\/([^/?]+))$/.exec(request.url ?? '') ?? [];
  const place = join(folder, system);
  if (system && name === undefined) {
    const release = await newestIn(place);
    response.writeHead(release ? 200 : 404, { 'content-type': 'application/json' });
    response.end(JSON.stringify(release ?? { error: 'no release' }));
    return;
  }
  const file = join(place, basename(decodeURIComponent(name ?? '')));
  const size =
    name &&
    (await stat(file)
      .then((found) => found.size)
      .catch(() => null));
  if (!size) {
    response.writeHead(404).end();
    return;
  }
  response.writeHead(200, { 'content-length': size, 'content-type': 'application/octet-stream' });
  await pipeline(createReadStream(file), response);
}

async function newestIn(folder: string) {
  const names = await readdir(folder).catch(() => []);
  const releases = names.flatMap((name) => {
    const version = /\d+\.\d+\.\d+/.exec(name)?.[0];
    return version ? [{ name, version }] : [];
  });
  const newest = releases
    .toSorted((a, b) => a.version.localeCompare(b.version, 'en', { numeric: true }))
    .at(-1);
  if (!newest) return null;
  const file = join(folder, newest.name);
  const hash = createHash('sha512');
  await pipeline(createReadStream(file), hash);
  const url = `${basename(folder)}/${encodeURIComponent(newest.name)}`;
  const { size } = await stat(file);
  return {
    version: newest.version,
    files: [{ url, size, sha512: hash.digest('hex') }],
    notes: `What is new in ${newest.version}`,
  };
}

function makeCertificate() {
  const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const { pem } = selfSignedCertificate({
    key: privateKey,
    commonName: 'localhost',
    serial: randomBytes(16),
    notBefore: new Date(Date.now() - DAY_MS),
    notAfter: new Date(Date.now() + 365 * DAY_MS),
  });
  return { key: privateKey.export({ type: 'pkcs8', format: 'pem' }), pem };
}
