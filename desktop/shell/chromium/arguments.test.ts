import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, it } from 'vitest';
import { findBrowser, snapOf } from '../../../src/node/find-browser.ts';
import { browserArguments } from './arguments.ts';
import { displayProblem } from './display.ts';

it('leaves the sandbox on unless root runs it, and shows windows unless hidden', () => {
  const setup = {
    crashFolder: null,
    dataFolder: '/p',
    pagePort: 1,
    gatePort: 2,
    hidden: false,
    root: false,
    engineSwitches: ['--disable-accelerated-video-decode'],
    reachable: null,
  };
  const ordinary = browserArguments(setup);
  expect(ordinary).not.toContain('--no-sandbox');
  expect(ordinary).not.toContain('--headless');
  expect(ordinary).toContain('--disable-accelerated-video-decode');
  const check = browserArguments({ ...setup, hidden: true, root: true });
  expect(check).toEqual(expect.arrayContaining(['--no-sandbox', '--headless']));
});

it.each([
  {
    what: 'on the path',
    env: { PATH: '/a:/b' },
    has: ['/b/google-chrome'],
    use: '/b/google-chrome',
  },
  {
    what: 'in its usual place',
    env: { PATH: '/a' },
    has: ['/opt/google/chrome/chrome'],
    use: '/opt/google/chrome/chrome',
  },
  {
    what: 'named by the setting',
    env: { PATH: '/a', DUDARIVA_BROWSER: '/x/own' },
    has: ['/a/chromium', '/x/own'],
    use: '/x/own',
  },
])('finds a browser $what', ({ env, has, use }) => {
  expect(findBrowser(env, 'linux', (file) => (has as string[]).includes(file))).toBe(use);
});

it('takes a snap last, however it is started', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'bin-'));
  const program = (name: string, text: string) => {
    writeFileSync(path.join(folder, name), text, { mode: 0o755 });
    return path.join(folder, name);
  };
  try {
    const starter = program('chromium-browser', '#!/bin/sh\nexec /snap/bin/chromium "$@"\n');
    const link = path.join(folder, 'chromium');
    symlinkSync(program('snap', 'the one that runs them'), link);
    const chrome = program('google-chrome', '#!/bin/bash\nexec /opt/google/chrome/chrome "$@"\n');
    const all = ['/snap/bin/chromium', starter, link, chrome];
    expect(all.map(snapOf)).toEqual(['chromium', 'chromium', 'chromium', null]);
    const found = (has: string[]) =>
      findBrowser({ PATH: folder }, 'linux', (file) => has.includes(file));
    expect([found(all), found(all.slice(0, -1))]).toEqual([chrome, link]);
  } finally {
    rmSync(folder, { recursive: true });
  }
});

it('says so when there is no browser, or when the setting names none', () => {
  expect(() => findBrowser({ PATH: '/a' }, 'linux', () => false)).toThrow(/none of them/);
  const wrong = { PATH: '/a', DUDARIVA_BROWSER: '/x' };
  expect(() => findBrowser(wrong, 'linux', (file) => file !== '/x')).toThrow(/\/x/);
});

it.each([
  { env: {}, sentence: /needs a screen/ },
  { env: { DISPLAY: ':9' }, sentence: /DISPLAY=:9/ },
])('says in one sentence that there is no screen', ({ env, sentence }) => {
  expect(displayProblem(env, 'linux', () => false)).toMatch(sentence);
});

it.each([
  { env: { DISPLAY: ':0.0' } },
  { env: { DISPLAY: 'boat:10.0' } },
  { env: { WAYLAND_DISPLAY: 'wayland-0' } },
])('finds a screen with $env', ({ env }) => {
  expect(displayProblem(env, 'linux', (file) => file.endsWith('/X0'))).toBeNull();
});
