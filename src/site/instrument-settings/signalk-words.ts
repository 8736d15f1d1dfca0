/*
 * Holds the text shown around setting up a Signal K server, from the introduction to the outcome
 * of a check. A typed address first meets the refusal texts; one that passes can be tried, and the
 * verdict of that try picks a text from the check table. Other groups tell when a new server comes
 * into use and what the browser itself may block or ask. The tables typed by a union have to stay
 * complete for the code to compile; the groups marked as const are checked through the keys their
 * readers use. There is no logic or state here.
 */
import type { SignalKAddressRefusal } from '../../instruments/signalk/address.ts';
import type { SignalKVerdict } from './check-signalk-server.ts';

/** What is said of a Signal K server as the source of the boat's position. */
export const SIGNALK_WORDS = {
  heading: 'SIGNAL K SERVER',
  intro:
    "ZAVO can read the boat's position from a Signal K server on the boat's own network, instead of from this device. A Signal K server gathers the boat's instruments in one place — OpenPlotter, for one, includes one. ZAVO reads from a server you already have. It does not install or run one.",
  unauthenticated:
    "This connection has no encryption and nothing that proves the far end is your server. A server with no sign-in accepts positions from anything else on the boat's network and passes them on as if they were your instrument's; a sign-in on the server stops that, and still does nothing for the connection to ZAVO. ZAVO reads positions only from the one address you set here.",
  notEcdis:
    'A position from your own instruments does not make this a bridge system. ZAVO is for situational awareness: it is not an ECDIS and it is not SOLAS-compliant, and that is as true with a Signal K server as without one.',
  noRadius:
    'A Signal K server does not say how far out a position could be, so the chart draws no circle around the boat and shows no distance for it.',
  hostLabel: 'ADDRESS',
  hostHint: 'e.g. 192.168.1.10 or boat.local',
  portLabel: 'PORT',
  portHint: '3000',
  save: 'USE THIS SERVER',
  clear: 'STOP USING A SERVER',
  cleared: 'No Signal K server is set. The position comes from this device.',
  checking: 'Checking the server…',
  notKept:
    'This browser did not keep the address. Storage for this site may be blocked or full, or this may be a private window.',
  checkHeading: 'CHECK',
  kindSignalK: 'A SIGNAL K SERVER',
  desktopChoice:
    'A Signal K server and a network or USB feed are two routes to the same instruments; use one. If your receiver states how far out its position could be, the feed carries that figure and the Signal K server does not.',
} as const;

/** When a server that is set now is used, by what the open chart takes its position from. */
export const SIGNALK_TAKES_EFFECT = {
  browser:
    'The chart open now takes its position from this machine, which it chose when it was opened. A server set here is used from the next time the chart is opened; quitting and reopening DUDAriva is the surest way.',
  instrument:
    "The chart open now takes its position from the feed. Setting a server here stops the feed, and the chart has no position until it is opened again; then it reads the server, or this machine's own position if none is set.",
  signalk:
    'The chart open now reads the Signal K server it was opened with, and DUDAriva lets it reach only the server set here. Change or clear the server and the chart keeps its current connection, but once that closes it cannot reconnect, and it has no position until it is opened again.',
  unknown:
    "Which source the chart reads is settled when it is opened, and a server set here is used from the next time it is. Until then, a chart on this machine's own position keeps it; one reading a feed has no position from the moment a server is set; and one reading another server keeps its current connection, but cannot reconnect once that closes.",
} as const;

/**
 * One sentence is enough here, where the table above has one for each source: it promises no more
 * than that a change waits for the next opening, which reads the same whatever the open chart is
 * using. It also says that the position on screen goes on, so that a user who sees no change does
 * not take the setting for a failed one.
 */
export const SIGNALK_TAKES_EFFECT_IN_BROWSER =
  'A change here is used the next time the chart is opened. The position already on screen keeps coming from wherever it is coming from now.';

/**
 * These speak of the text as typed, before a server has had any say, so each tells the user what
 * to enter instead. Reasons that look alike are kept apart because the remedy differs: a secure
 * address may have a plain twin, while one with a user name has to lose it. Port 0 or 65536 falls
 * under portOutOfRange, and 30.5 under portNotAnInteger. IPv6 needs its brackets because its
 * colons could otherwise be read as the start of a port. A new refusal in the union does not
 * compile until it has a sentence here.
 */
export const SIGNALK_ADDRESS_WORDS: Readonly<Record<SignalKAddressRefusal, string>> = {
  emptyHost: 'Enter the address of the Signal K server.',
  hostTooLong: 'That address is too long to be one.',
  hostHasCredentials:
    'Enter the address without a user name or password. ZAVO does not sign in to a Signal K server.',
  hostHasIllegalCharacters:
    'That address contains characters an address cannot have. An IPv6 address goes in square brackets, like [fd00::1].',
  secureAddress:
    'A secure (https or wss) Signal K address is not something ZAVO can read yet. If the server also answers on a plain address, enter that one.',
  notAWebAddress: 'Enter the address of the Signal K server, or the http address you open it at.',
  portNotAnInteger: 'Enter the port as a whole number.',
  portOutOfRange: 'Enter a port between 1 and 65535.',
};

/**
 * The verdicts run from success to not being able to try. The first two both mean that a Signal K
 * server answered; noPosition says just that none came while the check ran, not that none ever
 * will. With notSignalK something replied, so the port is the likely mistake, while noAnswer
 * leaves it open whether the machine, the port or the network is at fault. The last three lie with
 * the browser and must not be worded as faults of the server: for insecure, nothing was sent at
 * all.
 */
export const SIGNALK_CHECK_WORDS: Readonly<Record<SignalKVerdict, string>> = {
  position:
    'The server answered and a position came through. The chart will read it from here the next time it is opened.',
  noPosition:
    'The server answered, and no position came through while this was checking. It may have no position to pass on, or it may only send its data to readers who sign in — ZAVO does not sign in to a server.',
  notSignalK:
    'Something answered at that address, and it did not introduce itself as a Signal K server. Check the port: Signal K is usually on 3000.',
  noAnswer:
    'Nothing answered at that address. The server may be off, on another port, or not reachable from this network — or, if the browser asked whether this page may reach devices on your network, that question was closed without an answer.',
  insecure:
    'This browser will not open an unencrypted connection from this page to that address, so nothing was tried.',
  denied:
    "This browser has been told this page may not reach devices on your network. That setting lives in the browser's own site controls for this site.",
  unsupported: 'This browser cannot open the kind of connection a Signal K server uses.',
};

/** What a browser does with the address that is typed. */
export const SIGNALK_REACH_WORDS = {
  permission:
    "When the chart first connects, the browser will ask whether this page may reach devices on your own network. That is this connection it is asking about. Saying no is remembered, and the setting then lives in the browser's own site controls for this site.",
  refusedAddress:
    'From a secure page, this browser only connects to an address it can tell is on your own network from how it is written: numbers, like 192.168.1.10, or a name ending .local, like boat.local. A bare name like boat, or one ending .lan, is refused before the connection is tried.',
  refusedBrowser:
    'This browser does not connect from a secure page to an unencrypted address on your network, whatever the address, and has no setting that changes it. Safari, and every browser on an iPad, is like this. Chrome on a computer aboard can, after asking you; so can the DUDAriva desktop app.',
} as const;
