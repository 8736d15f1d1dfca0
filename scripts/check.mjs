import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { ROOT } from './install.mjs';

// `npm run check`, and the first step of `npm test`.

const CHECKS = [
  ['typescript/bin/tsc', '--noEmit'],
  // Code for every host knows neither the DOM nor Node.
  ['typescript/bin/tsc', '--project', 'tsconfig.pure.json'],
  ['@biomejs/biome/bin/biome', 'check', '--error-on-warnings', '.'],
];

for (const [tool, ...args] of CHECKS) {
  const program = join(ROOT, 'node_modules', ...tool.split('/'));
  const { status } = spawnSync(process.execPath, [program, ...args], {
    cwd: ROOT,
    stdio: 'inherit',
  });
  if (status !== 0) process.exit(1);
}
