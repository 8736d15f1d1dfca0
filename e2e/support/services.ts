import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { PROJECT_ROOT } from '../../services/client-build.ts';
import { startStack } from '../../services/stack.ts';

declare module 'vitest' {
  interface ProvidedContext {
    siteUrl: string;
    backendUrl: string;
    chartsUrl: string;
    anonKey: string;
    /** The client's build that the site serves, and the folder that holds the sent e-mails. */
    clientDir: string;
    dataDir: string;
  }
}

/** Starts the local services once for all browser tests, with an empty database. */
export default async function setup(project: TestProject) {
  const dataDir = join(PROJECT_ROOT, '.local', 'e2e');
  const clientDir = join(PROJECT_ROOT, '.local', 'e2e-site');
  rmSync(dataDir, { recursive: true, force: true });
  const stack = await startStack({
    port: Number(process.env.E2E_PORT ?? 4380),
    dataDir,
    chartsDir: join(PROJECT_ROOT, '.local'),
    outDir: clientDir,
    log: () => {},
  });
  project.provide('siteUrl', stack.url);
  project.provide('backendUrl', stack.backendUrl);
  project.provide('chartsUrl', stack.chartsUrl);
  project.provide('anonKey', stack.anonKey);
  project.provide('clientDir', clientDir);
  project.provide('dataDir', dataDir);
  return () => stack.close();
}
