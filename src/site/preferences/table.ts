/*
 * Builds the table of stored choices, each tying a key to the form that reads and writes its text,
 * a fallback, an owner and a window event. The preference store takes such an entry and does the
 * work: it reads the text under the key, passes it through the form, and uses the fallback where
 * that yields null. The helpers at the end fill in the owner, which decides whether a write also
 * notes when the choice was made. Keys and written words are already on users' devices, so
 * changing one makes an earlier choice unreadable unless `earlier` translates it.
 */
import { asStoredFeed } from '../../instruments/feeds/stored-feed.ts';
import { DISTANCE_UNITS } from '../../lib/units.ts';
import { finiteOrNull } from '../../lib/unknown-values.ts';
import { SYMBOL_FAMILIES } from '../../portrayal/style/chart-style.ts';
import {
  clampSymbolScale,
  SYMBOL_SCALE_LIMITS,
} from '../../portrayal/style/symbol-scale-limits.ts';
import { CHART_THEMES, THEME_AUTOMATION_MODES } from '../daylight/chart-theme.ts';
import { NAV_LIGHTS_LEADS } from '../daylight/nav-lights.ts';
import { asNightRecord } from '../daylight/night-watch.ts';
import { asBandMark } from '../daylight/sun-band.ts';
import { asLatLon } from '../daylight/sun-place.ts';
import { CARD_ON_TOP, cardPlacementForm } from './card-placement.ts';
import { COMPLEXITY_LEVELS } from './chart-detail.ts';
import { EINK_MODES } from './eink-mode.ts';
import type { AccountPreference, Preference } from './preference.ts';
import {
  choiceOf,
  flag,
  numberOf,
  numberWithin,
  onOff,
  onOffOrUnset,
  recordOf,
  type TextForm,
  textUpTo,
  wordOf,
  yesNo,
} from './text-forms.ts';

/**
 * A stored number counts only if it equals one of these: ' 0.50 ' reads as 0.5, but '0.3' gives
 * the fallback. Dropping a limit therefore resets whoever had chosen it.
 */
export const AIS_CPA_LIMITS_NM = [0.1, 0.25, 0.5, 1, 2] as const;
/**
 * There is no rounding to the nearest limit: a stored '7' reads as the fallback 10, not as 5.
 */
export const AIS_TCPA_LIMITS_MIN = [5, 10, 15, 20, 30] as const;
/**
 * Counted in UTF-16 units and applied on reading and on writing; of 30 digits the first 24 remain,
 * with no error.
 */
export const AIS_OWN_MMSI_MAX = 24;
/**
 * Keep these in lower case: wordOf lowers the stored text before it compares, so an entry with a
 * capital would never be matched.
 */
export const BOAT_COLOURS = ['red', 'black', 'blue'] as const;
export const MAP_PROJECTIONS = ['globe', 'mercator'] as const;

/**
 * The event names stand above PREFERENCES because its calls run as the module loads, and a const
 * can't be used before its line. The helper functions may stand below, since function declarations
 * are hoisted.
 */
const UNITS = 'zavo:distance-units';
const PROJECTION = 'zavo:projection-change';
/**
 * Many entries share this event. A listener set up through subscribePreference still hears only
 * its own key, which travels in the event's detail; a listener put straight on the window hears
 * them all.
 */
const CHART = 'zavo:chart-preference';
const CHROME = 'zavo:chrome-preference';
const SIZES = 'zavo:chart-symbol-scales';
const OFFLINE = 'zavo:offline-render';
const EINK = 'zavo:eink-mode';
const LIGHT = 'zavo:light-preference';
const NAV_LIGHTS = 'zavo:nav-lights-preference';
const BOAT_COLOUR = 'zavo:ownship-colour';
const POSITION = 'zavo:position-preference';

/** Every choice that outlives the page: its key, form, fallback and event. */
export const PREFERENCES = {
  distanceUnits: account('zavo-distance-units', choiceOf(DISTANCE_UNITS), 'metric', UNITS),
  projection: device('zavo:map-projection', choiceOf(MAP_PROJECTIONS), 'globe', PROJECTION),

  chartTheme: account('zavo.chart.theme', wordOf(CHART_THEMES), 'day', CHART),
  themeAutomation: account(
    'zavo.chart.themeAutomation',
    choiceOf(THEME_AUTOMATION_MODES),
    'auto',
    CHART,
  ),
  redNight: device('zavo.chart.redNight', onOff, false, CHART),
  symbolFamily: account('zavo.chart.symbolFamily', wordOf(SYMBOL_FAMILIES), 's52', CHART),
  complexity: account('zavo.chart.complexity', wordOf(COMPLEXITY_LEVELS), 'medium', CHART),
  safetyDepthWash: account('zavo.chart.safetyDepthWash', onOff, false, CHART),
  landLayers: device('zavo.chart.land', onOff, true, CHART),
  relief: device('zavo.chart.relief', onOff, true, CHART),
  worldBase: device('zavo.chart.base', onOff, true, CHART),
  marinePoi: device('zavo.chart.marinePoi', onOff, true, CHART),
  weatherPanel: device('zavo.chart.weatherPanel', onOff, true, CHART),
  sectorLights: device('zavo.chart.sectorLights', onOff, true, CHART),
  aisTargets: device('zavo.chart.aisTargets', onOff, false, CHART),
  aisCpaLimitNm: device('zavo.chart.aisCpaLimit', numberOf(AIS_CPA_LIMITS_NM), 0.5, CHART),
  aisTcpaLimitMin: device('zavo.chart.aisTcpaLimit', numberOf(AIS_TCPA_LIMITS_MIN), 10, CHART),
  aisOwnMmsi: device('zavo.chart.aisOwnMmsi', textUpTo(AIS_OWN_MMSI_MAX), '', CHART),

  instrumentPills: account('zavo.chart.instrumentPills', onOff, true, CHROME),
  positionBar: account('zavo.chart.positionBar', onOff, true, CHROME),
  scaleBandChip: account('zavo.chart.scaleBandChip', onOff, true, CHROME),
  scaleBar: device('zavo.chart.scaleBar', onOff, true, CHROME),
  tideReadout: account('zavo.chart.tideReadout', onOff, true, CHROME),
  rangeRings: account('zavo.chart.rangeRings', onOff, true, CHROME),
  trackTrail: account('zavo.chart.trackTrail', onOff, true, CHROME),
  cogLine: device('zavo.chart.cogLine', onOff, true, CHROME),

  landLabelScale: size('zavo.chart.landLabelScale'),
  waterLabelScale: size('zavo.chart.waterLabelScale'),
  depthNumberScale: {
    ...size('zavo.chart.depthNumberScale'),
    earlier: { key: 'zavo.chart.depthLabelSize', translate: depthNumberScaleOf },
  },
  waypointScale: size('zavo.chart.waypointScale'),
  chartIconScale: size('zavo.chart.chartIconScale'),

  boatPrompted: device('zavo.onboarding.boatPrompted', onOff, false, CHROME),
  complexityPrompted: device('zavo.onboarding.complexityPrompted', onOff, false, CHROME),
  complexityChosen: device('zavo.onboarding.complexityChosen', onOff, false, CHROME),
  syncOffered: device('zavo.onboarding.syncOffered', onOff, false, CHROME),

  openInAppDismissed: device('dudariva.openInApp.dismissed', flag, false, CHROME),
  /** The local day, as 2027-01-31. */
  dailyDisclaimerShownOn: device('veverer.dailyDisclaimer.shownOn', textUpTo(10), '', CHROME),

  offlineRender: device('zavo.chart.offlineRender', onOff, false, OFFLINE),
  einkMode: device('zavo.chart.einkMode', choiceOf(EINK_MODES), 'off', EINK),
  einkOffered: device('zavo.chart.einkOffered', onOff, false, EINK),

  /** What the user last decided about the theme, in which light. */
  themePause: device('zavo.chart.themePause', recordOf(asBandMark), null, LIGHT),
  redNightAct: device('zavo.chart.redNightAct', recordOf(asBandMark), null, LIGHT),
  redNightFullScreen: device('zavo.chart.redNightFullScreen', onOff, false, LIGHT),
  sunPlace: device('zavo.chart.sunPlace', recordOf(asLatLon), null, LIGHT),
  /** The colours of the last picture, for the first one after a start. */
  lastLook: device('zavo.chart.lastLook', textUpTo(80), '', LIGHT),
  nightWatch: device('zavo.chart.nightWatch', onOff, true, LIGHT),
  nightWatchRedNight: device('zavo.chart.nightWatchRedNight', onOff, false, LIGHT),
  nightWatchThinDetail: device('zavo.chart.nightWatchThinDetail', onOff, false, LIGHT),
  nightWatchPause: device('zavo.chart.nightWatchPause', recordOf(asBandMark), null, LIGHT),
  nightWatchNight: device(
    'zavo.chart.nightWatchRedNightNight',
    recordOf(asNightRecord),
    null,
    LIGHT,
  ),

  navLights: device('zavo.reminder.navLights', onOff, false, NAV_LIGHTS),
  navLightsLead: device('zavo.reminder.navLightsLead', numberOf(NAV_LIGHTS_LEADS), 15, NAV_LIGHTS),
  navLightsLastSunset: device(
    'zavo.reminder.navLightsLastSunset',
    recordOf(finiteOrNull),
    null,
    NAV_LIGHTS,
  ),

  measureCard: device('zavo.measure.card', cardPlacementForm, CARD_ON_TOP, 'zavo:measure-card'),

  boatColour: device('zavo.chart.ownshipColour', wordOf(BOAT_COLOURS), 'red', BOAT_COLOUR),

  /** The instrument feed that the user chose, and whether the choice is left to the application. */
  positionFeed: device('zavo.position.nmeaEndpoint', recordOf(asStoredFeed), null, POSITION),
  automaticFeed: device('zavo.position.nmeaAutomatic', yesNo, null, POSITION),
  /** Whether the user last switched the position on or off; null before the first time. */
  ownPosition: device('zavo.position.ownPosition', onOffOrUnset, null, POSITION),
};

type Table = typeof PREFERENCES;

/** The names of those that follow the account. */
export type AccountPreferenceName = {
  /**
   * Entries with another owner become never, and the lookup by `keyof Table` drops those from the
   * union. `depthNumberScale` stays in, because spreading the result of `size` keeps its owner
   * type.
   */
  [Name in keyof Table]: Table[Name] extends { owner: 'account' } ? Name : never;
}[keyof Table];

/** A preference that stays on this device. */
function device<Value>(
  key: string,
  form: TextForm<Value>,
  fallback: NoInfer<Value>,
  event: string,
): Preference<Value> {
  // The value's type comes from the form alone: NoInfer makes a fallback outside the form's
  // choices a compile error instead of widening the type. With this owner, the store notes no time
  // of choice.
  return { key, form, fallback, owner: 'device', event };
}

/** Follows the user's account to other devices once the user wants that: its row is in `SettingsCatalogue`. */
function account<Value>(
  key: string,
  form: TextForm<Value>,
  fallback: NoInfer<Value>,
  event: string,
): AccountPreference<Value> {
  // The narrower return type matters: as a plain Preference the owner could be any of three, and
  // AccountPreferenceName would lose the entry. This owner also makes the store note the time of a
  // changed choice.
  return { key, form, fallback, owner: 'account', event };
}

function size(key: string): AccountPreference<number> {
  // The clamp works on reading and on writing, so '300' reads as 200 and '87.4' as 87. A text that
  // is no plain number, such as '85%', gives the standard size.
  return account(key, numberWithin(clampSymbolScale), SYMBOL_SCALE_LIMITS.standard, SIZES);
}

/** Earlier versions knew two sizes of depth numbers; this reads them. */
function depthNumberScaleOf(depthLabelSize: string): string | null {
  // Answers with text, not a number, because the result still passes through the form of the new
  // key. 'LARGE' gives '140'; an unknown word gives null, and so the fallback.
  return { large: '140', standard: '100' }[depthLabelSize.toLowerCase()] ?? null;
}
