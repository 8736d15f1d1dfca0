/*
 * Checks how keys of the account are sorted and settings are named when shared, in a browser's
 * group and on an unknown kind of device. The modes are written out, so the switch that arms
 * groups has no say here.
 */
import { expect, it } from 'vitest';
import { findSyncedSetting } from './settings-catalogue.ts';
import { classifyRemoteKey, deviceGroup, type GroupMode, wireKeyFor } from './settings-groups.ts';

const SHARED: GroupMode = { kind: 'shared' };
const WEB: GroupMode = { kind: 'grouped', group: 'web' };
const UNSURE: GroupMode = { kind: 'grouped', group: null };

it.each<[GroupMode, string, string]>([
  [SHARED, 'chart.theme', 'mine'],
  [SHARED, 'chart.theme@web', 'unknown'],
  [SHARED, 'chrome.showRangeRings', 'unknown'],
  [WEB, 'chart.theme@web', 'mine'],
  [WEB, 'chart.theme@desktop', 'elsewhere'],
  [WEB, 'chart.theme', 'elsewhere'],
  [WEB, 'display.unitSystem', 'mine'],
  [WEB, 'display.unitSystem@web', 'unknown'],
  [WEB, 'chart.theme@web@web', 'unknown'],
  [WEB, '@web', 'unknown'],
  [UNSURE, 'chart.theme@web', 'elsewhere'],
])('%j: %s is %s', (mode, key, kind) => {
  expect(classifyRemoteKey(key, mode).kind).toBe(kind);
});

it('a setting travels under its own name, or under that of its kind of device', () => {
  const theme = findSyncedSetting('chart.theme')!;
  expect([SHARED, WEB, UNSURE].map((mode) => wireKeyFor(theme, mode))).toEqual([
    ...['chart.theme', 'chart.theme@web', null],
  ]);
  expect([deviceGroup({}, 'https:'), deviceGroup({}, 'app:')]).toEqual(['web', null]);
});
