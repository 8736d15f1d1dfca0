import { type AisAid, type AisTarget, isPlaced } from '../../instruments/ais/ais-target.ts';
import {
  type AisDistress,
  aisDistressOf,
  type DistressDevice,
  distressDeviceOf,
} from '../../instruments/ais/distress-beacon.ts';
import type { AisEncounter, AlarmLimits } from '../../instruments/ais/encounter.ts';
import {
  formatBearingTrue,
  formatRange,
  NO_VALUE,
} from '../../instruments/position-fix/position-formats.ts';
import { type DistanceUnits, formatDistanceNm } from '../../lib/units.ts';
import { aisAgeText, clockText, minutesText, secondsClock } from './ais-formats.ts';
import type { AisAlert } from './alarms/alerts.ts';
import type { AisRow, AisWatch, WatchState } from './alarms/watch.ts';
import type { OwnMmsiChoice } from './own-mmsi.ts';

/** Every sentence about other vessels. What the numbers in a report mean stands in report-words.ts. */

export const DISTRESS_DEVICE_WORDS: Readonly<Record<DistressDevice, string>> = {
  sart: 'AIS-SART',
  mob: 'MOB device',
  epirb: 'EPIRB-AIS',
};

export const AIS_NOTES = {
  selfReport:
    "Each target is that vessel's own transponder report, relayed as heard. ZAVO does not check it.",
  aton: "An AIS broadcast, not from the chart. The chart's own aids come from the hydrographic office.",
  distress:
    'Distress beacon — an AIS-SART, MOB device or EPIRB-AIS. It raises the distress alert, not a close-approach alarm. Listen on VHF 16.',
  distressTest:
    'Distress beacon, sending as a test — its own status says so. No distress alert is raised for a test.',
  notAlerted: 'ZAVO has not alerted anyone and cannot. Listen on VHF 16.',
  standing: 'AIS shows only vessels that transmit and that your receiver hears.',
} as const;

/** The switch among the chart's layers. */
export const AIS_LAYER_WORDS = {
  label: 'AIS targets',
  hidden: 'Hidden. Shown, it draws the vessels the instrument feed reports.',
  waiting: 'Waiting for the instrument feed to connect. Targets arrive on it.',
  none: 'Listening. No vessel has reported yet.',
  heard: (vessels: number) =>
    `${vessels} ${vessels === 1 ? 'vessel has' : 'vessels have'} reported. Only vessels whose transponders this feed can hear are drawn. A vessel not shown is not a vessel not there.`,
} as const;

export const AIS_LEGEND_WORDS = {
  title: 'Colour is the type each vessel reports',
  redNight: 'Red night draws every type in one red. Press a target and its card names the type.',
  marks:
    'Hull: making way, along its reported course. Square: not making way. Dashed: stale. Larger: Class A. Smaller: Class B. The dot is the reported position.',
  distress:
    'Crossed circle: a distress beacon (AIS-SART, MOB device or EPIRB-AIS). Thin: sending as a test.',
} as const;

/* Names of vessels and aids. */

type Named = Pick<AisTarget, 'mmsi' | 'name'>;

export const aisTargetTitle = ({ name, mmsi }: Named): string => name ?? `MMSI ${mmsi}`;

const isStale = ({ staleness }: { staleness: string }) => staleness === 'stale' && 'stale';
const joined = (parts: readonly (string | false | null)[]): string =>
  parts.filter(Boolean).join(', ');

export function aisVesselAccessibleName(target: AisTarget): string {
  const distress = aisDistressOf(target);
  if (!distress) return joined([target.name ?? 'Unnamed vessel', isStale(target)]);
  return joined([
    target.name,
    `${DISTRESS_DEVICE_WORDS[distress.device]}, distress beacon`,
    distress.mode === 'test' && 'sending as a test',
    isStale(target),
  ]);
}

/** What stands beside a mark on the chart; null for nothing. */
export const aisVesselLabel = (target: AisTarget): string | null => {
  const distress = aisDistressOf(target);
  return distress ? aisBeaconTag(distress) : target.name;
};

const aisBeaconTag = ({ device, mode }: AisDistress): string =>
  `${DISTRESS_DEVICE_WORDS[device]}${mode === 'test' ? ' · test' : ''}`;

export const UNNAMED_AID = 'Unnamed AIS aid';

export const atonTag = ({ name, virtual }: Pick<AisAid, 'name' | 'virtual'>): string =>
  [virtual ? 'V-AIS' : 'AIS', name].filter(Boolean).join(' ');

export const atonAccessibleName = (aid: AisAid): string =>
  joined([aid.name ?? UNNAMED_AID, aid.virtual ? 'virtual AIS aid' : 'AIS aid', isStale(aid)]);

/* What the cards of a vessel and of an aid say. */

export const AIS_CARD_WORDS = {
  dismiss: 'Dismiss',
  mmsi: 'MMSI',
  callSign: 'Call sign',
  transponder: 'Transponder',
  transponders: { A: 'Class A', B: 'Class B' },
  status: 'Status',
  position: 'Reported position',
  noPosition: 'No position yet',
  flag: 'Position flag',
  flags: { high: '≤ 10 m — its own claim', low: '> 10 m — its own claim' },
} as const;

export const ATON_CARD_WORDS = {
  type: 'Type, as broadcast',
  virtual: 'Virtual',
  isVirtual: 'Yes — nothing is physically there',
  isPhysical: 'No — broadcast for a physical aid',
  offPosition: 'Off position',
  position: 'Broadcast position',
} as const;

export function offPositionAnswer(offPosition: boolean | null): string {
  if (offPosition === null) return 'Not stated';
  return offPosition ? 'Yes — the aid reports itself off its position' : 'No';
}

export const aisAgeLine = ({ ageMs, staleness }: Pick<AisTarget, 'ageMs' | 'staleness'>): string =>
  `${staleness === 'stale' ? 'Stale · last reported' : 'Reported'} ${aisAgeText(ageMs)} ago`;

/* What the AIS tab says. */

export const AIS_TAB_WORDS = {
  handle: 'AIS',
  heading: 'AIS targets',
  collapse: 'Close the AIS tab',
  limitsHeading: 'Alarm limits',
  limitsToggle: 'Limits',
  cpaLimit: 'CPA within',
  tcpaLimit: 'TCPA within',
  showLayer: 'Show AIS targets',
  acknowledge: 'Acknowledge',
  acknowledgeAll: 'Acknowledge all',
  silence: 'Silence 5 min',
  empty: 'No vessel is reporting.',
} as const;

export const OWN_MMSI_WORDS = {
  toggle: 'Your MMSI',
  heading: "Your boat's MMSI",
  field: 'MMSI',
  placeholder: '9 digits',
  purpose: 'Used only to hide your own boat from the AIS list. Stored on this device only.',
  warning: 'A wrong number hides another vessel instead.',
} as const;

/** The state of the watch in a word, and a sentence that explains it. */
const WATCH_WORDS: Readonly<Record<WatchState, { lead: string; body: string }>> = {
  watching: {
    lead: 'Watching',
    body: 'Alarms are armed for every current target closing within the limits:',
  },
  layerHidden: {
    lead: 'AIS layer hidden',
    body: 'AIS is on the instrument feed. With the layer hidden no vessel is listed and no close-approach alarm runs.',
  },
  feedLost: {
    lead: 'Feed lost',
    body: 'The instrument feed is not connected. No target can arrive and no alarm can run.',
  },
  aisSilent: {
    lead: 'No AIS heard',
    body: 'Either no vessel is in range or the receiver has stopped, and this tab cannot tell which. Alarms cannot be relied on until AIS is heard again.',
  },
  ownPositionLost: {
    lead: 'Own position lost',
    body: 'There is no current position for this boat. No range, CPA or alarm can be worked out.',
  },
  ownPositionStale: {
    lead: 'Own position stale',
    body: "This boat's position has stopped updating. No range, CPA or alarm is worked out from an old one.",
  },
  ownMotionUnknown: {
    lead: 'Own course or speed unknown',
    body: 'The position is current, but its course or speed over ground is not. CPA, TCPA and alarms need both.',
  },
};

const DISTRESS_WATCH_WORDS = {
  watching: 'Distress beacons are still watched.',
  feedLost: 'Distress beacons are not watched: the instrument feed is not connected.',
} as const;

export const aisSourceLine = (label: string | null): string =>
  `From ${label ?? 'the instrument feed'}`;

/** One sentence or more for each thing that is amiss, or one for a watch that does its work. */
export function watchLines(
  { state, problems, distressWatch }: AisWatch,
  { silentMs, limits, units }: { silentMs: number; limits: AlarmLimits; units: DistanceUnits },
): { lead: string; body: string }[] {
  return (problems.length > 0 ? problems : [state]).map((told) => {
    const { lead, body } = WATCH_WORDS[told];
    if (told === 'watching') return { lead, body: `${body} ${alarmLimitsLine(limits, units)}` };
    if (told === 'layerHidden' && distressWatch)
      return { lead, body: `${body} ${DISTRESS_WATCH_WORDS[distressWatch]}` };
    return { lead: told === 'aisSilent' ? `No AIS for ${aisAgeText(silentMs)}` : lead, body };
  });
}

const alarmLimitsLine = ({ cpaMetres, tcpaSeconds }: AlarmLimits, units: DistanceUnits): string =>
  `CPA ${formatDistanceNm(cpaMetres, units)} · TCPA ${minutesText(tcpaSeconds)}`;

export function aisHandleLabel(
  state: WatchState,
  { vessels, beacons, alarms }: { vessels: number; beacons: number; alarms: number },
): string {
  const { lead } = WATCH_WORDS[state];
  const told = joined([
    state !== 'layerHidden' && counted(vessels, 'vessel'),
    beacons > 0 && counted(beacons, 'distress beacon'),
    alarms > 0 && counted(alarms, 'alarm'),
  ]);
  return told ? `AIS: ${told}. ${lead}.` : `${lead}.`;
}

const counted = (count: number, what: string): string =>
  `${count} ${what}${count === 1 ? '' : 's'}`;

export const AIS_ALERT_WORDS: Readonly<Record<AisAlert['kind'], string>> = {
  distress: 'Distress beacon',
  approach: 'Close approach',
  contactLost: 'Contact lost',
  watchLost: 'Watch lost',
};

/** `row` is the vessel's, while it is in the list. */
export function alertText(
  alert: AisAlert,
  row: AisRow | undefined,
  { state, lost }: Pick<AisWatch, 'state' | 'lost'>,
  units: DistanceUnits,
): string {
  if (alert.kind === 'watchLost')
    return `Alarms stopped: ${lowerFirst(WATCH_WORDS[lost ?? state].lead)}.`;
  const name = aisTargetTitle(row?.target ?? { mmsi: alert.mmsi, name: null });
  if (alert.kind === 'contactLost')
    return `${name} stopped reporting while it was on alarm. Its approach can no longer be worked out.`;
  const encounter = row?.encounter ?? null;
  if (alert.kind === 'approach')
    return encounter?.motion === 'closing' && row?.target.staleness === 'current'
      ? `${name} · CPA ${formatDistanceNm(encounter.cpaMetres, units)} · TCPA ${secondsClock(encounter.tcpaSeconds)}`
      : name;
  const device = DISTRESS_DEVICE_WORDS[distressDeviceOf(alert.mmsi) ?? 'sart'];
  if (!alert.heard) return `${device} ${name}: no longer heard.`;
  const place = encounter
    ? ` · RNG ${formatDistanceNm(encounter.rangeMetres, units)} · BRG ${formatBearingTrue(encounter.bearingDegreesTrue)}`
    : row && !isPlaced(row.target) && ' · no position yet';
  return `${device} ${name} is transmitting.${place || ''}`;
}

const lowerFirst = (text: string): string => text.charAt(0).toLowerCase() + text.slice(1);

export const silencedText = (leftMs: number): string => `Silenced · ${clockText(leftMs)}`;

/** How near a vessel comes, and where it is. */
export function encounterTexts(
  { encounter, target }: Pick<AisRow, 'encounter' | 'target'>,
  units: DistanceUnits,
): { cpa: string; tcpa: string; range: string; bearing: string } {
  return {
    ...approachTexts(target.staleness === 'stale' ? null : encounter, units),
    range: formatRange(encounter?.rangeMetres ?? null, units),
    bearing: formatBearingTrue(encounter?.bearingDegreesTrue ?? null),
  };
}

function approachTexts(encounter: AisEncounter | null, units: DistanceUnits) {
  if (!encounter) return { cpa: NO_VALUE, tcpa: NO_VALUE };
  if (encounter.motion === 'unknown')
    return { cpa: NO_VALUE, tcpa: encounter.unknown === 'own' ? NO_VALUE : 'No course or speed' };
  const cpa = formatDistanceNm(encounter.cpaMetres, units);
  if (encounter.motion === 'closing') return { cpa, tcpa: secondsClock(encounter.tcpaSeconds) };
  return { cpa, tcpa: encounter.motion === 'opening' ? 'Opening' : 'Holding range' };
}

export function hiddenOwnLine(mmsi: number, choice: OwnMmsiChoice): string {
  const isTyped = choice.source === 'field' && choice.mmsi === mmsi;
  const which = isTyped ? 'the MMSI set in this tab' : 'the MMSI in your profile';
  return `Hidden: your boat (MMSI ${mmsi}) — reports carrying ${which} are not shown. If that is not your boat's MMSI, another vessel is being hidden.`;
}

export function ownMmsiStatusLine({ typed, typedDevice, mmsi, source }: OwnMmsiChoice): string {
  if (typed === 'empty' && mmsi === null)
    return 'Empty, and your profile has no MMSI. No vessel is hidden.';
  const inUse =
    mmsi === null
      ? 'No vessel is hidden.'
      : source === 'field'
        ? `In use: ${mmsi}, from this field.`
        : `Your profile's MMSI, ${mmsi}, is in use.`;
  const why = {
    mmsi: '',
    empty: 'Empty. ',
    notMmsi: 'Not an MMSI — an MMSI is nine digits. ',
    distress: `That is a ${DISTRESS_DEVICE_WORDS[typedDevice ?? 'sart']}'s number, and a distress beacon is never hidden. `,
  };
  return why[typed] + inUse;
}
