import { describe, expect, it } from 'vitest';
import { aisTarget } from '../../instruments/ais/ais-target.fixture.ts';
import type { AisTarget } from '../../instruments/ais/ais-target.ts';
import { aisCategoryOf } from '../../instruments/ais/vessel-category.ts';
import { aisAgeText, aisCogText, aisPositionText, clockText } from './ais-formats.ts';
import {
  aisHandleLabel,
  aisVesselAccessibleName,
  aisVesselLabel,
  alertText,
  encounterTexts,
  ownMmsiStatusLine,
} from './ais-words.ts';
import type { AisRow } from './alarms/watch.ts';
import { ownMmsiChoice } from './own-mmsi.ts';
import { aisShipTypeWord } from './report-words.ts';

it.each([
  [25, 'Wing-in-ground craft', 'unspecified'],
  [37, 'Pleasure craft', 'pleasure'],
  [38, null, 'unspecified'],
  [56, null, 'special'],
  [70, 'Cargo', 'cargo'],
  [95, null, 'unspecified'],
  [null, null, 'unspecified'],
])('knows ship type %s', (type, word, category) => {
  expect([aisShipTypeWord(type), aisCategoryOf(type)]).toEqual([word, category]);
});

it('writes ages, courses, times and positions', () => {
  expect([-5, 59_400, 59_500, 3_600_000].map(aisAgeText)).toEqual([
    '0 s',
    '59 s',
    '1 min',
    '1 h 0 min',
  ]);
  expect([359.5, 5, null].map(aisCogText)).toEqual(['000°T', '005°T', '—']);
  expect([59_000, 3_909_000, 90_000_000].map(clockText)).toEqual(['0:59', '1:05:09', '25:00:00']);
  expect(aisPositionText(59.99999999, -1.0875)).toBe('60°00.000′N  001°05.250′W');
  expect(aisPositionText(-0.5, 0)).toBe('00°30.000′S  000°00.000′E');
});

it.each<[Partial<AisTarget>, string, string | null]>([
  [{ name: null }, 'Unnamed vessel', null],
  [{ staleness: 'stale' }, 'Wexcombe Trader, stale', 'Wexcombe Trader'],
  [
    { mmsi: 974_000_001, navigationalStatus: 15, name: null },
    'EPIRB-AIS, distress beacon, sending as a test',
    'EPIRB-AIS · test',
  ],
  [
    { mmsi: 970_000_001, name: 'RAFT', staleness: 'stale' },
    'RAFT, AIS-SART, distress beacon, stale',
    'AIS-SART',
  ],
])('names a mark: %o', (changes, name, label) => {
  const target = aisTarget(changes);
  expect([aisVesselAccessibleName(target), aisVesselLabel(target)]).toEqual([name, label]);
});

describe('the tab', () => {
  const place = { rangeMetres: 900, bearingDegreesTrue: 45 };
  const closing = { ...place, motion: 'closing', cpaMetres: 185.2, tcpaSeconds: 247 } as const;
  const row = (encounter: AisRow['encounter'], changes?: Partial<AisTarget>): AisRow => ({
    target: aisTarget(changes),
    encounter,
    meetsAlarm: false,
    distress: null,
  });

  const opening = { ...closing, motion: 'opening', cpaMetres: 900 } as const;
  const unknown = (of: 'own' | 'target') => row({ ...place, motion: 'unknown', unknown: of });
  it.each<[string, AisRow, string, string, string]>([
    ['closing', row(closing), '185 m', '4:07', '900 m'],
    ['gone quiet', row(closing, { staleness: 'stale' }), '—', '—', '900 m'],
    ['opening', row(opening), '900 m', 'Opening', '900 m'],
    ['without a course', unknown('target'), '—', 'No course or speed', '900 m'],
    ['seen from a boat without one', unknown('own'), '—', '—', '900 m'],
    ['seen from nowhere', row(null), '—', '—', '—'],
  ])('tells of a vessel %s', (_case, told, cpa, tcpa, range) => {
    expect(encounterTexts(told, 'metric')).toMatchObject({ cpa, tcpa, range });
  });

  it('tells what an alert is about', () => {
    const raised = { mmsi: 244_000_001, raisedAt: 0 };
    const approach = { ...raised, acknowledged: false, clearSince: null, frozen: false };
    const text = (alert: Parameters<typeof alertText>[0], seen?: AisRow) =>
      alertText(alert, seen, { state: 'feedLost', lost: 'feedLost' }, 'metric');
    expect(text({ kind: 'approach', ...approach }, row(closing))).toBe(
      'Wexcombe Trader · CPA 185 m · TCPA 4:07',
    );
    expect(text({ kind: 'approach', ...approach }, row(closing, { staleness: 'stale' }))).toBe(
      'Wexcombe Trader',
    );
    expect(text({ kind: 'contactLost', ...raised })).toMatch(/^MMSI 244000001 stopped reporting/);
    expect(text({ kind: 'watchLost', raisedAt: 0 })).toBe('Alarms stopped: feed lost.');
    const beacon = {
      kind: 'distress',
      mmsi: 972_000_001,
      raisedAt: 0,
      acknowledged: false,
    } as const;
    expect(text({ ...beacon, heard: true }, row(closing, { mmsi: 972_000_001, name: null }))).toBe(
      'MOB device MMSI 972000001 is transmitting. · RNG 900 m · BRG 045°T',
    );
    expect(text({ ...beacon, heard: false })).toBe('MOB device MMSI 972000001: no longer heard.');
  });

  it('says with its handle how things stand', () => {
    const none = { vessels: 0, beacons: 0, alarms: 0 };
    expect([
      aisHandleLabel('watching', { vessels: 3, beacons: 0, alarms: 1 }),
      aisHandleLabel('layerHidden', { ...none, beacons: 2 }),
      aisHandleLabel('layerHidden', none),
    ]).toEqual([
      'AIS: 3 vessels, 1 alarm. Watching.',
      'AIS: 2 distress beacons. AIS layer hidden.',
      'AIS layer hidden.',
    ]);
  });
});

it.each([
  ['338-123 456', 235_000_001, 338_123_456, 'In use: 338123456, from this field.'],
  ['', 235_000_001, 235_000_001, "Empty. Your profile's MMSI, 235000001, is in use."],
  ['', null, null, 'Empty, and your profile has no MMSI. No vessel is hidden.'],
  ['3381234567', null, null, 'Not an MMSI — an MMSI is nine digits. No vessel is hidden.'],
  [
    '970123456',
    974_000_001,
    null,
    "That is a AIS-SART's number, and a distress beacon is never hidden. No vessel is hidden.",
  ],
])(
  'takes "%s" for the boat\'s own number, with %s in the profile',
  (typed, profile, mmsi, line) => {
    const choice = ownMmsiChoice(typed, profile);
    expect([choice.mmsi, ownMmsiStatusLine(choice)]).toEqual([mmsi, line]);
  },
);
