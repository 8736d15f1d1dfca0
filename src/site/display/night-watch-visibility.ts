/** What each element around the chart does in the dark, unless the user has just touched something. */
export type NightWatchVisibility = 'keep' | 'dim' | 'hide';

export const NIGHT_WATCH_VISIBILITY = {
  menuButton: 'hide',
  locateButton: 'dim',
  orientationButton: 'dim',
  view3dButton: 'hide',
  horizonButton: 'hide',
  instruments: 'keep',
  headingStrip: 'dim',
  whereAmI: 'keep',
  banners: 'keep',
  exitFullScreen: 'keep',
  settingsButton: 'hide',
  scaleBar: 'dim',
  tideRail: 'hide',
  navigation: 'keep',
  mobButton: 'keep',
  searchButton: 'hide',
  whereAmIButton: 'hide',
  measureButton: 'hide',
  measurement: 'keep',
  layersButton: 'hide',
  /** Only while no passage is open. */
  recordingBar: 'hide',
  notices: 'keep',
  dailyBanner: 'keep',
  mobCard: 'keep',
  progress: 'dim',
  /** The names of vessels go, except that of the chosen one. */
  aisTargetName: 'hide',
} as const satisfies Record<string, NightWatchVisibility>;

export type NightWatchElement = keyof typeof NIGHT_WATCH_VISIBILITY;

export const nightWatchAttribute = (element: NightWatchElement | undefined) =>
  element && { 'data-night-watch': NIGHT_WATCH_VISIBILITY[element] };
