import type { PgnVerdict } from '../n2k/pgn-policy.ts';
import type { BusLogKind } from './bus-log.ts';

/** The Instruments window's words for an NMEA 2000 network. */
export const INSTRUMENTS_N2K = {
  lede: "What is heard on the boat's NMEA 2000 network, the address each message came from, and what DUDAriva read from it.",
  unauthenticated:
    "NMEA 2000 has no sign-in and no encryption; the network has none. Anything connected to it can send a position or a vessel under any address it likes, and DUDAriva cannot tell it from your instruments'. The address, the fix method, a device's name and everything else a message says about itself are shown here as the device's own claim. None of it has been checked. DUDAriva only listens: it sends nothing on the network, claims no address and asks no device anything.",
  connectionHeading: 'THE NETWORK',
  sourcesHeading: 'SOURCES',
  logHeading: 'MESSAGES',
  interfaceLabel: 'INTERFACE',
  gatewayLabel: 'GATEWAY',
  linkLabel: 'SET TO',
  controllerLabel: 'CONTROLLER',
  framesLabel: 'FRAMES',
  otherLabel: 'OTHER / UNKNOWN PGNS',
  lastFrameLabel: 'LAST FRAME',
  aisLabel: 'AIS',
  virtual: 'VIRTUAL — NOT A WIRE',
  up: 'UP',
  down: 'DOWN',
  listenOnly: 'LISTEN-ONLY',
  normal: 'NORMAL',
  modeUnreadable: 'MODE NOT READABLE',
  bitrateUnreadable: 'BIT RATE NOT READABLE',
  notNmea2000Rate: "NOT NMEA 2000'S 250 000",
  interfaceUnknown: 'NOT READ',
  waitingHeadline: 'LISTENING · NOTHING HEARD YET',
  waitingBody: 'The network is being read. No frame has arrived on it yet.',
  silentHeadline: 'LISTENING · NOTHING ARRIVING',
  silentTail:
    'A working NMEA 2000 backbone is never silent. A bit rate that does not match it, a cable that is not connected, or a backbone with no power reads like this.',
  stoppedHeadline: 'NETWORK STOPPED',
  stoppedTail: 'Every row below is history until frames arrive again.',
  arrivingHeadline: 'MESSAGES ARRIVING',
  connectingBody: 'Starting to read',
  sourcesEmpty: 'No device has been heard since this window opened.',
  sourcesNote:
    "Each address a message came from, and the messages it sends. An address is the device's own choice; a maker or model beside it is what the device broadcast about itself. Messages DUDAriva does not read or name are counted together, not listed one by one.",
  asItDescribesItself: 'as it describes itself',
  otherChip: 'Other / unknown PGNs',
  moreAddresses: 'MORE',
  notListedNote:
    'addresses heard since this window opened and not listed now. An address quiet for 5 minutes is taken off, and at most 64 are listed: the ones heard most recently.',
  unnamedPgn: "not in canboat's database",
  usingAddress: 'address',
  courseMagnetic: 'NOT READ — SENT AGAINST MAGNETIC NORTH',
  courseNoReference: 'NOT READ — NO REFERENCE GIVEN',
  satellitesDisregarded:
    'The receiver sent a satellite count of 0 beside an HDOP, which cannot be computed from no satellites, so the count is not used and the grade comes from the HDOP alone.',
  noCycleYet: 'No fix has come across the network since this window opened.',
  multiplePositionsTail:
    'DUDAriva takes the position from one receiver at a time. Another takes its place when the one in use goes quiet or has no fix, and lends its speed and course when that sends none.',
  canboatIntro:
    "How NMEA 2000 messages are laid out, and the names of the messages in this window, come from canboat's PGN database, used under the Apache License 2.0. ZAVO's copy is a subset, re-shaped.",
  licenceSummary: 'The Apache License, Version 2.0',
} as const;

/** What becomes of a message. */
export const PGN_VERDICT_WORDS: Readonly<Record<PgnVerdict, string>> = {
  read: 'READ',
  heading: 'HEADING · NOT READ',
  ais: 'READ · AIS TARGETS',
  refused: 'REFUSED · AID TO NAVIGATION',
  notDrawn: 'NOT DRAWN · NOT A VESSEL',
  transport: 'TRANSPORT PROTOCOL · NOT READ',
  notRead: 'NOT READ',
};

/** What a message in the log led to. */
export const BUS_LOG_WORDS: Readonly<Record<BusLogKind, string>> = {
  fix: 'a position the chart can use',
  noFix: 'the receiver says it has no fix',
  aisTarget:
    "AIS: a vessel's own report; drawn by the chart's AIS targets layer when that layer is shown",
  aisOwnShip: "AIS from this boat's own transponder; not drawn as a target",
  aisRefused: "AIS aid-to-navigation report; not read. DUDAriva's aids come from the chart",
  aisNotVessel: 'AIS from something that is not a vessel; not drawn',
  aisUnusable: 'AIS; could not be used as sent',
};

/** After a count: what the reader of the interface refuses. */
export const CAN_REFUSALS = {
  malformed: 'that were not CAN frames',
  errorFrames: 'error frames',
  remoteFrames: 'remote requests, which NMEA 2000 does not use',
  fdFrames: 'CAN FD frames, which NMEA 2000 does not use',
  standardFrames: '11-bit frames, which are not NMEA 2000',
  overRate: 'over the rate this app accepts',
  overlong: 'lines too long to be a frame',
  bufferDropped: 'stretches of input with no line ending',
} as const;
