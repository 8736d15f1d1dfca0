import type { GatewayFormat } from './feed-records.ts';
import { NOT_SAVED } from './found-words.ts';
import { LOCAL_NETWORK_PERMISSION_HOME } from './network-permission.ts';

/** What is said of the feed that gives the position, in the settings and wherever its state is told. */

export const NMEA_SETTINGS = {
  heading: 'POSITION FEED',
  intro:
    "DUDAriva can read a position from an instrument on the boat instead of working one out from the networks around this machine. Most chart-plotter gateways and multiplexers put one on the boat's network at an address and a port; so does a Signal K server.",
  unauthenticated:
    "This kind of connection has no sign-in and no encryption, and there is no way to add either — the format has none. Anything else on the boat's network can send positions to this app in place of your instrument, and ZAVO cannot tell them apart. Except during a search you start, DUDAriva only dials the address you set here, and it never waits to be contacted.",
  unauthenticatedDevice:
    'This kind of connection has no sign-in and no encryption, and there is no way to add either — the format has none. Anything that sends through the device you choose here is read in place of your instrument, and ZAVO cannot tell them apart. DUDAriva reads only that device for its position, and never waits to be contacted.',
  notEcdis:
    'A live position from your own instruments does not make this a bridge system. DUDAriva is for situational awareness: it is not an ECDIS and it is not SOLAS-compliant, and that is as true with a feed as without one.',
  takesEffectMachine:
    'The chart open now takes its position from this machine, which it chose when it was opened. A feed set here is used from the next time the chart is opened; quitting and reopening DUDAriva is the surest way.',
  takesEffectFeed:
    "The chart open now reads the boat's feeds, so a new address or device is used straight away. While no feed is set, it shows this machine's own position.",
  takesEffectSignalK:
    'The chart open now takes its position from a Signal K server, which it chose when it was opened. A feed set here is used from the next time the chart is opened. Until then the chart keeps its current connection to the server, but once that closes it cannot reconnect, and it has no position.',
  takesEffect:
    "Whether the chart takes its position from this machine or from a feed is settled when it is opened. A chart already reading a feed uses a new address or device straight away; one using this machine's own position uses the feed from the next time it is opened.",
  hostLabel: 'ADDRESS',
  hostHint: 'e.g. 192.168.1.50',
  portLabel: 'PORT',
  portHint: 'e.g. 2000',
  kindLabel: 'WHERE THE FEED COMES FROM',
  kindNetwork: "THE BOAT'S NETWORK",
  kindSerial: 'A DEVICE PLUGGED IN HERE',
  kindInUse: 'IN USE',
  kindNoneInUse: 'NO FEED IN USE',
  serialIntro:
    'A receiver plugged into this machine by USB appears as a serial port. DUDAriva lists the ports it can see; which of them is your instrument is something only you know.',
  deviceLabel: 'DEVICE',
  baudLabel: 'LINE SPEED',
  baudHint: '4800 is the standard for a position talker. Many devices plugged in by USB use 9600.',
  noDevices:
    'No serial ports are attached to this machine. Plug the receiver in and check again — some adapters need a driver before the port appears.',
  refresh: 'CHECK AGAIN',
  oneFeedOnly:
    'One feed at a time. Choosing a device puts aside the network address, and choosing an address puts aside the device.',
  kindN2k: "THE BOAT'S NMEA 2000 NETWORK",
  oneFeedOnlyN2k:
    'Choosing the NMEA 2000 network puts aside any address or device, and choosing either puts the network aside.',
  n2kIntro:
    "A CAN adapter or board on this computer, connected to the boat's NMEA 2000 backbone, appears as a network interface. DUDAriva lists the ones this computer has; it does not set them up, and which is your boat's network is something only you know.",
  n2kListens:
    "DUDAriva only listens. It sends nothing on the boat's network, claims no address on it, and asks no device anything — so it appears in no display's device list.",
  unauthenticatedN2k:
    'NMEA 2000 has no sign-in and no encryption, and there is no way to add either — the network has none. Anything else connected to it can send a position or a vessel in place of your instruments, and ZAVO cannot tell them apart.',
  kindUdp: "A GATEWAY'S BROADCAST (UDP)",
  kindAutomatic: "AUTOMATIC — FIND THE BOAT'S INSTRUMENTS",
  automaticIntro:
    "DUDAriva finds instruments plugged into this computer by itself — on its USB ports — reads them, and uses the best position. It looks again when something is plugged in, and says in the bar when the instrument in use changes or stops. It looks on the boat's network only when you press LOOK ON THE NETWORK, and stops when that look is done; one found there is used only after you pick it, because a network can carry other boats' instruments too. Or enter an instrument's address below, and DUDAriva reads that one alone.",
  unauthenticatedAutomatic:
    "None of this has a sign-in or encryption — the formats have none. DUDAriva looks on the boat's network only when you press LOOK ON THE NETWORK — it asks the network and listens for gateways' broadcasts for a few seconds — and reads one there only when you pick it or enter it. Anything on a network can send positions; one is never preferred to an instrument plugged into this computer, and when two disagree the bar says so. It sends nothing to any instrument.",
  automaticUse: 'USE AUTOMATIC',
  automaticLookAgain: 'LOOK AGAIN',
  automaticLookOnNetwork: 'LOOK ON THE NETWORK',
  automaticLooking: 'Looking on this network… (up to 15 s)',
  automaticLookFailed:
    "The network could not be looked at. Try again, or enter an instrument's address below.",
  automaticPin: 'USE ONLY THIS ONE',
  automaticExclude: "NOT THIS BOAT'S",
  automaticPick: 'PICK TO USE',
  automaticUnpick: 'STOP USING',
  automaticAwaitsPick: 'On the network — not used until you pick it.',
  automaticFoundHeading: 'FOUND ON THIS BOAT',
  automaticNothingYet:
    "Nothing found yet. Plug in a receiver or an NMEA 2000 gateway and it appears here by itself. For the boat's network, join it and press LOOK ON THE NETWORK, or enter an instrument's address below.",
  automaticInUseTag: 'POSITION IN USE',
  automaticAisTag: 'AIS IN USE',
  automaticExcluded: 'Left out:',
  automaticOff:
    "DUDAriva is not looking for the boat's instruments on this computer. Choose USE AUTOMATIC to have it find them — on this computer's USB ports and on the boat's network.",
  automaticPinned:
    "You chose the feed yourself, so DUDAriva reads only that one. Choose USE AUTOMATIC to let it find and choose the boat's instruments again.",
  formatLabel: 'WHAT IT SENDS',
  formatNmea0183: 'NMEA 0183 — most instruments, multiplexers and gateways',
  formatHint:
    "Your gateway's manual or settings page says which it sends. If in doubt, NMEA 0183: a wrong choice reads as a feed that is open and sending nothing DUDAriva can read.",
  udpIntro:
    "Some gateways send to every computer on the boat's network instead of waiting to be asked. DUDAriva listens on the port they send to, and reads only the gateway at the address you give.",
  udpHostLabel: 'GATEWAY ADDRESS',
  udpHostHint: 'e.g. 192.168.4.1',
  udpPortHint: 'e.g. 10110',
  unauthenticatedUdp:
    "This kind of connection has no sign-in and no encryption, and there is no way to add either — the format has none. DUDAriva listens on this port for the address you set, and reads only senders on this machine's own network; anything at that address can send positions in place of your instrument, and ZAVO cannot tell them apart.",
  interfaceLabel: 'INTERFACE',
  noInterfaces:
    'This computer has no CAN interfaces. An adapter or board shows up here once the operating system has it set up and brought up.',
  interfaceVirtual: 'virtual — not a wire',
  interfaceUp: 'up',
  interfaceDown: 'down',
  modeWordListenOnly: 'listen-only',
  modeWordNormal: 'normal',
  modeWordUnreadable: 'mode not readable',
  bitsPerSecond: 'bit/s',
  modeListenOnly:
    "This interface only listens. Nothing on this computer can send on the boat's network through it.",
  modeNormal:
    "DUDAriva never sends on the boat's network. This interface's chip still acknowledges what it hears, as every device on the network does; set it to listen-only if another device on the network already does that.",
  modeUnreadable:
    "Whether this interface only listens could not be read. DUDAriva never sends on the boat's network either way.",
  bitrateNote: 'NMEA 2000 runs at 250 000 bits a second.',
  n2kElsewhere:
    "An NMEA 2000 network is read directly only where this computer has a CAN interface. A gateway on the boat's network or plugged in here works too: choose under WHAT IT SENDS how it passes the network on.",
  n2kNotice:
    "How NMEA 2000 messages are laid out comes from canboat's PGN database, © 2009–2026 Kees Verruijt, used under the Apache License 2.0. The notice and the licence are in the Instruments window.",
  save: 'USE THIS FEED',
  clear: 'STOP USING A FEED',
  cleared: 'No feed is set. The position comes from this machine.',
  connectingBody: 'Opening the connection to that address.',
  setNotStartedBody:
    'A feed is set and nothing is connected to it right now. DUDAriva connects to it whenever the chart is open, and keeps trying until it answers. It never uses a different feed in its place; STOP USING A FEED is how it stops.',
  statusHeading: 'CONNECTION',
  statusOff: 'NOT CONNECTED',
  statusConnecting: 'CONNECTING',
  statusOpen: 'CONNECTED',
  statusOpenQuiet: 'CONNECTED · NO TRAFFIC',
  statusClosed: 'NOT CONNECTED',
  openBody:
    'Connected. That means the connection is open, not that a position has come through it — the chart says which.',
} as const;

/** How a gateway writes the network's traffic, in the name of a source. */
export const GATEWAY_FORMAT_SHORT: Readonly<Record<GatewayFormat, string>> = {
  ydraw: 'YD RAW',
  'actisense-n2k-ascii': 'N2K ASCII',
  'actisense-bst': 'Actisense binary',
  ikonvert: 'iKonvert',
};

/** How the settings name a gateway's format where the user chooses it. */
export const GATEWAY_FORMAT_NAMES: Readonly<Record<GatewayFormat, string>> = {
  ydraw: 'NMEA 2000 — Yacht Devices RAW (also Actisense RAW ASCII)',
  'actisense-n2k-ascii': 'NMEA 2000 — Actisense N2K ASCII',
  'actisense-bst': 'NMEA 2000 — Actisense NGT-1 binary (BST)',
  ikonvert: 'NMEA 2000 — Digital Yacht iKonvert',
};

/** Why a feed is closed, or why automatic mode has no source to read. */
const FEED_REASONS = {
  noSourceFound:
    "No instrument has been found yet. DUDAriva keeps looking on this computer's USB ports. For the boat's network, press LOOK ON THE NETWORK in Settings › Position feed, or enter an instrument's address there.",
  noPositionFromSources:
    'Instruments were found, and none of them is sending a position yet. Each is still being read.',
  positionsBare:
    'Instruments were found, and none of them sends RMC or GGA, the sentences that tell of a fix. Each is still being read.',
  positionLost:
    'The instrument in use stopped sending a position, and no other instrument is sending one. DUDAriva keeps reading them.',
  networkNotPicked:
    'Instruments were found on the network. DUDAriva uses one only after you pick it, in Settings › Position feed.',
  refused:
    'The device at that address refused the connection. The address may be right and the port wrong.',
  reset: 'The device closed the connection.',
  unreachable: 'Nothing at that address could be reached from this machine.',
  unreachableOrNotAllowed: `Nothing at that address could be reached from this computer. If the address is right, its privacy settings may be keeping DUDAriva off the local network — allow it when asked, or turn it on in ${LOCAL_NETWORK_PERMISSION_HOME.mac}, and the feed will try again on its own.`,
  timeout: 'The connection attempt got no answer.',
  unknownHost: 'That name could not be looked up on this network.',
  refusedByOs: 'This machine declined to open the connection.',
  idle: 'The connection stayed open and nothing arrived on it, so it was closed.',
  closed: 'The connection closed.',
  failed: 'The connection could not be opened.',
  unplugged:
    'That device is not attached to this machine. If it was unplugged, plugging it back in starts the feed again on its own.',
  busy: 'Another program on this machine has that port open. Only one thing can read it at a time.',
  noSentences:
    'That port is open and nothing arriving on it is a position sentence. A line speed that does not match the device is the usual cause; the device itself is the other.',
  willNotOpen:
    'That port would not open. Some adapters need their cable seated at both ends before they will answer.',
  notPresent:
    'That network interface is not on this computer right now. If the adapter is unplugged or the interface is not up yet, DUDAriva keeps looking for it and starts reading when it appears.',
  interfaceDown:
    'That network interface went down. DUDAriva starts reading again when it comes back up.',
  missingCommand:
    'DUDAriva needs python3 to read this network, and this computer does not have it.',
  noSocketCan: "This computer's python3 cannot read a CAN network interface.",
  captureStopped: 'Reading the network stopped. DUDAriva starts it again on its own.',
  captureFailed: 'Reading the network failed. DUDAriva tries again on its own.',
} as const;

export const feedReasonSentence = (reason: string): string =>
  wordsFor(FEED_REASONS, reason, FEED_REASONS.failed);

/** Why the application doesn't take the source that the user has set. */
const DEVICE_REFUSALS = {
  notSaved: NOT_SAVED,
  emptyPath: 'Choose a device.',
  pathTooLong: 'That device name is too long to be one.',
  pathHasIllegalCharacters: 'That device name contains characters a device name cannot have.',
  pathNotADevice: 'That is not a serial port this machine can read.',
  pathTraverses: 'That is not a serial port this machine can read.',
  baudNotOffered: 'Choose one of the offered line speeds.',
  unknownKind: 'That kind of feed is not one this version can read.',
  unknownFormat: 'That format is not one this version can read.',
};
const INTERFACE_REFUSALS = {
  notSaved: NOT_SAVED,
  emptyInterface: 'Choose an interface.',
  interfaceNameInvalid: 'That is not the name of a network interface.',
  kindNotOffered: 'This computer cannot read an NMEA 2000 network.',
  unknownKind: 'That kind of feed is not one this version can read.',
};
const ADDRESS_REFUSALS = {
  notSaved: NOT_SAVED,
  emptyHost: 'Enter the address of the device.',
  hostLooksLikeUrl: 'Enter just the address — no http:// and no path.',
  hostHasCredentials: 'Enter just the address. There is no sign-in on this kind of connection.',
  hostHasIllegalCharacters: 'That address contains characters an address cannot have.',
  hostTooLong: 'That address is too long to be one.',
  portNotAnInteger: 'Enter the port as a whole number.',
  portOutOfRange: 'Enter a port between 1 and 65535.',
  hostNotLanAddress:
    "Enter the gateway's address on the boat's network — four numbers, like 192.168.4.1.",
  unknownFormat: 'That format is not one this version can read.',
};

export const deviceRefusalSentence = (code: string): string =>
  wordsFor(DEVICE_REFUSALS, code, 'That device was not accepted.');
export const interfaceRefusalSentence = (code: string): string =>
  wordsFor(INTERFACE_REFUSALS, code, 'That interface was not accepted.');
export const addressRefusalSentence = (code: string): string =>
  wordsFor(ADDRESS_REFUSALS, code, 'That address was not accepted.');

const wordsFor = (
  table: Readonly<Record<string, string>>,
  code: string,
  otherwise: string,
): string => (Object.hasOwn(table, code) ? table[code]! : otherwise);
