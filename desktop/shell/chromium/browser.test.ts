import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';
import { Browser } from './browser.ts';

const folder = mkdtempSync(path.join(tmpdir(), 'slow-browser-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Says nothing until it has been read from the disk; then its window is there. */
const SLOW_BROWSER = `#!${process.execPath}
const fs = require('node:fs');
const say = (message) => fs.writeSync(4, JSON.stringify(message) + '\\0');
const waiting = setInterval(() => {
  if (!fs.existsSync(${JSON.stringify(path.join(folder, 'read'))})) return;
  clearInterval(waiting);
  say({ id: 1, result: {} });
  const url = process.argv.find((word) => word.startsWith('--app=')).slice(6);
  say({ method: 'Target.targetCreated', params: { targetInfo: { targetId: 'chart', type: 'page', url } } });
}, 10);
setTimeout(() => {}, 60_000);`;

it('opens its first window however long the browser takes to start', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const program = path.join(folder, 'browser');
  writeFileSync(program, SLOW_BROWSER);
  chmodSync(program, 0o755);
  const browser = new Browser();
  browser.prepare(program, {
    ...{ dataFolder: path.join(folder, 'data'), crashFolder: null, pagePort: 1, gatePort: 2 },
    ...{ hidden: false, root: false, engineSwitches: [] },
  });
  const opening = browser.openWindow('http://chart/', { width: 100, height: 100 });
  while (!browser.running) await new Promise(setImmediate);
  vi.advanceTimersByTime(120_000);
  writeFileSync(path.join(folder, 'read'), '');
  expect(await opening.finally(() => browser.kill())).toBe('chart');
});
