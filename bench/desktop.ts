/*
 * Starts a hidden Chromium shell on a throwaway profile, serves it an empty page and one 8 MiB
 * answer from memory, and times scripts that run inside that page. Two channels form the other end
 * of the bridge: one gives bytes, the other takes them. Every figure comes from a loop in the
 * page, timed by the page's own clock, whose median becomes a rate or, for small reads, a time per
 * call.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { compilePageScripts } from '../desktop/build/page-scripts.ts';
import { ChromiumShell } from '../desktop/shell/chromium/chromium-shell.ts';
import type { PageAnswer } from '../desktop/shell/shell.ts';
import { type Figure, median } from './measure.ts';

const PIECE_BYTES = 8 * 1024 * 1024;
const PIECES = 12;
const RUNS = 5;

/** How fast bytes cross the bridge of the desktop's pages, beside a plain fetch of the same bytes. */
export default async function (): Promise<Figure[]> {
  await compilePageScripts(['e2e/support/shell-bridge.ts']);
  const profile = mkdtempSync(join(tmpdir(), 'bench-desktop-'));
  const shell = new ChromiumShell({
    version: '0',
    packaged: false,
    resources: profile,
    hidden: true,
  });
  shell.application.setProfileFolder(profile);
  shell.application.on('every-window-closed', () => {});
  await shell.application.whenReady();
  const piece = new Uint8Array(PIECE_BYTES).fill(7);
  // Answers with the length alone, so that a write is not timed together with a large answer.
  shell.channels.handle('take', (_, bytes) => (bytes as Uint8Array).byteLength);
  shell.channels.handle('give', (_, length) => piece.subarray(0, Number(length)));
  shell.session.serve(
    ({ address }): PageAnswer =>
      address.endsWith('/piece')
        ? { status: 200, headers: { 'cache-control': 'no-store' }, body: piece }
        : { status: 200, headers: { 'content-type': 'text/html' }, body: '<!doctype html>' },
  );
  const window = shell.createWindow({
    width: 800,
    height: 600,
    leastWidth: 0,
    leastHeight: 0,
    shown: false,
    background: '#000000',
    title: 'Bench',
    bridge: join(import.meta.dirname, '..', 'e2e', 'support', 'shell-bridge.ts'),
  });
  await window.page.load('app://dudariva/');
  // The trailing `, 0` makes 0 the script's value, so the array stays in the page and isn't its
  // result.
  await window.page.run(`globalThis.piece = new Uint8Array(${PIECE_BYTES}), 0`);

  const seconds = async (script: string, times: number) => {
    const taken: number[] = [];
    // The first run warms up.
    for (let run = 0; run <= RUNS; run++) {
      const ms = await window.page.run(`(async () => {
        const start = performance.now();
        for (let i = 0; i < ${times}; i++) await ${script};
        return performance.now() - start;
      })()`);
      taken.push(Number(ms) / 1000);
    }
    // Six runs are made and the first is dropped, which leaves a median of five.
    return median(taken.slice(1));
  };
  // One run moves 12 × 8 MiB, about 100.7 MB; taken in half a second, that gives about 201 MB/s.
  const rate = async (name: string, script: string): Promise<Figure> => ({
    name,
    value: (PIECES * PIECE_BYTES) / 1e6 / (await seconds(script, PIECES)),
    unit: 'MB/s',
  });
  const figures = [
    await rate('desktop-bridge-read', `trial.send('give', ${PIECE_BYTES})`),
    await rate('desktop-plain-fetch', `fetch('/piece').then((answer) => answer.arrayBuffer())`),
    await rate('desktop-bridge-write', `trial.send('take', piece)`),
    {
      name: 'desktop-bridge-tile-read',
      value: ((await seconds(`trial.send('give', 20_000)`, 200)) / 200) * 1000,
      unit: 'ms',
    },
  ];
  await shell.close();
  rmSync(profile, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
  return figures;
}
