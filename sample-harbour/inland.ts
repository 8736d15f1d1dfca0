/*
 * Draws the lock, its weir and the river reach to the west as one batch of inland and sea chart
 * features. Most positions are derived: bankFrom() finds the river's edge from a point in the
 * stream, and ahead() steps from there by bearing and metres. Moving LOCK or a bank point
 * therefore carries its dependent features along.
 */
import { type Atlas, along, at, codes, within } from './atlas.ts';
import { type Drawing, draw } from './draw.ts';
import { ahead, type Point } from './frame.ts';
import { band, box } from './shapes.ts';
import { ashore, bankFrom } from './siting.ts';

/** Above the lock the river is an inland waterway, charted in the classes of inland charts. */
export function chartInlandWaterway(atlas: Atlas): void {
  draw(atlas, 5, [...lock(), ...reach()]);
}

const LOCK: Point = [-5_950, 1_500];

function lock(): Drawing[] {
  const north = bankFrom(LOCK, 0);
  const south = bankFrom(LOCK, 180);
  const chamber = ahead(south, 0, 34);
  // The gates must meet the chamber's ends: 72 metres at 65 or 115 degrees lies about 65 metres
  // east, half of the 130 given to the box. The weir closes the gap from 14 metres north of the
  // middle to the north bank.
  return [
    ['lokbsn', within(box(chamber, 90, 130, 17)), { OBJNAM: 'Tarrant Lock', HORLEN: 128 }],
    ['GATCON', along([ahead(chamber, 65, 72), ahead(chamber, 115, 72)]), { CATGAT: 4 }],
    ['GATCON', along([ahead(chamber, 295, 72), ahead(chamber, 245, 72)]), { CATGAT: 4 }],
    ['DAMCON', along([ahead(chamber, 0, 14), north]), { CATDAM: 1, OBJNAM: 'Tarrant Weir' }],
    ['sistat', at(ahead(chamber, 122, 85)), { CATSIT: codes(8), OBJNAM: 'Lock Signals' }],
    ['sistaw', at(ahead(chamber, 90, 260)), { CATSIW: codes(9) }],
  ];
}

function reach(): Drawing[] {
  const bridge: Point = [-7_050, 1_215];
  const cable: Point = [-7_800, 865];
  // Everything at the wharf hangs on this bank point: the berth runs 70 metres east and west of
  // it, the terminal lies to the south on land, and the basin to the north.
  const wharf = bankFrom([-6_550, 1_500], 180);
  const roads: Point[] = [
    [-8_050, 885],
    [-8_450, 918],
  ];
  // Marks stand 1,000 metres apart going west, so WTWDIS rises by one each time: the third starts
  // from [-7,500, 990] and reads 8.
  const kilometres = [-5_500, -6_500, -7_500, -8_500].map((x, i): Drawing => {
    return ['dismar', at(ashore([x, 1_250 - i * 130], 4)), { CATDIS: 3, WTWDIS: 6 + i }];
  });
  const notices: readonly (readonly [Point, number])[] = [
    [[-5_500, 1_320], 8],
    [[-6_820, 1_520], 12],
    [[-7_250, 940], 31],
    [[-8_150, 1_070], 40],
  ];
  // The eastern side shares its x with LOCK, so the marking system changes at the lock; move both
  // together.
  const whole: Point[] = [
    [-12_300, -1_600],
    [-5_950, -1_600],
    [-5_950, 3_300],
    [-12_300, 3_300],
  ];
  return [
    [
      'bridge',
      along([bankFrom(bridge, 35), bankFrom(bridge, 215)]),
      { CATBRG: codes(1), OBJNAM: 'Ashdown Bridge', VERCLR: 5.2, HORCLR: 18 },
    ],
    ['cblohd', along([bankFrom(cable, 5), bankFrom(cable, 185)]), { CATCBL: 1, VERCLR: 14.6 }],
    ['berths', along([ahead(wharf, 270, 70), ahead(wharf, 90, 70)]), { OBJNAM: 'Mill Wharf' }],
    ['termnl', within(box(ahead(wharf, 180, 45), 90, 170, 70)), { CATTRM: codes(1) }],
    ['hrbfac', at(ahead(wharf, 180, 50)), { CATHAF: codes(5), OBJNAM: 'Ashdown Boat Harbor' }],
    ['hrbare', within(box(ahead(wharf, 0, 45), 90, 420, 110)), { OBJNAM: 'Ashdown Basin' }],
    ['achare', within(band(roads, 90)), { CATACH: codes(1), OBJNAM: 'Barge Anchorage' }],
    [
      'resare',
      within(box([-6_150, 1_500], 90, 160, 140)),
      { CATREA: codes(27), RESTRN: codes(13) },
    ],
    ...kilometres,
    ...notices.map(([near, kind]): Drawing => {
      return ['notmrk', at(ashore(near, 3)), { CATNMK: kind, FNCTNM: 1 }];
    }),
    ['m_nsys', within(whole), { MARSYS: 10 }],
  ];
}
