import { createPrivateKey, type KeyObject } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { hostedClientSettings } from '../desktop/build/client-settings.ts';
import { type Signer, signerWith } from '../desktop/build/openpgp-signing.ts';
import { type PackageOptions, packDesktop } from '../desktop/build/package.ts';
import { ensureWorldBasemap } from '../desktop/build/world-basemap.ts';
import { passKeysIn, releasesIn, stackPlaces } from '../services/stack.ts';
import { ensureClientBuild } from '../site-build/client-build.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';

// `npm run package`: the desktop application in one file, for Linux machines without Node.

const SYSTEM = `linux-${process.arch}`;
const DATA = join(PROJECT_ROOT, '.local');
const CLIENT = join(DATA, 'package-client');

type Services = Pick<PackageOptions, 'settings' | 'feed'> & { client: Record<string, string> };

try {
  const { version } = JSON.parse(readFileSync(join(PROJECT_ROOT, 'package.json'), 'utf8'));
  const signer = signerIn(process.env.RELEASE_KEY_FILE);
  const hosted = hostedClientSettings();
  const { client, ...services } = hosted ? hostedServices(hosted) : localServices();
  await Promise.all([
    ensureClientBuild({ outDir: CLIENT, settings: client }),
    ensureWorldBasemap(),
  ]);
  const { folder } = releasesIn(DATA);
  const place = await packDesktop({ ...services, version, signer, folder, client: CLIENT });
  console.log(`DUDAriva ${version} is in ${place}`);
  if (!hosted) {
    const { SITE_ORIGIN: site } = client;
    console.log(
      `It works with the services of this machine: start them with npm start, on ${site}`,
    );
  }
  if (!signer) console.log("It isn't signed, so it won't update itself: see RELEASE_KEY_FILE.");
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}

function hostedServices(client: Record<string, string>): Services {
  const { UPDATE_FEED: folder } = client;
  return {
    client,
    settings: process.env,
    feed: folder
      ? { feed: `${folder.replace(/\/$/, '')}/${SYSTEM}.json`, domain: new URL(folder).hostname }
      : null,
  };
}

/** Those of `npm start`, which need not run now. */
function localServices(): Services {
  const port = Number(process.env.PORT ?? 4180);
  const { clientSettings: client } = stackPlaces({ port, dataDir: DATA });
  return {
    client,
    settings: { ...client, ZAVO_PASS_KEYS: passKeysIn(DATA) },
    feed: {
      feed: `https://localhost:${port + 4}/desktop/${SYSTEM}.json`,
      domain: 'localhost',
      ca: releasesIn(DATA).identity.certificate,
    },
  };
}

function signerIn(file: string | undefined): Signer | null {
  if (!file) return null;
  let key: KeyObject | null = null;
  try {
    key = createPrivateKey(readFileSync(file));
  } catch {
    // Said below.
  }
  if (key?.asymmetricKeyType !== 'ed25519')
    throw new Error(
      `RELEASE_KEY_FILE names ${file}, and there is no Ed25519 key. This makes one: openssl genpkey -algorithm ed25519 -out release.pem`,
    );
  return signerWith(key, 'DUDAriva releases');
}
