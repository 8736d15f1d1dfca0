/*
 * Holds the wording for positions that come from instruments, one voice for each way of reading
 * them. networkFeedVoice is the complete base, and the serial, UDP, automatic and NMEA 2000 voices
 * spread it and replace the entries that would be untrue for them. A spread copies one level only,
 * so a voice that changes one entry of bodies, rows, sourceLines or panel has to spread that inner
 * object again, before its own entries, or the rest would be lost. Wording changed in the base
 * therefore reaches every voice that does not override it. voiceFor picks among these from the
 * user's choice, with the network voice as its fallback.
 */
import { hostWords } from '../../device/host-words.ts';
import { NOT_A_FIX_WORDS } from './not-a-fix-words.ts';
import { type SourceVoice, unchanged } from './source-voice.ts';

/** How instruments speak that the application reads itself. */

const CAUSE = `A position widens when the aerial's view of the sky is blocked, and a feed degrades on a long or noisy cable run between the receiver and the bridge that puts it on the network. ${hostWords.ThisHost} cannot tell which of those it is, or whether it is any of them.`;
/**
 * Replaces the bridge and the network with a direct cable to this machine. serialFeedVoice needs
 * it in two places: as its cause, which accuracyBody appends for degraded and unusable fixes, and
 * inside its unavailable body. Overriding the cause alone would leave the inherited body still
 * talking of a bridge. Like its neighbours, the text is put together once, when the module loads,
 * so hostWords must already hold its final wording by then.
 */
const SERIAL_CAUSE = `A position widens when the aerial's view of the sky is blocked, and a feed degrades on a long or noisy cable run between the receiver and this machine. ${hostWords.ThisHost} cannot tell which of those it is, or whether it is any of them.`;
/**
 * Leaves out the cable run that the other two causes mention and points to what the receiver on
 * the boat's network reports. nmea2000Voice uses it both as its cause and in its unavailable body,
 * and the two have to change together, because the body holds its own copy of the text and does
 * not read the cause field.
 */
const BUS_CAUSE = `A position widens when the aerial's view of the sky is blocked, and the boat's network can only carry what the receiver on it reports. ${hostWords.ThisHost} cannot tell which of those it is, or whether it is any of them.`;

/**
 * Closes the sourceBody of all five voices here. A voice that overrides sourceBody replaces the
 * whole array and inherits none of its paragraphs, so a new one has to list this constant itself
 * or the disclaimer disappears for that source. Keeping it in one constant means the statement
 * reads the same whichever instrument is in use.
 */
const NOT_A_BRIDGE_SYSTEM =
  'A live position on a large screen is not a bridge system. This is a situational-awareness display: it is not an ECDIS, it is not SOLAS-compliant, and nothing about taking a feed from your own instruments changes either of those.';

/** An instrument at an address on the network. */
export const networkFeedVoice = {
  stater: 'The feed',
  statesItself: "the instrument's own figure for itself, relayed unchanged",
  cause: CAUSE,
  bodies: {
    idle: unchanged(
      "No feed is being read, so there is no position. Set one under POSITION FEED in SETTINGS, or open the chart again to use this machine's own position.",
    ),
    acquiring: unchanged(
      'The feed is connected and no position has come through yet. Nothing is wrong with the chart while this stands — the boat is simply not drawn.',
    ),
    denied: unchanged(
      'A position feed needs no permission from this machine, so there is nothing here to grant or decline.',
    ),
    unavailable: unchanged(
      'No position is coming from the feed. The connection to the configured address is open, and the instrument on the other end says it has no position of its own — which is nothing the chart can work around.',
      CAUSE,
    ),
    timeout: unchanged(
      'The feed is open and no position sentence has arrived inside the waiting window. This is not a fault — an instrument that has just been powered on can legitimately take minutes to produce its first position, and the connection is still being read.',
    ),
    waiting: unchanged(
      'The feed at the configured address is not answering yet, and DUDAriva keeps trying it — a gateway that has not finished starting, or a network this machine has not joined, reads like this. It is the only feed DUDAriva will use: nothing else is tried in its place. No position is shown until it answers.',
    ),
    unsupported: unchanged(
      `${hostWords.ThisHost} is not offering a position feed. A feed is read by the desktop app; a browser tab has no way to open one.`,
    ),
    insecure: unchanged('A position feed is not affected by how this page is served.'),
  },
  rows: {
    denied: 'NO POSITION FROM THE FEED',
    unavailable: 'NO POSITION FROM THE FEED',
    waiting: 'NO POSITION · WAITING FOR THE FEED',
    unsupported: 'NO POSITION · NO FEED ON THIS HOST',
    insecure: 'NO POSITION FROM THE FEED',
  },
  sourceLines: {
    idle: 'POSITION · FEED NOT STARTED',
    acquiring: 'POSITION · WAITING FOR A SENTENCE',
    denied: 'POSITION · NOTHING ON THE FEED',
    unavailable: 'POSITION · NOTHING ON THE FEED',
    timeout: 'POSITION · NO SENTENCE YET',
    waiting: 'POSITION · WAITING FOR THE FEED',
    unsupported: 'POSITION · NO FEED ON THIS HOST',
    insecure: 'POSITION · NOTHING ON THE FEED',
  },
  sourceBody: [
    'This position comes from an instrument on the boat, over a plain network connection to an address you entered. ZAVO does not know what that instrument is, how it is set up, which datum it is working in, or whether something upstream of it is filling in gaps. What arrives is shown; none of it is checked against anything.',
    'The connection carries no authentication and no encryption, and it is not possible to add any — the format has none. Anything else on the same network can send sentences to this app in place of your instrument, and ZAVO cannot tell them apart. This is worth knowing on a shared or open network, and it is the reason the app takes positions only from the one address you set, and never waits to be contacted.',
    NOT_A_BRIDGE_SYSTEM,
  ],
  panel: {
    motionSource:
      "SPEED and COURSE are shown exactly as the instrument sent them. Neither is worked out from one position to the next: that arithmetic is dominated by the receiver's own scatter rather than by the boat, and it would put a figure on the screen for movement that never happened. A dash means the instrument did not send one.",
    noHeadingBody:
      'No heading is drawn. A feed can carry a compass heading, and it is not read here: where the bow points is its own question, not something that comes along with a position. None is worked out from something else.',
    courseIsNotHeading:
      'COURSE is not a heading under another name. It is the direction the boat is moving over the ground, as the instrument reports it — not where the bow points — and an instrument commonly leaves it blank while the boat is stopped.',
  },
  notAFix: NOT_A_FIX_WORDS,
} satisfies SourceVoice;

/** A device plugged into this machine. */
export const serialFeedVoice: SourceVoice = {
  ...networkFeedVoice,
  cause: SERIAL_CAUSE,
  bodies: {
    ...networkFeedVoice.bodies,
    unavailable: unchanged(
      'No position is coming from the feed. The configured device, plugged into this machine, is open, and the instrument on it says it has no position of its own — which is nothing the chart can work around.',
      SERIAL_CAUSE,
    ),
    waiting: unchanged(
      'The configured device is not answering yet, and DUDAriva keeps looking for it — a receiver that is not plugged in, or was just unplugged, reads like this, and it is picked up again when it comes back. It is the only feed DUDAriva will use: nothing else is tried in its place. No position is shown until it answers.',
    ),
  },
  rows: { ...networkFeedVoice.rows, waiting: 'NO POSITION · WAITING FOR THE DEVICE' },
  sourceLines: {
    ...networkFeedVoice.sourceLines,
    waiting: 'POSITION · WAITING FOR THE DEVICE',
  },
  sourceBody: [
    'This position comes from an instrument on the boat, read from the device you chose, plugged into this machine. ZAVO does not know what that instrument is, how it is set up, which datum it is working in, or whether something upstream of it is filling in gaps. What arrives is shown; none of it is checked against anything.',
    'The connection carries no authentication and no encryption, and it is not possible to add any — the format has none. Anything that sends through that device is read in place of your instrument, and ZAVO cannot tell them apart. The app reads only the device you chose for its position, and never waits to be contacted.',
    NOT_A_BRIDGE_SYSTEM,
  ],
};

/** A gateway that broadcasts. */
export const udpFeedVoice: SourceVoice = {
  ...networkFeedVoice,
  sourceBody: [
    "This position comes from an instrument on the boat, broadcast over the boat's network by the gateway at the address you entered. ZAVO does not know what that instrument is, how it is set up, which datum it is working in, or whether something upstream of it is filling in gaps. What arrives is shown; none of it is checked against anything.",
    "The connection carries no authentication and no encryption, and it is not possible to add any — the format has none. DUDAriva listens on the port you set for that one address, and only on this machine's own network; anything that can send from that address can send sentences in place of your instrument, and ZAVO cannot tell them apart. This is worth knowing on a shared or open network.",
    NOT_A_BRIDGE_SYSTEM,
  ],
};

/** The application's own choice among the instruments that it found. */
export const automaticVoice: SourceVoice = {
  ...networkFeedVoice,
  bodies: {
    ...networkFeedVoice.bodies,
    unavailable: unchanged(
      'No position is coming from the instruments DUDAriva found. Each is still being read, and none says it has a position of its own — which is nothing the chart can work around.',
    ),
    waiting: unchanged(
      "DUDAriva is looking for the boat's instruments — on this computer's USB ports and on the boat's network — and reads every one it finds. None is sending a position yet. When one does, it is used and named in the bar, and an instrument plugged into this computer is always preferred to one on the network.",
    ),
  },
  rows: {
    ...networkFeedVoice.rows,
    unavailable: 'NO POSITION FROM THE INSTRUMENTS',
    waiting: 'NO POSITION · LOOKING FOR INSTRUMENTS',
  },
  sourceLines: {
    ...networkFeedVoice.sourceLines,
    unavailable: 'POSITION · NOTHING FROM THE INSTRUMENTS',
    waiting: 'POSITION · LOOKING FOR INSTRUMENTS',
  },
  sourceBody: [
    'This position comes from an instrument on the boat that DUDAriva found by itself and chose; the one in use is named in the bar. ZAVO does not know what that instrument is, how it is set up, which datum it is working in, or whether something upstream of it is filling in gaps. What arrives is shown; none of it is checked against anything.',
    "Choosing is a ranking, never whichever answered first: an instrument plugged into this computer is always preferred to one on the network, and a change of instrument is said in the bar. Nothing on the boat's network has a sign-in or encryption — the formats have none — so anything on it can send positions; when two instruments disagree, the bar says so. Settings › Position feed lists everything found, and lets you choose one yourself.",
    NOT_A_BRIDGE_SYSTEM,
  ],
};

/** The boat's NMEA 2000 network. */
export const nmea2000Voice: SourceVoice = {
  ...networkFeedVoice,
  cause: BUS_CAUSE,
  bodies: {
    ...networkFeedVoice.bodies,
    acquiring: unchanged(
      "DUDAriva is reading the boat's NMEA 2000 network, and no position has come across it yet. Nothing is wrong with the chart while this stands — the boat is simply not drawn.",
    ),
    unavailable: unchanged(
      "No position is coming from the feed. DUDAriva is reading the boat's NMEA 2000 network, and the receiver on it says it has no position of its own — which is nothing the chart can work around.",
      BUS_CAUSE,
    ),
    waiting: unchanged(
      "The boat's NMEA 2000 network is not being heard yet, and DUDAriva keeps listening for it — an interface that is not up yet, an adapter that is not plugged in, or a network with nothing on it reads like this. It is the only feed DUDAriva will use: nothing else is tried in its place. No position is shown until it is heard.",
    ),
    timeout: unchanged(
      'The network is being read and no position has arrived on it inside the waiting window. This is not a fault — a receiver that has just been powered on can legitimately take minutes to produce its first position.',
    ),
  },
  rows: { ...networkFeedVoice.rows, waiting: 'NO POSITION · WAITING FOR NMEA 2000' },
  sourceLines: {
    ...networkFeedVoice.sourceLines,
    acquiring: 'POSITION · WAITING FOR A MESSAGE',
    waiting: 'POSITION · WAITING FOR NMEA 2000',
    timeout: 'POSITION · NO MESSAGE YET',
  },
  sourceBody: [
    "This position comes from an instrument on the boat, read from the boat's NMEA 2000 network. ZAVO does not know what that instrument is, how it is set up, which datum it is working in, or whether something upstream of it is filling in gaps; the address it sends from is its own claim. What arrives is shown; none of it is checked against anything.",
    'NMEA 2000 carries no authentication and no encryption, and it is not possible to add any — the network has none. Anything else connected to it can send a position in place of your instrument, and ZAVO cannot tell them apart. DUDAriva only listens: it sends nothing on the network, claims no address on it, and asks no device anything.',
    NOT_A_BRIDGE_SYSTEM,
  ],
  panel: {
    ...networkFeedVoice.panel,
    motionSource:
      'SPEED and COURSE are shown exactly as the instrument sent them. Neither is worked out from one position to the next, and a course the instrument gave against magnetic north is not shown: turning it into a true course would need a variation from somewhere else, which would be working one out. A dash means the instrument did not send one.',
  },
};
