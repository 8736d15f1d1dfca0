import { delimiter, join, resolve } from 'node:path';
import { PROJECT_ROOT } from './client-build.ts';
import { startStack } from './stack.ts';

const port = Number(process.env.PORT ?? 4180);

try {
  if (!Number.isInteger(port) || port < 1 || port > 65_533) {
    throw new Error(`PORT must be a port number, not "${process.env.PORT}".`);
  }
  const stack = await startStack({
    port,
    dataDir: join(PROJECT_ROOT, '.local'),
    outDir: join(PROJECT_ROOT, 'dist-mirl'),
    extraFeatureFiles: chartData(process.env.CHART_DATA),
    log: (line) => console.log(line),
  });
  let stopping = false;
  const stop = () => {
    if (stopping) process.exit(1);
    stopping = true;
    stack.close().finally(() => process.exit(0));
  };
  process.on('SIGINT', stop);
  process.on('SIGTERM', stop);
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
