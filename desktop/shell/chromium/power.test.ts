/*
 * Runs `MachinePower` against a shell script that stands in for `dbus-monitor`, and expects one
 * suspend followed by one resume.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { MachinePower } from './power.ts';

const folder = mkdtempSync(join(tmpdir(), 'power-'));
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

it.runIf(process.platform === 'linux')('hears each sleep and wake, also in pieces', async () => {
  // The pause makes the signal's name and its value arrive separately, so the reader must join two
  // lines.
  const tell = (isAsleep: boolean) => `echo "signal member=PrepareForSleep"
sleep 0.1
echo "   boolean ${isAsleep}"`;
  const monitor = `#!/bin/sh\n${tell(true)}\n${tell(false)}\n`;
  writeFileSync(join(folder, 'dbus-monitor'), monitor, { mode: 0o755 });
  // The rest of the PATH stays, for `sh` and `sleep`.
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  const power = new MachinePower();
  const heard: string[] = [];
  for (const event of ['suspend', 'resume'] as const) power.on(event, () => heard.push(event));
  power.start();
  await expect.poll(() => heard).toEqual(['suspend', 'resume']);
  power.stop();
});
