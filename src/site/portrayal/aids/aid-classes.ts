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

/** Charted as parts of a buoy, beacon or landmark, and named after it. */
export const STRUCTURE_PART_CLASSES: ReadonlySet<string> = new Set([
  'LIGHTS',
  'FOGSIG',
  'RTPBCN',
  'DAYMAR',
  'TOPMAR',
]);

/** CATBRG code to the word that a bridge is read by. */
export const BRIDGE_CATEGORY_WORDS: Readonly<Record<number, string>> = {
  1: 'Fixed bridge',
  2: 'Opening bridge',
  3: 'Swing bridge',
  4: 'Lifting bridge',
  5: 'Bascule bridge',
  6: 'Pontoon bridge',
  7: 'Drawbridge',
  8: 'Transporter bridge',
  9: 'Footbridge',
  10: 'Viaduct',
  11: 'Aqueduct',
  12: 'Suspension bridge',
};
