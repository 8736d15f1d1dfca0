import type { LegendSymbol } from './legend-groups.ts';

export const LEGEND_CLASS_LABELS: Readonly<Record<string, string>> = {
  ACHARE: 'Anchorage area',
  ACHBRT: 'Anchor berth',
  BCNCAR: 'Cardinal beacon',
  BCNISD: 'Isolated-danger beacon',
  BCNLAT: 'Lateral beacon',
  BCNSAW: 'Safe-water beacon',
  BCNSPP: 'Special-purpose beacon',
  BOYCAR: 'Cardinal buoy',
  BOYINB: 'Installation buoy',
  BOYISD: 'Isolated-danger buoy',
  BOYLAT: 'Lateral buoy',
  BOYSAW: 'Safe-water buoy',
  BOYSPP: 'Special-purpose buoy',
  CBLARE: 'Cable area',
  CBLSUB: 'Submarine cable',
  CGUSTA: 'Coastguard station',
  CRANES: 'Crane',
  DAYMAR: 'Daymark',
  FOGSIG: 'Fog signal',
  LIGHTS: 'Light',
  LITFLT: 'Light float',
  LITVES: 'Light vessel',
  LNDMRK: 'Landmark',
  MORFAC: 'Mooring facility',
  OBSTRN: 'Obstruction',
  OFSPLF: 'Offshore platform',
  PILBOP: 'Pilot boarding place',
  PILPNT: 'Pile or post',
  PIPARE: 'Pipeline area',
  PIPSOL: 'Submarine pipeline',
  RADRFL: 'Radar reflector',
  RDOSTA: 'Radio station',
  RETRFL: 'Retroreflector',
  RTPBCN: 'Radar transponder beacon',
  SILTNK: 'Silo or tank',
  SISTAT: 'Signal station (traffic)',
  TOPMAR: 'Topmark',
  UWTROC: 'Underwater rock',
  VEGATN: 'Vegetation',
  WATTUR: 'Water turbulence',
  WRECKS: 'Wreck',
};

export const legendName = (name: string): string => name.replace(/^(AP|LC):/, '');

/** What a symbol marks, else everything that is drawn with it. */
export const legendCaption = ({ label, classes }: LegendSymbol): string =>
  label ?? classes.map((name) => LEGEND_CLASS_LABELS[name] ?? name).join(' · ');

const STRIP_PX = 1150;
const STRIP_HEIGHT_PX = 24;
const MOST_REPEATS = 64;

/** How often a line's pattern stands beside itself to fill its strip. */
export function legendRepeats(aspect: number): number {
  const width = Math.max(1, STRIP_HEIGHT_PX * aspect);
  return Math.min(MOST_REPEATS, Math.max(1, Math.ceil(STRIP_PX / width)));
}
