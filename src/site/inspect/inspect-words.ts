/** The labels of the facts that a card lists. */
export const ROW_WORDS = {
  light: 'Light',
  period: 'Period',
  colour: 'Colour',
  pattern: 'Pattern',
  shape: 'Shape',
  construction: 'Construction',
  dayboard: 'Dayboard',
  topmark: 'Topmark',
  soundSignal: 'Sound signal',
  morse: 'Morse code',
  category: 'Category',
  status: 'Status',
  markingSystem: 'Marking system',
  depth: 'Depth',
  information: 'Information',
  wreck: 'Wreck',
  obstruction: 'Obstruction',
  waterLevel: 'Water level',
  chartedDepth: 'Charted depth',
  dries: 'Dries',
  soundingQuality: 'Sounding quality',
  verticalClearance: 'Vertical clearance',
  clearanceClosed: 'Clearance closed',
  clearanceOpen: 'Clearance open',
  horizontalClearance: 'Horizontal clearance',
  condition: 'Condition',
  surveyQuality: 'Survey quality',
} as const;

/**
 * Fixed texts around the facts, whereas ROW_WORDS labels the facts themselves. The two soundSignal
 * entries differ: this one is a whole statement, which menuHeaderText() puts in lower case at the
 * end of the heading, and a test expects that exact wording. The words for areas fit sections of
 * kind "area", which are built only from areas that surround the place; an area charted as a point
 * is built as an "object" and so isn't something one is inside. The sector note must agree with
 * InspectSectorRow, whose bearings are from seaward.
 */
export const INSPECT_WORDS = {
  card: 'Charted features at this position',
  eyebrow: 'INSPECT',
  close: 'Close',
  noPosition: 'Position not known',
  depth: 'CHARTED DEPTH',
  dangers: 'WRECKS, OBSTRUCTIONS AND ROCKS',
  facilities: 'CHARTED FACILITIES',
  objects: 'CHARTED HERE',
  areas: 'YOU ARE INSIDE',
  seabed: 'SEABED',
  depthCaveat: "Charted depths are on an unstated datum in ZAVO's tiles.",
  scope: 'What ZAVO holds within this radius, at this scale. Not a survey.',
  readFrom: 'READ FROM',
  report: 'Something here looks wrong',
  soundSignal: 'Sound signal charted',
  unservedNote: 'ZAVO points at a chart note it does not serve for this feature.',
  sectors: 'SECTORS',
  sectorNote: 'Sector bearings are degrees true as seen FROM SEAWARD, looking at the light.',
  marina: 'Charted marina',
  // The only entry that is a function. It takes a distance already written as text, so the caller
  // chooses the unit and the rounding: "50 m" gives "50 m away".
  away: (distance: string) => `${distance} away`,
} as const;

/** Whether what is charted at a place could be read, for every state but "charted". */
export const COVERAGE_NOTICES = {
  loading: {
    headline: 'CHART DATA NOT LOADED HERE',
    detail:
      'The tiles for this position have not arrived, so nothing has been read yet. This says nothing about what is charted here.',
  },
  partlyLoaded: {
    headline: 'CHART DATA NOT ALL LOADED HERE',
    detail: 'Some tiles for this position have not arrived. More may be charted here than is told.',
  },
  outsideCoverage: {
    headline: 'OUTSIDE COVERAGE',
    detail:
      'This position is outside the chart coverage available to this account. No hydrographic office data has been consulted for it.',
  },
  noneCharted: {
    headline: 'NOTHING CHARTED AT THIS POSITION',
    detail:
      'The loaded chart data carries no feature within this radius. Absence of chart data means uncharted, not clear.',
  },
} as const;
