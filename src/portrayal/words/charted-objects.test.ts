import { describe, expect, it } from 'vitest';
import { readBridgeAttributes } from './bridges.ts';
import { describeChartObject } from './charted-objects.ts';

/** Type, title and facts in one line each, as a popup would show them. */
function read(layer: string, attributes: Record<string, unknown>): string[] {
  const { type, title, properties } = describeChartObject(layer, attributes);
  return [type, title, ...properties.map(({ label, value }) => `${label}: ${value}`)];
}

describe('describeChartObject', () => {
  it.each<[string, Record<string, unknown>, string[]]>([
    ['DEPARE', { DRVAL1: 0, DRVAL2: 5.5 }, ['Depth Area', '0m – 5.5m', 'Depth Range: 0m – 5.5m']],
    ['DEPARE', { DRVAL1: 3 }, ['Depth Area', 'Depth Area', 'Min Depth: 3m']],
    ['DEPARE', { DRVAL2: 3 }, ['Depth Area', 'Depth Area']],
    ['DRGARE', { DRVAL1: 12 }, ['Dredged Area', 'Dredged Area', 'Maintained Depth: 12m']],
    [
      'WRECKS',
      { CATWRK: 2, VALSOU: 3.2, WATLEV: 3 },
      [
        'Wreck',
        'Dangerous wreck',
        'Category: Dangerous wreck',
        'Depth: 3.2m',
        'Water Level: Always under water/submerged',
      ],
    ],
    ['WRECKS', { OBJNAM: 'Ada', CATWRK: 99, VALSOU: 'deep' }, ['Wreck', 'Ada']],
    [
      'ACHARE',
      {
        CATACH: '["3","5"]',
        RESTRN: '13,27',
        STATUS: [1, 5],
        INFORM: 'Ask first',
        TXTDSC: 'A.TXT',
      },
      [
        'Anchorage Area',
        'Tanker anchorage',
        'Category: Tanker anchorage',
        'Restrictions: No wake; Speed restricted',
        'Information: Ask first',
        'Text Description: A.TXT',
        'Status: Permanent, Periodically/intermittent',
      ],
    ],
    [
      'BRIDGE',
      { CATBRG: 5, VERCLR: 12, CONDTN: 5 },
      [
        'Bascule Bridge',
        'Bascule Bridge',
        'Category: Bascule',
        'Vertical Clearance: 12 m',
        'Condition: Planned',
      ],
    ],
    ['BRIDGE', { CATBRG: 10 }, ['Viaduct', 'Viaduct', 'Category: Viaduct']],
    ['BRIDGE', { NOBJNM: 'Storebælt' }, ['Bridge', 'Bridge', 'National Name: Storebælt']],
    ['CBLOHD', { CATCBL: 1 }, ['Overhead Cable', 'Power line (overhead)', 'Category: Power line']],
    ['CBLARE', { CATCBL: 4 }, ['Cable Area', 'Telephone area', 'Category: Telephone']],
    ['PIPSOL', { CATPIP: 4 }, ['Submarine Pipeline', 'Sewer (submarine)', 'Category: Sewer']],
    [
      'FAIRWY',
      { TRAFIC: 1, ORIENT: 45.5 },
      ['Fairway', 'Fairway', 'Traffic: Inbound', 'Orientation: 45.5°'],
    ],
    [
      'SILTNK',
      { CATSIL: 4, CONVIS: 1 },
      ['Water tower', 'Water tower', 'Visibility: Conspicuous from seaward'],
    ],
    ['DEPCNT', { VALDCO: 10 }, ['Depth Contour', '10m contour', 'Depth: 10m']],
    // Codes mean what the cells mean by them.
    ['SLCONS', { CATSLC: 13 }, ['Shoreline Construction', 'Slipway', 'Type: Slipway']],
    ['AIRARE', { CATAIR: 4 }, ['Airport / Airfield', 'Civil heliport', 'Type: Civil heliport']],
    [
      'BUISGL',
      { CATBUA: 3, FUNCTN: 26 },
      ['Building', 'Village', 'Category: Village', 'Function: Mosque'],
    ],
    ['C_AGGR', { STATUS: 4, VERCLR: 3 }, ['C_AGGR', 'C_AGGR', 'Status: Disused']],
  ])('reads %s %o', (layer, attributes, lines) => {
    expect(read(layer, attributes)).toEqual(lines);
  });

  it.each([
    ['["3","5"]', 'Swing Bridge'],
    ['[3,5]', 'Swing Bridge'],
    [[3, 5], 'Swing Bridge'],
    ['3,5', 'Swing Bridge'],
    ['[3', 'Bridge'],
    ['[]', 'Bridge'],
    ['3;5', 'Bridge'],
    ['', 'Bridge'],
    [0, 'Bridge'],
  ])('takes the first code of %o', (CATBRG, type) => {
    expect(describeChartObject('BRIDGE', { CATBRG }).type).toBe(type);
  });
});

it('reads a bridge for its clearances', () => {
  const blank = readBridgeAttributes({ OBJNAM: '', CATBRG: '', VERCLR: 'low', VERCCL: null });
  expect(new Set(Object.values(blank))).toEqual(new Set([null]));
  expect(
    readBridgeAttributes({
      OBJNAM: 'Key Bridge',
      CATBRG: '["7"]',
      VERCLR: '56.4',
      VERCCL: 0,
      CONDTN: 5,
      STATUS: '14;2',
      SORDAT: 20250101,
    }),
  ).toEqual({
    ...blank,
    name: 'Key Bridge',
    categoryCode: 7,
    categoryLabel: 'Drawbridge',
    verticalClearance: 56.4,
    verticalClearanceClosed: 0,
    condition: 'Planned construction',
    status: 'Public, Occasional',
    sourceDate: '20250101',
  });
});
