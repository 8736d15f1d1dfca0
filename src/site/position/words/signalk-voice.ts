/*
 * Puts into words a position that comes through a Signal K server, as one SourceVoice object.
 * noPositionWords picks the row, source line and body from it by the kind of state, once the
 * instrument's own reason and the firewall have been ruled out. The texts are put together when
 * the module loads, so hostWords, networkFeedVoice and NOT_A_FIX_WORDS must be ready by then; an
 * import cycle back to this module could break that.
 */
import { hostWords } from '../../device/host-words.ts';
import { networkFeedVoice } from './feed-voices.ts';
import { NOT_A_FIX_WORDS } from './not-a-fix-words.ts';
import { type SourceVoice, unchanged } from './source-voice.ts';

/**
 * Held apart because it is used twice, as the voice's cause and as the second part of its
 * 'unavailable' body, and an object literal cannot read its own fields while it is being built. In
 * the accuracy texts it is set between other sentences, just before the closing one about the
 * chart, so it has to stay made of whole sentences that make sense there.
 */
const CAUSE = `A position widens when the aerial's view of the sky is blocked, and the server can only pass on what the instrument feeding it reports. ${hostWords.ThisHost} cannot tell which of those it is, or whether it is any of them.`;

/**
 * Kinds left out here fall back to NO_POSITION_WORDS one text at a time. A timeout, for example,
 * takes its source line and body from here but the shared row 'NO POSITION YET'; idle has a source
 * line here and the shared body; idle and acquiring have no row in either place, so no notice
 * appears. When an unavailable state says 'estimated', notAFix replaces all three texts. When it
 * says 'none', the row and body below stay and only the source line gives way to 'POSITION ·
 * INSTRUMENT REPORTED NONE'.
 */
export const signalKVoice: SourceVoice = {
  stater: 'The server',
  statesItself: "the instrument's own figure for itself, passed on by the server unchanged",
  cause: CAUSE,
  bodies: {
    acquiring: unchanged(
      'Connecting to the Signal K server, or connected and waiting for a position. The first position a server sends may be one it remembered from earlier, so the boat is drawn from the second one, a moment later.',
    ),
    denied: unchanged(
      `${hostWords.ThisHost} asked whether ${hostWords.thisPage} may reach devices on your own network, and the answer was no. Nothing is broken. That answer is kept in the browser's own site controls for this site, which ${hostWords.thisPage} cannot open for you.`,
    ),
    unavailable: unchanged(
      'No position is coming from the Signal K server. The connection to it is open and the instrument feeding it says it has no position of its own, or the browser was asked for access to your network and the question was set aside. Neither is something the chart can work around.',
      CAUSE,
    ),
    timeout: unchanged(
      'Connected to the Signal K server, and no position has come through. The server may have no position to pass on, or it may only send its data to readers who sign in — ZAVO does not sign in to a server. The connection is still being read.',
    ),
    waiting: unchanged(
      'The Signal K server at the configured address is not answering yet, and DUDAriva keeps trying it — a server that has not finished starting, or a network this machine has not joined, reads like this. It is the only source DUDAriva will use: nothing else is tried in its place. No position is shown until it answers.',
    ),
    unsupported: unchanged(
      `${hostWords.ThisHost} cannot open the kind of connection a Signal K server uses.`,
    ),
    insecure: unchanged(
      `${hostWords.ThisHost} will not open an unencrypted connection from ${hostWords.thisPage} to that address. Safari refuses every such connection from a secure page, whatever the address. Chrome allows one only to an address it can tell is on your own network — written as numbers, like 192.168.1.10, or as a name ending .local — and asks you first.`,
    ),
  },
  rows: {
    denied: 'NO POSITION · NETWORK ACCESS DECLINED',
    unavailable: 'NO POSITION FROM THE SERVER',
    waiting: 'NO POSITION · WAITING FOR THE SERVER',
    unsupported: `NO POSITION · ${hostWords.THIS_HOST} CANNOT CONNECT`,
    insecure: 'NO POSITION · ADDRESS REFUSED BY THE BROWSER',
  },
  sourceLines: {
    idle: 'POSITION · SIGNAL K SERVER NOT STARTED',
    acquiring: 'POSITION · ASKING THE SERVER',
    denied: 'POSITION · NETWORK ACCESS DECLINED',
    unavailable: 'POSITION · NOTHING FROM THE SERVER',
    timeout: 'POSITION · NOTHING FROM THE SERVER YET',
    waiting: 'POSITION · WAITING FOR THE SERVER',
    unsupported: 'POSITION · CANNOT CONNECT FROM HERE',
    insecure: 'POSITION · ADDRESS REFUSED BY THE BROWSER',
  },
  sourceBody: [
    'This position comes from a Signal K server on the boat, at an address you entered, which passes on what an instrument connected to it reports. ZAVO does not know which instrument that is, how it is set up, which datum it is working in, or whether the server is passing on a recording or a simulator. What arrives is shown; none of it is checked against anything.',
    'A Signal K server does not state how far out a position could be, so no distance is shown for it and no circle is drawn. What is shown instead is what the instrument said about its own fix, and it is not a distance.',
    "The connection to the server carries no encryption and nothing that proves the far end is your server. A server with no sign-in accepts positions from anything else on the same network and passes them on as if they were your instrument's; a sign-in on the server stops that, and still does nothing for the connection to this app. ZAVO cannot tell a real position from a false one.",
    'A live position on a large screen is not a bridge system. This is a situational-awareness display: it is not an ECDIS, it is not SOLAS-compliant, and nothing about reading your own instruments changes either of those.',
  ],
  panel: {
    motionSource:
      "SPEED and COURSE are shown exactly as the server passes them on from the instrument. Neither is worked out from one position to the next: that arithmetic is dominated by the receiver's own scatter rather than by the boat, and it would put a figure on the screen for movement that never happened. A dash means the server did not pass one on.",
    noHeadingBody:
      'No heading is drawn. A Signal K server may well carry one from a compass on the boat, and it is not read here: where the bow points is its own question, not something that comes along with a position. None is worked out from something else.',
    courseIsNotHeading: networkFeedVoice.panel.courseIsNotHeading,
  },
  notAFix: NOT_A_FIX_WORDS,
};
