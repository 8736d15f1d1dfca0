/** One dataset of the register: everything is shown as it stands here. */
export interface DatasetEntry {
  /**
   * A plain label, not an identifier with a fixed form. No two entries in these lists share one,
   * but that is kept by hand: the type accepts any string.
   */
  dataset: string;
  /** Who issues or supplies it. */
  origin: string;
  /**
   * Free text rather than a region code: 'US waters' and 'Global' stand next to 'Whatever your own
   * receiver hears', so it can be shown but not compared in a meaningful way.
   */
  coverage: string;
  /**
   * A closed set, so the type check rejects a misspelt name. 'DUDAriva · VEVErer' is one literal
   * and not two values joined: an entry for both has to repeat its spacing and dot exactly, and a
   * new combination must be added here before an entry can use it.
   */
  surfaces: 'DUDAriva · VEVErer' | 'DUDAriva' | 'DUDAriva for desktop' | 'This website';
  /**
   * Prose that also carries licence terms and limits, so it has to agree with the other fields of
   * its entry; nothing checks that. The texts use the typographic apostrophe, which needs no
   * escape inside single quotes.
   */
  blurb: string;
}

/**
 * The readonly array stops callers from adding or removing entries at compile time only. Nothing
 * is frozen at run time, and the fields of an entry can still be assigned.
 */
export const CHART_DATA_SOURCES: readonly DatasetEntry[] = [
  {
    dataset: 'Electronic Navigational Charts',
    origin: 'NOAA — Office of Coast Survey',
    coverage: 'US waters',
    surfaces: 'DUDAriva · VEVErer',
    blurb:
      'Every charted feature that we draw or return: soundings, depth areas and contours, hazards, aids to navigation, the charted coastline. They come from NOAA’s own catalogue of ENC products, never from a mirror or a collection.',
  },
];

/**
 * ZEREvore stands first, and the entries for relief and satellite imagery build on its name, so
 * moving it down would leave them speaking of something not yet explained.
 */
export const CONTEXT_MAP_SOURCES: readonly DatasetEntry[] = [
  {
    dataset: 'ZEREvore — the land under the chart',
    origin: 'OpenStreetMap contributors · USGS',
    coverage: 'Charted US land',
    surfaces: 'DUDAriva · VEVErer',
    blurb:
      'Our own land: its cover, roads, height contours and the names of towns, summits and marinas, drawn only where the chart itself shows land. Land cover, roads, towns and marinas come from OpenStreetMap, through a dated Protomaps build, under the Open Database License. Contours come from the USGS 3D Elevation Program; names of summits, islands and capes from the USGS Geographic Names Information System; both are in the public domain. Its shoreline is not a charted one: the chart’s own is drawn over it.',
  },
  {
    dataset: 'Shaded relief',
    origin: 'USGS — 3D Elevation Program',
    coverage: 'Charted US land',
    surfaces: 'DUDAriva · VEVErer',
    blurb:
      'The shading of ZEREvore’s hills, worked out from the 3DEP elevation model of one arc-second, which is in the public domain. It covers the same charted land, carries no depths and is never drawn over water.',
  },
  {
    dataset: 'World basemap',
    origin: 'Natural Earth · OpenStreetMap contributors',
    coverage: 'Global',
    surfaces: 'DUDAriva · VEVErer',
    blurb:
      'Land, the larger lakes and national borders everywhere, from Natural Earth (public domain), with a tan fill over the countries whose charts we carry and hatching wherever we have none. The smaller lakes and rivers inside those countries come from OpenStreetMap (Open Database License). They are left out wherever a detailed chart covers the ground, so that its water is the only water there. The installed apps carry a small copy from Natural Earth, so that there is a world to draw without signal.',
  },
  {
    dataset: 'Satellite imagery',
    origin: 'EOX · Copernicus Sentinel-2',
    coverage: 'Global',
    surfaces: 'DUDAriva',
    blurb:
      'In DUDAriva, an optional ground for the chart in place of ZEREvore: Sentinel-2 cloudless imagery of 2020 (data of the European Commission, rendering by EOX). It replaces the land only; every depth area, contour and hazard is drawn over it. It is a photograph with no hydrographic office behind it, needs a signal, and is part of no download.',
  },
  {
    dataset: 'Basemap tiles',
    origin: 'CARTO · OpenStreetMap contributors',
    coverage: 'Global',
    surfaces: 'This website',
    blurb:
      'CARTO’s dark style, made from OpenStreetMap’s data (Open Database License): the ground under the maps on this website, which only illustrate. They are credited beneath them, and neither app uses them.',
  },
];

/**
 * Surfaces tells where a dataset appears, not that it appears alike: forecasts are listed for both
 * apps, while the blurb gives the zones over the chart to DUDAriva alone. Current predictions name
 * DUDAriva only, and their blurb says the same of the browser client, so the two have to change
 * together.
 */
export const CONDITIONS_SOURCES: readonly DatasetEntry[] = [
  {
    dataset: 'Tide predictions',
    origin: 'NOAA — National Ocean Service, CO-OPS',
    coverage: 'US waters',
    surfaces: 'DUDAriva · VEVErer',
    blurb:
      'Harmonic constants, stations and datums from the Center for Operational Oceanographic Products and Services. We serve the constants, and your device works out the curve.',
  },
  {
    dataset: 'Current predictions',
    origin: 'NOAA — National Ocean Service, CO-OPS',
    coverage: 'US waters',
    surfaces: 'DUDAriva',
    blurb:
      'Predicted times of slack water and strongest flow at CO-OPS current stations, kept on the server rather than worked out again. Each prediction can be traced to the station that issued it. The browser client doesn’t show currents yet.',
  },
  {
    dataset: 'Marine observations',
    origin: 'NOAA — National Data Buoy Center',
    coverage: 'US waters',
    surfaces: 'DUDAriva · VEVErer',
    blurb:
      'Wind, waves, pressure and water temperature, as buoys and coastal stations report them. Where a partner runs a station, its name stands beside the reading.',
  },
  {
    dataset: 'Marine forecasts, warnings and advisories',
    origin: 'NOAA — National Weather Service',
    coverage: 'US waters',
    surfaces: 'DUDAriva · VEVErer',
    blurb:
      'Zone forecasts and the feed of warnings, Special Marine Warnings included. They come from the Weather Service’s own interface, and nothing in between rewords the forecaster. DUDAriva also draws the forecast zones over the chart.',
  },
];

/**
 * A list although it holds a single entry, so it has the same shape as the others. The origin is
 * no institution here but each sender itself.
 */
export const ON_BOARD_SOURCES: readonly DatasetEntry[] = [
  {
    dataset: 'AIS targets',
    origin: 'Each vessel’s or aid’s own transmitter',
    coverage: 'Whatever your own receiver hears',
    surfaces: 'DUDAriva for desktop',
    blurb:
      'Positions, names, types, speeds and courses of other vessels, and aids to navigation that broadcast over AIS, as their transmitters send them and your receiver hears them. They reach the desktop client with your boat’s instruments and are drawn only when you switch the layer on. They never reach a server of ours: we don’t supply, store or check them.',
  },
];
