import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { compilePageScripts } from '../../desktop/build/page-scripts.ts';
import { ensureWorldBasemap } from '../../desktop/build/world-basemap.ts';
import { PROJECT_ROOT } from '../../src/node/project-root.ts';
import { listenAlone, socketIn } from '../../src/node/sole-listener.ts';
import { freePorts } from './free-ports.ts';
import { siteFolderOf, startTrialSite } from './trial-page.ts';

declare module 'vitest' {
  interface ProvidedContext {
    siteUrl: string;
    backendUrl: string;
    chartsUrl: string;
    weatherUrl: string;
    anonKey: string;
    passKeys: string;
    /** The client's build that the site serves, and the folder that holds the sent e-mails. */
    clientDir: string;
    dataDir: string;
  }
}

/** Starts the local services once for all browser tests, with an empty database. */
export default async function setup(project: TestProject) {
  const port = Number(process.env.E2E_PORT ?? (await freePorts(4380)));
  const dataDir = join(PROJECT_ROOT, '.local', `e2e-${port}`);
  mkdirSync(dataDir, { recursive: true });
  const alone = await listenAlone(socketIn(dataDir, 'tests.sock'));
  if (!alone) throw new Error(`Browser tests run on port ${port} already; name one in E2E_PORT.`);
  const [stack] = await Promise.all([
    startTrialSite(port, dataDir),
    compilePageScripts(['e2e/support/shell-bridge.ts']),
    ensureWorldBasemap(),
  ]);
  project.provide('siteUrl', stack.url);
  project.provide('backendUrl', stack.backendUrl);
  project.provide('chartsUrl', stack.chartsUrl);
  project.provide('weatherUrl', stack.weatherUrl);
  project.provide('anonKey', stack.anonKey);
  project.provide('passKeys', stack.passKeys);
  project.provide('clientDir', siteFolderOf(dataDir));
  project.provide('dataDir', dataDir);
  return async () => {
    await stack.close();
    alone.close();
  };
}
