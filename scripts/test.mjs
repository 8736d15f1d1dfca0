import { spawn } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { ensureChromium } from './chromium.mjs';
import { ensurePackages, ROOT } from './install.mjs';

ensurePackages();
ensureChromium();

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
    child.on('close', (code) => {
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${title}`);
      if (code !== 0 && !live) process.stdout.write(Buffer.concat(output));
      resolve(code === 0);
    });
  });
}

const asResult = (ok) => ({ passed: ok ? 1 : 0, failed: ok ? 0 : 1 });

async function vitest(project) {
  const report = join(reports, `${project}.json`);
  const ok = await run(
    `${project} tests`,
    [
      bin('vitest/vitest.mjs'),
      ...['run', '--project', project, '--reporter=default', '--reporter=json'],
      `--outputFile.json=${report}`,
    ],
    { live: true },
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

const results = [
  ...(await Promise.all([
    run('type check', [bin('typescript/bin/tsc'), '--noEmit']).then(asResult),
    run('type check of code for every host', [
      bin('typescript/bin/tsc'),
      ...['--project', 'tsconfig.pure.json'],
    ]).then(asResult),
    run('linter', [bin('@biomejs/biome/bin/biome'), 'check', '--error-on-warnings', '.']).then(
      asResult,
    ),
  ])),
  await vitest('unit'),
  await vitest('browser'),
];

const sum = (key) => results.reduce((total, result) => total + result[key], 0);
console.log(`${sum('passed')} passed, ${sum('failed')} failed`);
process.exit(sum('failed') > 0 ? 1 : 0);
