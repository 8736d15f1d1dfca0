/*
 * Renders the card to a string of markup and looks for the words a reader would see, then checks
 * the wording helpers on their own. Effects do not run in this kind of rendering, so isClosedOff
 * is passed but not called. `card` starts from an empty report, and each test adds only what it is
 * about.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { describe, expect, it, vi } from 'vitest';
import { EMPTY_REPORT, type InspectReport } from '../inspect-report.ts';
import type { InspectSection } from '../inspect-sections.ts';
import { chartedDepthWords, seabedWords, sectorRowText } from './card-words.ts';
import { InspectCard } from './InspectCard.tsx';

vi.mock('../../tides/use-tide.ts', () => ({ useTide: () => ({ state: 'loading' }) }));

/**
 * The title and one row hold markup, which has to come out as plain text.
 */
const buoy: InspectSection = {
  kind: 'navaid',
  objectClass: 'BOYLAT',
  type: 'Lateral Buoy',
  title: 'Nun <b>4</b>',
  distanceMetres: 3,
  lacksNote: false,
  rows: [
    { label: 'Depth', value: 2 },
    { label: 'Information', value: '<img src=x onerror=alert(1)>' },
  ],
};

/**
 * The changes are spread last, so a test can override the radius as well.
 */
const card = (changes: Partial<InspectReport>) =>
  renderToStaticMarkup(
    <InspectCard
      report={{ ...EMPTY_REPORT, radiusMetres: 220, ...changes }}
      units="imperial"
      airDraftMetres={null}
      facilities={[]}
      facilitiesCredit={null}
      isClosedOff={async () => false}
      onReportIssue={() => {}}
      onClose={() => {}}
    />,
  );

it('says first that tiles are missing, then what was found, as text and in the units of the chart', () => {
  const html = card({ lat: 39, lon: -76.5, sections: [buoy], cellIds: ['US4MD81M', 'US5MD1EC'] });
  // The s flag lets the dots run across line breaks, so this checks the order of the parts too.
  expect(html).toMatch(/CHART DATA NOT ALL LOADED HERE.*CHARTED HERE.*Nun &lt;b&gt;4/s);
  expect(html).toContain('39°00.0′ N 76°30.0′ W');
  // The row's 2 is a depth in metres, and 2 m is 6.56 ft.
  expect(html).toContain('6.6 ft');
  expect(html).toContain('READ FROM US4MD81M, US5MD1EC');
  expect(html).not.toContain('<img');
});

it('says that nothing is charted, and of no place that it is none', () => {
  const html = card({ coverage: 'noneCharted' });
  expect(html).toContain('NOTHING CHARTED AT THIS POSITION');
  // The radius of 220 m is 721.8 ft.
  expect(html).toContain('± 722 ft');
  expect(html).not.toMatch(/NaN|READ FROM|CHARTED HERE/);
});

describe('the words for', () => {
  const sounding = { depth: 3.4, distanceMetres: 120 };
  it.each([
    [
      { shallowest: 2, deepest: 5, sounding },
      'Depth area 2 m – 5 m  ·  nearest sounding 3.4 m at 120 m',
    ],
    [{ shallowest: -1.2, deepest: 0, sounding: null }, 'Dries 1.2 m'],
    [{ shallowest: null, deepest: 5, sounding: null }, 'Depth area to 5 m'],
    [{ shallowest: 4.5, deepest: null, sounding: null }, 'Depth area from 4.5 m'],
    [{ shallowest: 10.7, deepest: 10.7, sounding: null }, 'Depth area 10.7 m'],
  ])('depths', (depth, words) => {
    // A missing bound is left out, equal bounds become one figure, and a shallowest depth below
    // zero is told as a drying height without its sign.
    expect(chartedDepthWords(depth, 'metric')).toBe(words);
  });

  it('sectors and the seabed', () => {
    const sector = {
      start: 5.4,
      end: 135,
      lamp: null,
      colour: 'White',
      rangeNm: 12.04,
      isObscured: false,
    };
    // Bearings are padded to three digits, 5.4 to 005, and the range is rounded to a tenth, 12.04
    // to 12. An obscured sector gives no range.
    expect(sectorRowText(sector)).toBe('005°–135°T · WHITE · 12 NM');
    expect(sectorRowText({ ...sector, colour: null, rangeNm: 7.46 })).toBe('005°–135°T · 7.5 NM');
    expect(sectorRowText({ ...sector, isObscured: true })).toBe('005°–135°T · WHITE (obsc)');
    expect(seabedWords({ surfaces: ['Sand', 'Mud'], qualifier: 'Soft' })).toBe('Sand, Mud, soft');
  });
});
