/*
 * Checks how choices are built from the catalogue, how picking one affects the others, and what is
 * left to fetch for a given device. The tests share the choices of one fixture catalogue, so the
 * expected ids, sizes and counts all depend on it. `bay` serves most of them because it mixes two
 * chart regions with a land region.
 */
import { expect, it } from 'vitest';
import {
  CATALOGUE,
  CHOICES,
  choice,
  device,
  jobOf,
  nightWith,
  packOf,
} from '../trial-choices.fixture.ts';
import { buildOfflineChoices, groupChoices, groupLabel, memberRegionsOf } from './choices.ts';
import { type DeviceState, isChoiceReady, isDownloadable, regionsToFetch } from './readiness.ts';
import {
  basketTotals,
  groupSelectionState,
  overBudget,
  pickableOnChart,
  type Selection,
  toggleChoice,
  toggleGroup,
} from './selection.ts';

const { groups } = groupChoices(CHOICES);
const [coast] = groups;

it('offers whole producers and areas, each with what it is made of', () => {
  expect(CHOICES.map(({ id }) => id)).toEqual([
    ...['ENC', 'ZAVO_LAND', 'bay', 'cape', 'spit', 'isle'],
  ]);
  const bay = choice('bay');
  // The cells are those of the chart members alone; the land member adds none.
  expect(bay).toMatchObject({ includesLand: true, cells: { total: 5, partial: 1 } });
  expect(bay.outlineMembers.map(({ region }) => region)).toEqual(['ENC-bay']);
  // Without bundles no area finds its members, so the areas are dropped as well as the producers.
  expect(buildOfflineChoices({ ...CATALOGUE, bundles: [] })).toEqual([]);
  expect(coast).toMatchObject({ label: 'Merrow Coast', areas: { length: 3 } });
  expect(['great-lakes', 'us-', 'us-east'].map(groupLabel)).toEqual(['Great Lakes', '', 'East']);
  // `ENC` and `ZAVO_LAND` are missing because areas contain tiles of both; the land base counts as
  // a source here too.
  expect(CHOICES.filter((each) => pickableOnChart(each, CHOICES)).map(({ id }) => id)).toEqual([
    ...['bay', 'cape', 'spit', 'isle'],
  ]);
  // `bay` has three regions and `cape` adds one; naming `cape` twice changes nothing.
  expect(memberRegionsOf([choice('cape'), bay, choice('cape')])).toHaveLength(4);
});

/**
 * Shaped as a reducer callback, so that a list of ids can be picked in turn.
 */
const pick = (from: Selection, id: string) => toggleChoice(from, choice(id), CHOICES);

it('never has a whole producer picked beside its areas; the land base may stay', () => {
  const areas = ['ZAVO_LAND', 'bay', 'cape'].reduce<Selection>(pick, new Set());
  expect([...areas]).toEqual(['ZAVO_LAND', 'bay', 'cape']);
  // `ENC` drives out `bay` and `cape`, which are cut from it. `ZAVO_LAND` stays, since picking a
  // producer removes only areas.
  const whole = pick(areas, 'ENC');
  expect([...whole]).toEqual(['ZAVO_LAND', 'ENC']);
  expect([...pick(whole, 'bay')]).toEqual(['ZAVO_LAND', 'bay']);
  expect([...pick(whole, 'ENC')]).toEqual(['ZAVO_LAND']);

  // Picking `cape` removes `ENC`, so one of the three areas is left, which makes the group 'some'.
  const some = pick(new Set(['ENC']), 'cape');
  expect(groupSelectionState(coast!, some)).toBe('some');
  // From 'some', the group toggle adds the two areas that are missing and leaves `cape` picked;
  // from 'all' it empties the group.
  const all = toggleGroup(some, coast!, CHOICES);
  expect([groupSelectionState(coast!, all), all.size]).toEqual(['all', 3]);
  expect(toggleGroup(all, coast!, CHOICES).size).toBe(0);
});

it('adds up the basket against the allowance', () => {
  // `gone` matches no choice and isn't counted. `spit` has no size, so it counts as picked but
  // adds no bytes to the 8e6.
  const { count, bytes, unsized } = basketTotals(new Set(['cape', 'spit', 'gone']), CHOICES);
  expect([count, bytes, unsized.map(({ id }) => id)]).toEqual([2, 8e6, ['spit']]);
  expect([overBudget(8e6, 8e6), overBudget(8e6, 8e6 - 1), overBudget(8e6, null)]).toEqual([
    ...[false, true, false],
  ]);
});

// While one part is under way, `fetches` drops to 2 but `isFree` is false: the other parts could
// still be fetched, yet the choice as a whole isn't offered. A verified night job no longer counts
// as under way, so without its pack all three parts remain to be fetched.
it.each<[string, DeviceState, { isReady?: boolean; fetches?: number; isFree?: boolean }]>([
  ['nothing is there', device(), { fetches: 3, isFree: true }],
  [
    'all is there',
    device({ packs: ['ENC-bay', 'IENC-bay', 'ZAVO_LAND-bay'].map((region) => packOf(region)) }),
    { isReady: true },
  ],
  [
    'an older build is drawn while a newer one comes',
    device({
      packs: [
        packOf('ENC-bay', { id: 'ENC-bay:a', state: 'partial', writtenBytes: 5 }),
        ...['ENC-bay', 'IENC-bay', 'ZAVO_LAND-bay'].map((region) => packOf(region)),
      ],
    }),
    { isReady: true },
  ],
  [
    'a part has been built anew',
    device({
      packs: ['ENC-bay', 'IENC-bay', 'ZAVO_LAND-bay'].map((region) =>
        packOf(region, { buildId: region === 'ENC-bay' ? 'b0' : 'b1' }),
      ),
      packsBefore: new Set(['ENC-bay:b1']),
    }),
    { fetches: 1, isFree: true },
  ],
  ['a part is being downloaded', device({ underWay: new Set(['ENC-bay']) }), { fetches: 2 }],
  [
    'a part waits for the night',
    device({ overnight: nightWith(jobOf('ENC-bay', 'queued')) }),
    { fetches: 2 },
  ],
  [
    'a part came by night',
    device({ overnight: nightWith(jobOf('ENC-bay', 'verified')) }),
    { fetches: 3, isFree: true },
  ],
  [
    "somebody else's is queued",
    device({ overnight: nightWith(jobOf('ENC-bay', 'queued', { userId: 'x' })) }),
    { fetches: 3, isFree: true },
  ],
])(
  'knows what is left to do when %s',
  (_, state, { isReady = false, fetches = 0, isFree = false }) => {
    // A row that leaves out a field expects false or 0 for it.
    const bay = choice('bay');
    expect({
      isReady: isChoiceReady(bay, state),
      fetches: regionsToFetch(bay, state).length,
      isFree: isDownloadable(bay, state),
    }).toEqual({ isReady, fetches, isFree });
  },
);
