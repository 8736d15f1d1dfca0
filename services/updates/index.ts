/*
 * Offers a folder of releases over HTTPS, under the given identity or one made for this run.
 * `serve` answers each request with either a JSON description of a system's newest release or the
 * bytes of one file, and a failure on the way goes to `answerFailure`. The folder is read anew for
 * each request, so a release that is added needs no restart.
 */
import { createReadStream } from 'node:fs';
import { mkdir, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import { basename, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { answerFailure } from '../answer-failure.ts';
import { listen } from '../listen.ts';
import type { RunningService } from '../service.ts';
import { type Identity, newIdentity } from './certificate.ts';
import { describeRelease, newestRelease } from './releases.ts';

export interface UpdateService extends RunningService {
  /** The certificate, for whoever shall trust the service. */
  ca: string;
}

/** The maker's update server: it offers the newest release of each system. */
export async function startUpdates(options: {
  port: number;
  folder: string;
  identity?: Identity;
}): Promise<UpdateService> {
  const { port, folder, identity = newIdentity() } = options;
  const { key, certificate } = identity;
  await mkdir(folder, { recursive: true });
  const server = createServer({ key, cert: certificate }, (request, response) => {
    serve(folder, request, response).catch((error: unknown) =>
      answerFailure('Updates', request, response, error),
    );
  });
  const { url, close } = await listen(server, port);
  return { url: url.replace(/^http:/, 'https:'), close, ca: certificate };
}

async function serve(
  folder: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  // `/desktop/linux-x64.json` gives a system and no name, `/desktop/linux-x64/a.AppImage` gives
  // both. Another address gives neither and falls through to the 404.
  const [, system = '', name] =
    /^\/desktop\/([a-z\d]+-[a-z\d]+)(?:\.json|\/([^/?]+))$/.exec(request.url ?? '') ?? [];
  const place = join(folder, system);
  if (system && name === undefined) {
    const newest = await newestRelease(place);
    response.writeHead(newest ? 200 : 404, { 'content-type': 'application/json' });
    response.end(
      JSON.stringify(
        newest
          ? { ...(await describeRelease(newest)), notes: `What is new in ${newest.version}` }
          : { error: 'no release' },
      ),
    );
    return;
  }
  // Decoding comes before `basename`, so `a%2Fb` becomes `b`: a slash that was encoded is cut off
  // too.
  const file = join(place, basename(decodeURIComponent(name ?? '')));
  const size =
    name &&
    (await stat(file)
      .then((found) => found.size)
      .catch(() => null));
  // No name, no such file and an empty file all end here.
  if (!size) {
    response.writeHead(404).end();
    return;
  }
  response.writeHead(200, { 'content-length': size, 'content-type': 'application/octet-stream' });
  await pipeline(createReadStream(file), response);
}
