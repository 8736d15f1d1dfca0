import { mkdirSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { PROJECT_ROOT } from '../../services/client-build.ts';
import { listen } from '../../services/listen.ts';
import { startStack } from '../../services/stack.ts';
import { listenAlone, socketIn } from '../../src/node/sole-listener.ts';

declare module 'vitest' {
  interface ProvidedContext {
    siteUrl: string;
    backendUrl: string;
    chartsUrl: string;
    weatherUrl: string;
    anonKey: string;
    /** The client's build that the site serves, and the folder that holds the sent e-mails. */
    clientDir: string;
    dataDir: string;
  }
}

/** Starts the local services once for all browser tests, with an empty database. */
export default async function setup(project: TestProject) {
  const port = Number(process.env.E2E_PORT ?? (await freePorts()));
  const dataDir = join(PROJECT_ROOT, '.local', `e2e-${port}`);
  const clientDir = join(dataDir, 'site');
  mkdirSync(dataDir, { recursive: true });
  const alone = await listenAlone(socketIn(dataDir, 'tests.sock'));
  if (!alone) throw new Error(`Browser tests run on port ${port} already; name one in E2E_PORT.`);
  // The keys stay, and with them the client's build.
  for (const old of ['backend/database', 'mail']) {
    rmSync(join(dataDir, old), { recursive: true, force: true });
  }
  const stack = await startStack({
    port,
    dataDir,
    chartsDir: join(PROJECT_ROOT, '.local'),
    outDir: clientDir,
    log: () => {},
  });
  project.provide('siteUrl', stack.url);
  project.provide('backendUrl', stack.backendUrl);
  project.provide('chartsUrl', stack.chartsUrl);
  project.provide('weatherUrl', stack.weatherUrl);
  project.provide('anonKey', stack.anonKey);
  project.provide('clientDir', clientDir);
  project.provide('dataDir', dataDir);
  return async () => {
    await stack.close();
    alone.close();
  };
}

/** The first of four ports in a row that nobody uses: another copy of the project may be tested too. */
async function freePorts(): Promise<number> {
  for (let port = 4380; port < 4680; port += 4) if (await areFree(port)) return port;
  throw new Error('All ports for browser tests are in use; name one in E2E_PORT.');
}

async function areFree(first: number): Promise<boolean> {
  const tries = [0, 1, 2, 3].map((step) => listen(createServer(), first + step));
  const opened = await Promise.allSettled(tries);
  await Promise.all(opened.map((one) => one.status === 'fulfilled' && one.value.close()));
  return opened.every(({ status }) => status === 'fulfilled');
}
