import { type Atlas, at, cellAt, type Properties } from './atlas.ts';
import { ahead, type Point } from './frame.ts';
import { CHANNEL, CHANNEL_WIDTH, DREDGED, LEADING_COURSE } from './plan.ts';

/** Notes printed beside dredged channels and bridges. */
export function chartNotes(atlas: Atlas): void {
  const note = (objectClass: string, place: Point, properties: Properties) =>
    atlas.chart(cellAt(place, 5), objectClass, at(place), properties);

  DREDGE_NOTES.forEach(([of, place, course, more], rank) => {
    const area = DREDGED.find(({ name }) => name === of);
    if (!area) throw new Error(`No dredged area is called ${of}`);
    note('DRGNOTE', place, {
      name: of,
      place: 'Wexcombe Harbor',
      depth_m: area.metres,
      rank,
      /** Text runs along the channel, never upside down. */
      rotate: Math.round((((course % 180) + 180) % 180) - 90),
      sep_s: '\n',
      sep_fp: ' ',
      sep_ft: '\n',
      ...more,
    });
  });
  for (const [place, properties] of BRIDGE_NOTES) {
    note('BRGNOTE', place, { conflict: false, rung: 0, size_m: 9, size_ft: 9, ...properties });
  }
}

/** Area, place of the note, course of its channel, and what it says beside the depth. */
const DREDGE_NOTES: readonly (readonly [string, Point, number, Properties])[] = [
  [
    'Main Ship Channel',
    ahead(CHANNEL[0]!, LEADING_COURSE, 4_350),
    LEADING_COURSE,
    {
      designation: 'Wexcombe Channel',
      width_m: CHANNEL_WIDTH - 20,
      width_ft: 820,
      date: 'MAR 2025',
      size_s: 20,
      size_f: 10,
    },
  ],
  [
    'Inner Harbor Basin',
    [-300, 260],
    90,
    { date: 'MAR 2025', qual_m: 9.8, qual_part: 'at the city piers', size_s: 20, size_f: 10 },
  ],
  [
    'Tarrant River Channel',
    [-3_050, 311],
    76,
    { width_m: 60, width_ft: 197, date: 'SEP 2023', unmaintained: true },
  ],
  ['Saltbox Creek Channel', [780, -1_200], 165, { date: 'JUN 2024' }],
];

/** They stand ashore, clear of the soundings: a note without room is not shown. */
const BRIDGE_NOTES: readonly (readonly [Point, Properties])[] = [
  [[-2_215, 730], { name: 'Mill Street Bridge', cat: 1, horclr_m: 30.5, verclr_m: 6.4 }],
  [
    [-2_275, 40],
    { name: 'Mill Street Bridge', cat: 5, horclr_m: 42.7, verccl_m: 6.1, vercop_m: 41, rung: 1 },
  ],
  [[-4_072, 810], { name: 'Tarrant Rail Bridge', cat: 3, horclr_m: 24.4, verccl_m: 3.4 }],
  [[-7_220, 1_540], { name: 'Ashdown Bridge', cat: 1, verclr_m: 5.2, cable_m: 14.6, rung: 1 }],
];
