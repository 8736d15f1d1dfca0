import { fork } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { ensureClientBuild } from '../site-build/client-build.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { hostedClientSettings } from './build/client-settings.ts';
import { compilePageScripts } from './build/page-scripts.ts';
import { ensureWorldBasemap } from './build/world-basemap.ts';
import { launch, type Surroundings } from './src/main.ts';

// Starts the application from its source tree, with the local services unless the settings name a
// hosted backend.

const CLIENT_DIR = join(PROJECT_ROOT, 'dist-mirl');

const { version } = JSON.parse(readFileSync(join(PROJECT_ROOT, 'package.json'), 'utf8'));
await compilePageScripts().catch((error: Error) => {
  console.error(error.message);
  process.exit(1);
});
await launch({
  version,
  packaged: false,
  async surroundings() {
    const hosted = hostedClientSettings();
    const services = hosted ? hostedServices(hosted) : localServices();
    const [surroundings] = await Promise.all([services, ensureWorldBasemap()]);
    return surroundings;
  },
});

async function hostedServices(settings: Record<string, string>): Promise<Surroundings> {
  await ensureClientBuild({ outDir: CLIENT_DIR, settings });
  return { siteFolder: CLIENT_DIR, settings: process.env };
}

/** In a process of their own, which ends with this one, however this one ends. */
function localServices(): Promise<Surroundings> {
  const services = fork(join(PROJECT_ROOT, 'services', 'start.ts'), {
    cwd: PROJECT_ROOT,
    execArgv: ['--import', 'tsx'],
  });
  return new Promise((resolve) => {
    // The services have printed why they ended.
    const failed = () => process.exit(1);
    services.once('exit', failed);
    services.once('message', (settings: Record<string, string>) => {
      services.off('exit', failed);
      // Packs come from this machine, which the core's own downloads would refuse otherwise.
      process.env.ZAVO_OVERNIGHT_TEST_ORIGIN ??= settings.OFFLINE_BASE_URL;
      resolve({ siteFolder: CLIENT_DIR, settings });
    });
  });
}
