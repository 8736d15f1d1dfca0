/** The classes of aids and structures as a user reads them; any other class shows its acronym. */
export const AID_CLASS_NAMES: Readonly<Record<string, string>> = {
  BOYLAT: 'Lateral Buoy',
  BOYCAR: 'Cardinal Buoy',
  BOYSPP: 'Special Purpose Buoy',
  BOYISD: 'Isolated Danger Buoy',
  BOYSAW: 'Safe Water Buoy',
  BCNLAT: 'Lateral Beacon',
  BCNCAR: 'Cardinal Beacon',
  BCNSPP: 'Special Purpose Beacon',
  BCNISD: 'Isolated Danger Beacon',
  BCNSAW: 'Safe Water Beacon',
  LIGHTS: 'Light',
  DAYMAR: 'Daymark',
  FOGSIG: 'Fog Signal',
  RTPBCN: 'Radar Transponder Beacon',
  RDOSTA: 'Radio/Radar Station',
  TOPMAR: 'Topmark',
  MORFAC: 'Mooring Facility',
  LNDMRK: 'Landmark',
  SISTAT: 'Signal Station',
  PILBOP: 'Pilot Boarding Place',
  HRBFAC: 'Harbour Facility',
  SMCFAC: 'Small Craft Facility',
  CRANES: 'Crane',
  OFSPLF: 'Offshore Platform',
  ACHBRT: 'Anchor Berth',
  DISMAR: 'Distance Mark',
  LITVES: 'Light Vessel',
  LITFLT: 'Light Float',
};

export const BUOY_BEACON_CLASSES: readonly string[] = [
  ...['BOYLAT', 'BOYCAR', 'BOYSPP', 'BOYISD', 'BOYSAW'],
  ...['BCNLAT', 'BCNCAR', 'BCNSPP', 'BCNISD', 'BCNSAW'],
];

/** Charted as parts of a buoy, beacon or landmark, and named after it. */
export const STRUCTURE_PART_CLASSES: ReadonlySet<string> = new Set([
  'LIGHTS',
  'FOGSIG',
  'RTPBCN',
  'DAYMAR',
  'TOPMAR',
]);
