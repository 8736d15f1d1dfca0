import { describe, expect, it } from 'vitest';
import { readPoiAnswer } from '../backend/transports/poi-answer.ts';
import {
  PoiError,
  type PoiOutcome,
  type PoiQuestion,
} from '../backend/transports/poi-transport.ts';
import { formatCellCurrency } from './cell-currency.ts';
import { toChartedFacility } from './charted-facility.ts';
import { marinaLayerCaption } from './marina-caption.ts';
import { MarinaFinder, type MarinaLayerState, NO_MARINAS } from './marina-finder.ts';

const marina = (id: string, more: object = {}) => ({
  id,
  lon: -71,
  lat: 42,
  bbox: [-71, 42, -71, 42],
  name: 'Town Dock',
  members: 1,
  ...more,
});
const answerOf = (
  pois: object[],
  { total = pois.length, state = 'covered' }: { total?: number; state?: string } = {},
): PoiOutcome => ({
  kind: 'answer',
  answer: readPoiAnswer({
    pois,
    total_count: total,
    coverage: { state, message: 'Charts: some.' },
  }),
  etag: '"tag"',
});

function finder(...outcomes: (PoiOutcome | Error)[]) {
  const asked: PoiQuestion[] = [];
  let layer: MarinaLayerState = NO_MARINAS;
  const transport = {
    async pois(question: PoiQuestion) {
      asked.push(question);
      const outcome = outcomes.shift()!;
      if (outcome instanceof Error) throw outcome;
      return outcome;
    },
  };
  const own = new MarinaFinder(transport, (next) => {
    layer = next;
  });
  return {
    asked,
    async look(west: number, { zoom = 9, again = false } = {}): Promise<string> {
      await own[again ? 'lookAgain' : 'look']({ box: [west, 42, west + 0.2, 42.2], zoom });
      return `${layer.status} ${layer.pois.length}: ${marinaLayerCaption(layer, true)}`;
    },
  };
}

describe('the marinas of a view', () => {
  it('are asked for from approach scale on, in a box that serves for small moves', async () => {
    const { asked, look } = finder(answerOf([marina('a'), marina('b')]));
    expect(await look(-71, { zoom: 8.99 })).toMatch(/^too-coarse 0: Zoom in/);
    expect(asked).toEqual([]);
    expect(await look(-71)).toBe('ready 2: 2 charted marinas in this view.');
    for (const edge of asked[0]!.bbox) expect(edge % 0.703125).toBeCloseTo(0, 9);
    expect(await look(-71.05)).toMatch(/^ready 2/);
    expect(asked).toHaveLength(1);
  });

  it('stay when the service knows nothing newer, and are asked for again while some are missing', async () => {
    const { asked, look } = finder(answerOf([marina('a')], { total: 350 }), {
      kind: 'unchanged',
      etag: null,
    });
    expect(await look(-71)).toContain('Showing 1 of 350');
    expect(await look(-71.01)).toMatch(/^ready 1/);
    expect(asked.map(({ ifNoneMatch }) => ifNoneMatch)).toEqual([undefined, '"tag"']);
  });

  it.each([
    [new PoiError('coverage_indeterminate', ''), /^failed 0: ZAVO could not confirm which charts/],
    [new PoiError('network', 'No line.'), /^failed 0: No line\.$/],
    [new TypeError('oops'), /^failed 0: ZAVO returned something unexpected/],
    [answerOf([], { state: 'partial' }), /^ready 0: Charts: some\.$/],
    [
      answerOf([marina('a')], { state: 'partial' }),
      /1 charted marina in this view\. Charts: some\.$/,
    ],
    [answerOf([]), /No marinas are charted in this view\.$/],
  ])('say how they fare: %s', async (outcome, words) => {
    expect(await finder(outcome).look(-71)).toMatch(words);
  });

  it('are asked for again after a failure that passes, and only then', async () => {
    const { asked, look } = finder(
      new PoiError('network', 'No line.'),
      answerOf([marina('a')]),
      new PoiError('quota', ''),
    );
    await look(-71);
    expect(await look(-71, { again: true })).toMatch(/^ready 1/);
    await look(-71, { again: true });
    expect(await look(-60)).toMatch(/^failed 0/);
    await look(-60, { again: true });
    expect(asked).toHaveLength(3);
  });

  it('belong to the last view only', async () => {
    let answer: (outcome: PoiOutcome) => void = () => {};
    const layers: MarinaLayerState[] = [];
    const slow = new MarinaFinder(
      { pois: () => new Promise((resolve) => (answer = resolve)) },
      (layer) => layers.push(layer),
    );
    const first = slow.look({ box: [-71, 42, -70, 43], zoom: 10 });
    await slow.look({ box: [-71, 42, -70, 43], zoom: 5 });
    answer(answerOf([marina('late')]));
    await first;
    expect(layers.at(-1)!.status).toBe('too-coarse');
  });
});

it.each([
  [
    { cellId: 'us5ma1am', edition: 12, updateNumber: 3, issueDate: '2024-05-01' },
    'US5MA1AM · ED12/UPD3 · ISSUED 2024-05-01',
  ],
  [{ edition: 0, status: 'Current' }, 'ED0 · ISSUE DATE NOT STATED'],
  [
    { updateNumber: 3, issueDate: '1 may 2024', status: 'cancelled' },
    'ISSUED 1 MAY 2024 · CANCELLED',
  ],
])('tells how new a chart is: %o', (cell, line) => {
  expect(formatCellCurrency(cell)).toBe(line);
});

it('tells of a marina without a name that it has none', () => {
  const outcome = answerOf([marina('a', { name: null, members: 3 })]);
  const [poi] = outcome.kind === 'answer' ? outcome.answer.pois : [];
  expect(toChartedFacility(poi!, 20)).toMatchObject({
    name: 'Marina (not named on the chart)',
    isNamed: false,
    source: 'SOURCE NOT STATED',
    membersNote: 'Charted 3 times across cells; shown from the largest-scale chart.',
  });
});
