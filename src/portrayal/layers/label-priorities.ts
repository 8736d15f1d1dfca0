/*
 * Labels compete for room: those of the lowest priority number are placed first and lie on top.
 */

export function labelPriorityFor(objectClass: string): number {
  return ORIENTATION_CLASSES.has(objectClass)
    ? AREA_NAME_LABEL_PRIORITY
    : (LABEL_PRIORITIES[objectClass] ?? DEFAULT_LABEL_PRIORITY);
}

/** Orientation names are shown across cells of all scales; features name themselves where drawn. */
export type LabelBandPolicy = 'orientation-cross-band' | 'feature-band-gated';

export function labelBandPolicy(objectClass: string): LabelBandPolicy {
  return ORIENTATION_CLASSES.has(objectClass) ? 'orientation-cross-band' : 'feature-band-gated';
}

export const DEFAULT_LABEL_PRIORITY = 450;
/** Symbols lie over what is written at this priority and above. */
export const MARK_PRIORITY = 300;
/** Right after the soundings. */
export const FOUL_DEPTH_PRIORITY = 301;
export const DREDGE_NOTE_PRIORITY = 300;
export const BRIDGE_NOTE_PRIORITY = 300;
/** From afar there is no room beside the marks at a bridge, and they mustn't hide whether a mast passes. */
export const FAR_BRIDGE_NOTE_PRIORITY = 299;
/** The priority of the names of large areas: everything else is placed before them. */
export const AREA_NAME_LABEL_PRIORITY = 900;

/** Sea names up to this rank are placed among the labels of aids. */
export const SEA_NAME_HOIST_RANK = 3;
export const HOIST_INSERT_PRIORITY = 280;
/** From this zoom on, the names of islands and headlands are hoisted as well. */
export const LAND_NAME_HOIST_ZOOM = 12;

const LABEL_PRIORITIES: Readonly<Record<string, number>> = {
  LIGHTS: 100,
  UWTROC: 100,
  OBSTRN: 100,
  WRECKS: 100,
  CBLOHD: 100,
  cblohd: 100,
  PIPOHD: 100,
  BOYLAT: 200,
  BOYCAR: 200,
  BOYSPP: 200,
  BOYISD: 200,
  BOYSAW: 200,
  BCNLAT: 200,
  BCNCAR: 200,
  BCNSPP: 200,
  FOGSIG: 250,
  SOUNDG: 300,
  DEPCNT: 300,
  BRIDGE: 400,
  LNDMRK: 400,
  PILPNT: 400,
  MORFAC: 400,
  SLCONS: 400,
  BUISGL: 400,
  HRBFAC: 400,
  SBDARE: 500,
  MAGVAR: 500,
  WEDKLP: 500,
};

const ORIENTATION_CLASSES: ReadonlySet<string> = new Set([
  'SEAARE',
  'LNDRGN',
  'LAKARE',
  'RIVERS',
  'CANALS',
  'BUAARE',
  'AIRARE',
  'LNDARE',
  'PRDARE',
]);
