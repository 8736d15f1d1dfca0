/*
 * Lists the preferences that can follow the account and gives each the same two operations: read
 * the local choice, and take in a value from elsewhere. The builders `word`, `toggle` and `size`
 * differ only in which incoming values they accept; `setting` joins that check to the preference
 * store. An incoming value passes the check before anything is written, so a refused one leaves
 * the local choice as it was.
 */
import { clampSymbolScale } from '../../../portrayal/style/symbol-scale-limits.ts';
import type { Preference } from '../../preferences/preference.ts';
import {
  keepPreference,
  readChosenAt,
  readPreference,
} from '../../preferences/preference-store.ts';
import { type AccountPreferenceName, PREFERENCES as P } from '../../preferences/table.ts';
import type { SettingValue } from './setting-values.ts';

export interface LocalChoice {
  value: SettingValue;
  /** 0 for a default that nobody has chosen. */
  chosenAt: number;
}

/** One preference that may follow the account. */
export interface SyncedSetting {
  /**
   * The name under which the account knows the setting. It is separate from the preference's own
   * key, and rows already stored are found by it.
   */
  key: string;
  preference: Pick<Preference<unknown>, 'key' | 'event'>;
  /** A safety setting is never changed from elsewhere: the user is asked. */
  isSafety: boolean;
  /** One value for the whole account, or one for each kind of device. */
  scope: 'account' | 'group';
  /** Travels only while kinds of devices have values of their own. */
  groupedOnly: boolean;
  readLocal(): LocalChoice;
  /** What counts here afterwards; undefined, and nothing changed, for a value that can't. */
  applyInbound(value: SettingValue, chosenAt: number): SettingValue | undefined;
}

type Rules = Partial<Pick<SyncedSetting, 'isSafety' | 'scope' | 'groupedOnly'>>;

/**
 * Has to stand above ROWS, which reads it while the module loads. The builders below can be called
 * that early because function declarations are hoisted.
 */
const GROUPED: Rules = { groupedOnly: true };

/** All that ever leaves the device, of what can be set. */
const ROWS: Record<AccountPreferenceName, SyncedSetting> = {
  distanceUnits: word('display.unitSystem', P.distanceUnits, { scope: 'account' }),
  chartTheme: word('chart.theme', P.chartTheme),
  symbolFamily: word('chart.symbolFamily', P.symbolFamily),
  complexity: word('chart.complexity', P.complexity),
  safetyDepthWash: toggle('safety.showDepthWash', P.safetyDepthWash, {
    scope: 'account',
    isSafety: true,
  }),
  landLabelScale: size('chart.landLabelScale', P.landLabelScale),
  waterLabelScale: size('chart.waterLabelScale', P.waterLabelScale),
  depthNumberScale: size('chart.depthNumberScale', P.depthNumberScale),
  waypointScale: size('chart.waypointScale', P.waypointScale),
  chartIconScale: size('chart.chartIconScale', P.chartIconScale),
  themeAutomation: word('chart.themeAutomation', P.themeAutomation, GROUPED),
  instrumentPills: toggle('chrome.showInstrumentPills', P.instrumentPills, GROUPED),
  positionBar: toggle('chrome.showPositionBar', P.positionBar, GROUPED),
  scaleBandChip: toggle('chrome.showScaleBandChip', P.scaleBandChip, GROUPED),
  tideReadout: toggle('chart.tidesEnabled', P.tideReadout, GROUPED),
  rangeRings: toggle('chrome.showRangeRings', P.rangeRings, GROUPED),
  trackTrail: toggle('chrome.showTrackTrail', P.trackTrail, GROUPED),
};

export const SettingsCatalogue: readonly SyncedSetting[] = Object.values(ROWS);

export const findSyncedSetting = (key: string): SyncedSetting | null =>
  SettingsCatalogue.find((setting) => setting.key === key) ?? null;

function setting<Value extends SettingValue>(
  key: string,
  preference: Preference<Value>,
  accept: (value: SettingValue) => Value | null,
  rules: Rules,
): SyncedSetting {
  // The defaults come before `rules`, so a row names only what is different about it. A row
  // without rules is a group setting that isn't a safety one and travels in either mode.
  return {
    key,
    preference,
    isSafety: false,
    scope: 'group',
    groupedOnly: false,
    ...rules,
    readLocal: () => ({ value: readPreference(preference), chosenAt: readChosenAt(preference) }),
    applyInbound(value, chosenAt) {
      const accepted = accept(value);
      if (accepted === null) return undefined;
      // Kept with the date of the choice, not the time of arrival, so that later comparisons still
      // go by when somebody chose.
      keepPreference(preference, accepted, chosenAt);
      return readPreference(preference);
    },
  };
}

function word<Word extends string>(key: string, preference: Preference<Word>, rules: Rules = {}) {
  // A word this release doesn't know reads as null and is refused: 'of tomorrow' as a symbol
  // family leaves the present one in use.
  const accept = (value: SettingValue) =>
    typeof value === 'string' ? preference.form.read(value) : null;
  return setting(key, preference, accept, rules);
}

function toggle(key: string, preference: Preference<boolean>, rules: Rules) {
  // Tests the type and not the truth of the value, since false is a valid choice and null means
  // refusal.
  return setting(key, preference, (value) => (typeof value === 'boolean' ? value : null), rules);
}

function size(key: string, preference: Preference<number>) {
  // A size outside the limits is refused whole, not moved to the nearest limit. Otherwise this
  // device would hold a number that nobody chose, under the date of somebody's choice.
  const accept = (value: SettingValue) =>
    typeof value === 'number' && clampSymbolScale(value) === value ? value : null;
  return setting(key, preference, accept, GROUPED);
}
