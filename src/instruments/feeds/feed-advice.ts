import type {
  NmeaFeedStatus,
  NmeaSource,
  NmeaSourceKind,
  NmeaTransportCounters,
} from './feed-records.ts';

const IN_SETTINGS = 'in Settings › Position feed.';

const ADVICE = {
  device: 'Check that the instrument is switched on, and its cable plugged in at both ends.',
  lost: `Check that the instrument is switched on, and its cable plugged in at both ends. One on the network may have another address now: press LOOK ON THE NETWORK ${IN_SETTINGS}`,
  network:
    "Check that the instrument is switched on, and that this computer is on the boat's network.",
  address: `Check that the instrument is switched on, then its address and port ${IN_SETTINGS}`,
  format: `Check the line speed or WHAT IT SENDS ${IN_SETTINGS}`,
  cable: 'Check the cable and its plugs.',
  lessTraffic: 'In the settings of the gateway or multiplexer, switch off what nobody needs.',
  access:
    'Serial ports belong to the dialout group (uucp on Arch): add your account to it once with sudo usermod -aG dialout $USER, then sign out and back in.',
  otherPort: `Let the gateway send to another port, and set that one ${IN_SETTINGS}`,
  firewall: "Let DUDAriva through this computer's firewall.",
  otherProgram: 'Close the other program: DUDAriva then reads the instrument by itself.',
  sentences:
    'Switch on RMC or GGA in the output settings of the instrument, or of the multiplexer behind it.',
  sky: 'Check that the GPS is switched on and has a clear view of the sky.',
} as const;

/** Null where the sentence that tells the reason also tells what to do. */
const BY_REASON: Readonly<Record<string, keyof typeof ADVICE | null>> = {
  noPositionFromSources: 'sky',
  positionsBare: 'sentences',
  refused: 'address',
  unknownHost: 'address',
  busy: 'otherProgram',
  noSentences: 'format',
  silent: 'device',
  unreachableOrNotAllowed: null,
  unplugged: null,
  willNotOpen: null,
  notPresent: null,
  interfaceDown: null,
  missingCommand: null,
  noSocketCan: null,
  captureStopped: null,
  captureFailed: null,
};

/** When the system itself keeps the application from a source. */
const BY_KIND_REFUSED: Readonly<Record<NmeaSourceKind, keyof typeof ADVICE>> = {
  serial: 'access',
  can: 'device',
  tcp: 'firewall',
  signalk: 'firewall',
  udp: 'otherPort',
};

const BY_REFUSAL: Readonly<Partial<Record<keyof NmeaTransportCounters, keyof typeof ADVICE>>> = {
  badChecksum: 'cable',
  rateDropped: 'lessTraffic',
};

/** What to do about a feed in trouble, for somebody who knows nothing of what instruments send. */
export function feedAdvice(
  status: NmeaFeedStatus,
  source: NmeaSource | null,
  /** Why most of what arrives is refused, if it is. */
  refusal: keyof NmeaTransportCounters | null = null,
): string | null {
  if (refusal) return ADVICE[BY_REFUSAL[refusal] ?? 'format'];
  if (status.kind === 'closed') {
    // A GPS whose cable was pulled may see all of the sky.
    if (status.reason === 'positionLost') {
      if (status.lost?.why !== 'stopped') return ADVICE.sky;
      return ADVICE[source?.kind === 'serial' || source?.kind === 'can' ? 'device' : 'lost'];
    }
    if (status.reason === 'refusedByOs') return ADVICE[BY_KIND_REFUSED[source?.kind ?? 'serial']];
    const known = BY_REASON[status.reason];
    if (known !== undefined) return known && ADVICE[known];
  }
  if (!source) return null;
  return ADVICE[source.kind === 'tcp' || source.kind === 'udp' ? 'network' : 'device'];
}
