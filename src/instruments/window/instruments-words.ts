import type { SentenceRefusal } from '../nmea/sentences.ts';
import type { NotMeasured } from '../position-fix/fix-sample.ts';
import type { AisLineOutcome, ReadingVerdict } from './sentence-reading.ts';
import type { ChartUseState, ViewTone } from './view-records.ts';

/** Every word of the Instruments window; the NMEA 2000 view has its own beside them. */
export const INSTRUMENTS = {
  title: 'Instruments',
  lede: 'What arrives from the position feed, the talker each sentence was sent as, and what DUDAriva read from it.',
  notEcdis:
    'DUDAriva is for situational awareness only. It is not an ECDIS and it is not SOLAS-compliant, and reading your own instruments changes neither.',
  unauthenticated:
    "This connection has no sign-in and no encryption; the format has none. Anything on the boat's network can send sentences to this app, under any talker it likes, and DUDAriva cannot tell them from your instrument's. The talker, the fix-quality code and everything else a sentence says about itself are shown here as the device's own claim. None of it has been checked.",
  unauthenticatedDevice:
    "This connection has no sign-in and no encryption; the format has none. Anything that sends through the device you chose is read in place of your instrument, under any talker it likes, and DUDAriva cannot tell the two apart. DUDAriva reads only that device, and never waits to be contacted. The talker, the fix-quality code and everything else a sentence says about itself are shown here as the device's own claim. None of it has been checked.",
  foundNote:
    'DUDAriva found these by itself and reads every one; the position comes from the one marked, and an instrument plugged into this computer always comes before one on the network. Settings › Position feed, in the chart, lets you choose one yourself.',
  foundPosition: 'POSITION IN USE',
  foundAis: 'AIS IN USE',
  foundLastHeard: 'LAST HEARD',
  connectionHeading: 'CONNECTION',
  usingHeading: 'WHAT DUDARIVA IS USING',
  talkersHeading: 'TALKERS',
  logHeading: 'SENTENCES',
  addressLabel: 'ADDRESS',
  deviceLabel: 'DEVICE',
  statusLabel: 'CONNECTION',
  lastSentenceLabel: 'LAST SENTENCE',
  otherLabel: 'OTHER SENTENCE TYPES',
  refusedLabel: 'REFUSED BEFORE REACHING DUDARIVA',
  chartLabel: 'THE CHART',
  noAddress: 'NONE SET',
  never: 'NONE SINCE THIS WINDOW OPENED',
  noBridgeHeadline: 'THE FEED CANNOT BE READ HERE',
  noBridgeBody:
    'This window could not reach the part of DUDAriva that reads the feed. That is a fault in this copy of the app, not in your instruments.',
  signalKHeadline: 'A SIGNAL K SERVER IS SET',
  signalKBody:
    'The chart reads the position from a Signal K server directly, not as NMEA sentences, so nothing about it arrives in this window. What the chart is doing with it is under THE CHART.',
  signalKLabel: 'SIGNAL K SERVER',
  signalKUsingNote:
    'The chart reads a Signal K server, not sentences from this window, so nothing is shown here. What the chart is doing with it is under THE CHART.',
  noFeedHeadline: 'NO FEED IS SET',
  noFeedBody:
    "DUDAriva has no instrument feed to read — an address on the boat's network, or a device plugged into this machine. Set one in the chart's settings, under POSITION FEED; every sentence it sends will be listed here.",
  noPositionHeadline: 'NO INSTRUMENT IS SENDING A POSITION',
  connectingHeadline: 'CONNECTING',
  offHeadline: 'NOT CONNECTED',
  offBody: 'A feed is set and its connection is not open.',
  closedHeadline: 'NOT CONNECTED',
  waitingHeadline: 'CONNECTED · WAITING FOR A SENTENCE',
  waitingBody: 'The connection is open. No sentence has come through it yet.',
  silentHeadline: 'CONNECTED · NOTHING ARRIVING',
  silentTail:
    'The device may be sending nothing on this port, or sending something that is not an NMEA 0183 sentence.',
  stoppedHeadline: 'FEED STOPPED',
  stoppedTail:
    'Nothing under WHAT DUDARIVA IS USING is current, and the sentences listed below are history.',
  arrivingHeadline: 'SENTENCES ARRIVING',
  mostRefused: 'More lines are refused than read: the reasons are under CONNECTION.',
  positionLabel: 'POSITION',
  speedLabel: 'SPEED OVER GROUND',
  courseLabel: 'COURSE OVER GROUND',
  accuracyLabel: 'ACCURACY',
  headingLabel: 'HEADING',
  unknown: 'UNKNOWN',
  notSent: 'NOT SENT',
  noStatedAccuracy: 'NO STATED ACCURACY',
  headingNotUsed: 'NOT USED',
  noCycleYet: 'No fix has come from the feed since this window opened.',
  notConnectedNoFix: 'Not connected, so there is no current fix.',
  motionIsRead:
    "The device's own figure, read from the sentence. DUDAriva does not work speed or course out from successive positions.",
  courseIsNotHeading:
    'Course is the direction of travel over the ground, not the way the bow points.',
  motionAbsent: 'No sentence in the last cycle carried it.',
  accuracyDerived:
    "DUDAriva's figure, not the device's: the device sent two error figures and DUDAriva combined them into a circle meant to hold the position 95% of the time. Shown in metres, the unit GST states its figures in, so it can be checked against the sentence.",
  accuracyUnstated:
    'No GST sentence in the last cycle, so there is no radius, and DUDAriva does not work one out from anything else.',
  accuracyNoGeometry:
    'No GGA sentence arrived either, so there is nothing to grade the position by.',
  gradeDegraded: 'The chart shows a position graded like this as uncertain.',
  gradeUnusable: 'The chart does not show a position graded like this.',
  headingBody:
    'DUDAriva does not read heading from the feed in this version, and the chart draws no heading from it.',
  multiplePositionsTail:
    'DUDAriva takes the position from one receiver at a time: another takes its place when the one in use goes quiet or has no good fix. GP, GN and the talkers of the other satellite systems count as one receiver, since one device may send under several of them; where they are two devices, the position can move from one to the other.',
  talkersEmpty: 'No talker has been heard since this window opened.',
  talkersNote:
    'Each sentence names the kind of device that sent it in the first two letters of its address. They are listed as sent. Sentence types DUDAriva does not read or name are counted together, not listed one by one.',
  proprietaryNote: "a maker's own sentences",
  sendsPositions: 'sends positions',
  silentPrefix: 'SILENT',
  otherChip: 'Other types',
  moreTalkers: 'MORE',
  notListedNote:
    'talkers heard since this window opened and not listed now. A talker quiet for 5 minutes is taken off, and at most 64 are listed: the ones heard most recently.',
  notAFixNotUsed: 'DUDAriva does not use a position the receiver says is not a fix.',
  noPosition: 'no position',
  noSpeed: 'no speed',
  noCourse: 'no course',
  noQuality: 'no fix-quality code',
  noErrorFigures: 'no error figures',
  headingRow: 'a heading; not read in this version',
  pause: 'PAUSE',
  resume: 'RESUME',
  clear: 'CLEAR',
  pausedNote: 'Paused. Sentences are still being counted; the list is not moving.',
  historyNote: 'The feed has stopped. Every row below is history.',
  brokenBuild:
    'This window has no connection to DUDAriva. That is a fault in this copy of the app. Please report it.',
  noFix: 'the receiver says it has no fix',
} as const;

/** What the chart does with its position. */
export const CHART_USE_WORDS: Readonly<
  Record<ChartUseState, { state: string; body: string; tone: ViewTone }>
> = {
  unknown: {
    state: 'NOT KNOWN',
    body: 'What the chart is doing with its position could not be read from this window.',
    tone: 'quiet',
  },
  none: {
    state: 'NO CHART OPEN',
    body: 'Nothing is taking a position from the feed. The chart does, when it is open and its position is turned on.',
    tone: 'quiet',
  },
  deviceNoFeed: {
    state: "USING THIS COMPUTER'S POSITION",
    body: "No feed is set, so the chart's position comes from this computer.",
    tone: 'quiet',
  },
  notUsingFeed: {
    state: 'NOT USING THIS FEED',
    body: 'The chart open now takes its position from this computer. It chose when it was opened, before this feed was set, and it uses the feed from the next time the chart is opened. Quitting and reopening DUDAriva is the surest way.',
    tone: 'alarm',
  },
  off: {
    state: 'POSITION OFF',
    body: 'The chart takes its position from this feed, and its position is turned off. Nothing from the feed is drawn until it is turned on.',
    tone: 'quiet',
  },
  acquiring: {
    state: 'WAITING',
    body: 'The chart is waiting for its first position from this feed.',
    tone: 'caution',
  },
  waiting: {
    state: 'WAITING FOR THE FEED',
    body: 'The chart takes its position from this feed, which is not answering yet. DUDAriva keeps trying it, and uses nothing else in its place.',
    tone: 'caution',
  },
  stale: {
    state: 'NOT UPDATING',
    body: 'The chart has stopped receiving positions from this feed, and says so on the chart.',
    tone: 'alarm',
  },
  held: {
    state: 'HOLDING',
    body: 'The chart is holding its last position: the newest fix moved further than a boat can in the time between them, so it is not drawn until the feed confirms it.',
    tone: 'caution',
  },
  degraded: {
    state: 'DRAWING FROM THIS FEED · UNCERTAIN',
    body: "The chart's position comes from this feed, and the chart shows it as uncertain.",
    tone: 'caution',
  },
  unusable: {
    state: 'POSITION NOT SHOWN',
    body: "The chart's position comes from this feed, and the chart is not showing it: what the feed reports about its own quality is too poor.",
    tone: 'caution',
  },
  ordinary: {
    state: 'DRAWING FROM THIS FEED',
    body: "The chart's position comes from this feed.",
    tone: 'live',
  },
  noPosition: {
    state: 'NO POSITION FROM THIS FEED',
    body: 'The chart takes its position from this feed and has none from it right now.',
    tone: 'alarm',
  },
};

/** What becomes of a sentence. */
export const VERDICT_WORDS: Readonly<Record<ReadingVerdict, string>> = {
  read: 'READ',
  ais: 'READ · AIS TARGETS',
  heading: 'HEADING · NOT READ',
  notRead: 'NOT READ',
  refused: 'REFUSED',
};

/** What the receiver itself says of a position that is not measured. */
export const SAID_WORDS: Readonly<Record<NotMeasured, string>> = {
  estimated: 'the receiver says this position is dead reckoning, not a fix',
  manual: 'the receiver says this position was entered by hand, not a fix',
  simulated: 'the receiver says this position is simulated, not a fix',
  bare: 'the receiver sends neither RMC nor GGA, which tell of the fix',
};

/** What is made of an AIS sentence that is read. */
export const AIS_WORDS: Readonly<Record<Exclude<AisLineOutcome['kind'], 'unread'>, string>> = {
  position:
    "AIS: a vessel's own position report; drawn by the chart's AIS targets layer when that layer is shown",
  static:
    "AIS: a vessel's own name or call sign; used by the chart's AIS targets layer when that layer is shown",
  aton: "AIS: an aid-to-navigation broadcast; drawn by the chart's AIS targets layer as a broadcast, not a charted aid, when that layer is shown",
  fragment: 'AIS: part of a longer message; joined with the parts that follow',
  ownShip: "AIS from this boat's own transponder; not drawn as a target",
  unusable: 'AIS; could not be used as sent',
};

/** What is said of a sentence that is not read. */
export const NOT_READ_WORDS = {
  ais: 'AIS; not read by DUDAriva',
  proprietary: "a maker's own sentence; not read by DUDAriva",
  other: 'not read by DUDAriva',
} as const;

export const REFUSED_REASONS: Readonly<Record<SentenceRefusal, string>> = {
  badChecksum: 'its checksum does not match its contents',
  tooLong: 'longer than any sentence',
  notASentence: 'not an NMEA 0183 sentence',
  badAddress: 'its address is not a talker and a sentence type',
};

/** After a count: what the feed refuses before anything reads it. */
export const TRANSPORT_REFUSALS = {
  badChecksum:
    'with a checksum that did not match (damage on the cable or the bridge is the usual cause)',
  notSentences: 'that were not NMEA 0183 sentences',
  overlong: 'too long to be a sentence',
  rateDropped: 'over the rate this app accepts',
  bufferDropped: 'stretches of input with no line ending',
} as const;
