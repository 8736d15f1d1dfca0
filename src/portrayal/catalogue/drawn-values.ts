/** One value of a coded chart attribute. */
export interface S57AttributeValue {
  /**
   * The number that a chart cell carries for this value. It must be unique within its attribute,
   * because byCode uses it as the key. textsByAttribute reads this field and not the key of the
   * table, so a table built in another way must keep the two equal.
   */
  code: number;
  /**
   * The value in full words, and required, so attributeValueNames has a text for each code in a
   * table. An abbreviation may be missing instead: CONVIS 2 has a name but no abbr, and
   * textsByAttribute then leaves the code out of the abbreviations.
   */
  name: string;
  /** How chart notation writes the value. */
  abbr?: string;
  /** Not in the first issue of the attribute catalogue. */
  supplement?: true;
  /** Not found in the attribute catalogue; kept for cells that use it. */
  unverified?: true;
}

/**
 * The values of one attribute under their codes. Codes may have gaps: LITCHR goes from 20 to 25
 * and CATHAF has no 2, so a lookup by a code from a chart can give undefined and the caller must
 * allow for that. Never treat a code as a position in a list.
 */
export type AttributeValueTable = Readonly<Record<number, S57AttributeValue>>;

/** The attributes whose values the chart writes out, in full or as chart notation has them. */
export const DRAWN_VALUES: Readonly<Record<string, AttributeValueTable>> = {
  // Category of fog signal
  CATFOG: byCode([
    { code: 1, name: 'Explosive', abbr: 'EXPLOS' },
    { code: 2, name: 'Diaphone', abbr: 'DIA' },
    { code: 3, name: 'Siren', abbr: 'SIREN' },
    { code: 4, name: 'Nautophone', abbr: 'NAUTO' },
    { code: 5, name: 'Reed', abbr: 'REED' },
    { code: 6, name: 'Tyfon', abbr: 'TYFON' },
    { code: 7, name: 'Bell', abbr: 'BELL' },
    { code: 8, name: 'Whistle', abbr: 'WHIS' },
    { code: 9, name: 'Gong', abbr: 'GONG' },
    { code: 10, name: 'Horn', abbr: 'HORN' },
  ]),
  // Colour
  COLOUR: byCode([
    { code: 1, name: 'White', abbr: 'W' },
    { code: 2, name: 'Black', abbr: 'B' },
    { code: 3, name: 'Red', abbr: 'R' },
    { code: 4, name: 'Green', abbr: 'G' },
    { code: 5, name: 'Blue', abbr: 'Bu' },
    { code: 6, name: 'Yellow', abbr: 'Y' },
    { code: 7, name: 'Grey', abbr: 'Gr' },
    { code: 8, name: 'Brown', abbr: 'Bn' },
    { code: 9, name: 'Amber', abbr: 'Am' },
    { code: 10, name: 'Violet', abbr: 'Vi' },
    { code: 11, name: 'Orange', abbr: 'Or' },
    { code: 12, name: 'Magenta', abbr: 'Mg' },
    { code: 13, name: 'Pink', abbr: 'Pk' },
  ]),
  // Conspicuous, visually
  CONVIS: byCode([
    { code: 1, name: 'Visually conspicuous', abbr: 'conspic' },
    { code: 2, name: 'Not visually conspicuous' },
  ]),
  // Light characteristic
  LITCHR: byCode([
    { code: 1, name: 'Fixed', abbr: 'F' },
    { code: 2, name: 'Flashing', abbr: 'Fl' },
    { code: 3, name: 'Long-flashing', abbr: 'LFl' },
    { code: 4, name: 'Quick-flashing', abbr: 'Q' },
    { code: 5, name: 'Very quick-flashing', abbr: 'VQ' },
    { code: 6, name: 'Ultra quick-flashing', abbr: 'UQ' },
    { code: 7, name: 'Isophase', abbr: 'Iso' },
    { code: 8, name: 'Occulting', abbr: 'Oc' },
    { code: 9, name: 'Interrupted quick-flashing', abbr: 'IQ' },
    { code: 10, name: 'Interrupted very quick-flashing', abbr: 'IVQ' },
    { code: 11, name: 'Interrupted ultra quick-flashing', abbr: 'IUQ' },
    { code: 12, name: 'Morse', abbr: 'Mo' },
    { code: 13, name: 'Fixed / flash', abbr: 'FFl' },
    { code: 14, name: 'Flash / long-flash', abbr: 'Fl+LFl' },
    { code: 15, name: 'Occulting / flash', abbr: 'Oc+Fl' },
    { code: 16, name: 'Fixed / long-flash', abbr: 'FLFl' },
    { code: 17, name: 'Occulting alternating', abbr: 'Al.Oc' },
    { code: 18, name: 'Long-flash alternating', abbr: 'Al.LFl' },
    { code: 19, name: 'Flash alternating', abbr: 'Al.Fl' },
    { code: 20, name: 'Group alternating', abbr: 'Al.Gr' },
    { code: 25, name: 'Quick-flash plus long-flash', abbr: 'Q+LFl' },
    { code: 26, name: 'Very quick-flash plus long-flash', abbr: 'VQ+LFl' },
    { code: 27, name: 'Ultra quick-flash plus long-flash', abbr: 'UQ+LFl' },
    { code: 28, name: 'Alternating', abbr: 'Al' },
    { code: 29, name: 'Fixed and alternating flashing', abbr: 'F.Al.Fl' },
  ]),
  // Category of harbour facility
  CATHAF: byCode([
    { code: 1, name: 'RoRo-terminal' },
    { code: 3, name: 'Ferry terminal' },
    { code: 4, name: 'Fishing harbour' },
    { code: 5, name: 'Yacht harbour/marina' },
    { code: 6, name: 'Naval base' },
    { code: 7, name: 'Tanker terminal' },
    { code: 8, name: 'Passenger terminal' },
    { code: 9, name: 'Shipyard' },
    { code: 10, name: 'Container terminal' },
    { code: 11, name: 'Bulk terminal' },
    { code: 12, name: 'Synchrolift', supplement: true, unverified: true },
    { code: 13, name: 'Straddle carrier', supplement: true, unverified: true },
    { code: 14, name: 'Port terminal', supplement: true, unverified: true },
  ]),
  // Category of landmark
  CATLMK: byCode([
    { code: 1, name: 'Cairn' },
    { code: 2, name: 'Cemetery' },
    { code: 3, name: 'Chimney' },
    { code: 4, name: 'Dish aerial' },
    { code: 5, name: 'Flagstaff (flagpole)' },
    { code: 6, name: 'Flare stack' },
    { code: 7, name: 'Mast' },
    { code: 8, name: 'Windsock' },
    { code: 9, name: 'Monument' },
    { code: 10, name: 'Column (pillar)' },
    { code: 11, name: 'Memorial plaque' },
    { code: 12, name: 'Obelisk' },
    { code: 13, name: 'Statue' },
    { code: 14, name: 'Cross' },
    { code: 15, name: 'Dome' },
    { code: 16, name: 'Radar scanner' },
    { code: 17, name: 'Tower' },
    { code: 18, name: 'Windmill' },
    { code: 19, name: 'Windmotor' },
    { code: 20, name: 'Spire/minaret' },
  ]),
};

/**
 * Turns a list of values into a table keyed by code, so that each code is written once, in the
 * value itself. It must stay a function declaration: DRAWN_VALUES calls it while the module loads,
 * above this line, and a const arrow function would not be initialised by then. An empty list
 * gives an empty table.
 */
export function byCode(values: readonly S57AttributeValue[]): AttributeValueTable {
  // With a repeated code the later value silently replaces the earlier one. The keys become
  // strings, but integer-like keys are walked in ascending order whatever the order of the list,
  // so CATFOG ends with 10 after 9 and not after 1. The table holds the very objects of the list,
  // not copies.
  return Object.fromEntries(values.map((value) => [value.code, value]));
}
