import { delimiter, join, resolve } from 'node:path';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { shareStack } from './shared-stack.ts';

const port = Number(process.env.PORT ?? 4180);

// Started by the desktop application, the services tell it where they are and end with it.
const leave = () => process.exit(0);
process.on('disconnect', leave);

try {
  if (!Number.isInteger(port) || port < 1 || port > 65_531) {
    throw new Error(`PORT must be a port number, not "${process.env.PORT}".`);
  }
  const stack = await shareStack({
    port,
    dataDir: join(PROJECT_ROOT, '.local'),
    outDir: join(PROJECT_ROOT, 'dist-mirl'),
    extraFeatureFiles: chartData(process.env.CHART_DATA),
    ...(process.env.SERVES_SITE && { siteAddress: new URL(process.env.SERVES_SITE).origin }),
    ...(process.env.HOST_NAME && { hostName: process.env.HOST_NAME }),
    log: (line) => console.log(line),
  });
  let stopping = false;
  const stop = () => {
    if (stopping) process.exit(1);
    stopping = true;
    stack.close().then(leave, (failure: unknown) => {
      console.error(failure);
      process.exit(1);
    });
  };
  process.on('SIGINT', stop);
  process.on('SIGTERM', stop);
  process.off('disconnect', leave).on('disconnect', stop);
  // Who started them may have ended before anything here could hear it.
  if (process.connected === false) stop();
  else {
    process.send?.({
      MIRL_SUPABASE_URL: stack.backendUrl,
      TILE_WORKER_BASE: stack.chartsUrl,
      OFFLINE_BASE_URL: stack.chartsUrl,
      NWS_BASE_URL: stack.weatherUrl,
      SITE_ORIGIN: stack.url,
      ZAVO_PASS_KEYS: stack.passKeys,
    });
  }
  console.log('Instruments for it to read: npm run instruments -- passage');
  console.log(`Ready: ${stack.url}`);
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}

/** Feature files named in CHART_DATA, parted like PATH or by commas. */
function chartData(named = ''): string[] {
  return named
    .split(new RegExp(`[,${delimiter}]`))
    .filter(Boolean)
    .map((file) => resolve(file));
}
