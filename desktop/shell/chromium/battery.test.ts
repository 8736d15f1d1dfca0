import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it } from 'vitest';
import { isDischarging } from './battery.ts';

const folder = mkdtempSync(join(tmpdir(), 'supplies-'));
afterEach(() => rmSync(folder, { recursive: true }));

const MOUSE = { type: 'Battery', status: 'Discharging', scope: 'Device' };
const SYSTEM = { type: 'Battery', status: 'Discharging' };

it.each([
  ['a machine without a battery', [MOUSE], false],
  ['one that is unplugged', [MOUSE, { type: 'Mains', online: '0' }, SYSTEM], true],
  ['one that draws more than its charger gives', [{ type: 'Mains', online: '1' }, SYSTEM], false],
  ['one that is charging over USB', [{ type: 'Battery', status: 'Charging' }], false],
])('%s', async (_, supplies, onBattery) => {
  for (const [i, supply] of supplies.entries()) {
    mkdirSync(join(folder, `S${i}`), { recursive: true });
    for (const [name, text] of Object.entries(supply))
      writeFileSync(join(folder, `S${i}`, name), `${text}\n`);
  }
  expect(await isDischarging(folder)).toBe(onBattery);
});
