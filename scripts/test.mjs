import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { ensurePackages, ROOT } from './install.mjs';

const CORES_FOR_BOTH = 6;

await ensurePackages();
const { register } = await import('tsx/esm/api');
register();
const { ensureBrowser } = await import('./ensure-browser.ts');
ensureBrowser();
const { ensureBoatNetwork } = await import('./ensure-boat-network.ts');
ensureBoatNetwork();

const bin = (name) => join(ROOT, 'node_modules', ...name.split('/'));
const reports = join(ROOT, '.local', 'test-reports');
rmSync(reports, { recursive: true, force: true });
mkdirSync(reports, { recursive: true });

/** Runs one tool; its output appears whole, under its title, when it has ended. */
function run(title, args, { live = false } = {}) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, args, {
      cwd: ROOT,
      stdio: ['ignore', live ? 'inherit' : 'pipe', live ? 'inherit' : 'pipe'],
    });
    const output = [];
    child.stdout?.on('data', (bytes) => output.push(bytes));
    child.stderr?.on('data', (bytes) => output.push(bytes));
    // What a test has left running keeps the pipes open: it must not hold up the end.
    child.on('exit', async (code) => {
      await Promise.race([once(child, 'close'), setTimeout(5000)]);
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${title}`);
      if (code !== 0 && !live) process.stdout.write(Buffer.concat(output));
      resolve(code === 0);
    });
  });
}

const asResult = (ok) => ({ passed: ok ? 1 : 0, failed: ok ? 0 : 1 });

async function vitest(project, options) {
  const report = join(reports, `${project}.json`);
  const ok = await run(
    `${project} tests`,
    [
      bin('vitest/vitest.mjs'),
      ...['run', '--project', project, '--reporter=default', '--reporter=json'],
      `--outputFile.json=${report}`,
    ],
    options,
  );
  try {
    const {
      numPassedTests: passed,
      numFailedTests,
      numFailedTestSuites,
    } = JSON.parse(readFileSync(report, 'utf8'));
    // A file that cannot even load fails without a failed test in it.
    const failed = Math.max(numFailedTests, ok ? 0 : 1, numFailedTestSuites > 0 ? 1 : 0);
    return { passed, failed };
  } catch {
    return { passed: 0, failed: 1 };
  }
}

const steps = [
  () => run('type check and linter', [join(ROOT, 'scripts', 'check.mjs')]).then(asResult),
  () => vitest('unit'),
];

// Browsers often wait; where there are cores for both, the rest is checked beside them.
const results = [];
const inTurn = async () => {
  for (const step of steps) results.push(await step());
};
const inBrowsers = async () => void results.push(await vitest('browser', { live: true }));
if (availableParallelism() >= CORES_FOR_BOTH) await Promise.all([inTurn(), inBrowsers()]);
else await inTurn().then(inBrowsers);

const sum = (key) => results.reduce((total, result) => total + result[key], 0);
console.log(`${sum('passed')} passed, ${sum('failed')} failed`);
process.exit(sum('failed') > 0 ? 1 : 0);
