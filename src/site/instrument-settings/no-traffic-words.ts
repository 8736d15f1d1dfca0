/*
 * Turns the reason an open feed is quiet into a short status line and a longer explanation, and
 * the length of the quiet into a sentence. The kind of silence picks an entry in one table; the
 * explanation is a template that then gets the host, the port and, where the reason carries them,
 * the firewall's networks. The sentence on duration stands apart from that table and needs just
 * the milliseconds and whether the feed is a CAN interface. Nothing here keeps state.
 */
import type {
  FeedSilence,
  FirewallNetwork,
  NmeaEndpoint,
} from '../../instruments/feeds/feed-records.ts';
import { listed } from '../../lib/listed.ts';
import { UDP_FIREWALL_WORDS } from '../device/network-words.ts';

/** Why an open feed is quiet. */

export const NO_TRAFFIC_LINE = 'CONNECTED · NO TRAFFIC';

/**
 * The Windows wording is used whatever the platform, because this module makes no platform check
 * of its own.
 */
const FIREWALL = UDP_FIREWALL_WORDS.windows;

/**
 * Typed by FirewallNetwork, so a new network kind does not compile until it has a name here.
 */
const NETWORK_PROFILE_NAMES: Readonly<Record<FirewallNetwork, string>> = {
  domain: 'Domain',
  private: 'Private',
  public: 'Public',
};

/**
 * The satisfies clause demands an entry for each kind of silence, while as const keeps the exact
 * strings. The last two firewall kinds carry the plain NO TRAFFIC line, because there the firewall
 * is not established as the cause; the three before them name it in the status line.
 */
const UDP_SILENCE_WORDS = {
  unreadable: {
    statusLine: 'CONNECTED · NOTHING READABLE',
    explanation:
      'Datagrams are arriving from {host} on UDP port {port}, and none of them is a sentence DUDAriva reads. Check that WHAT IT SENDS, above, matches what the gateway sends.',
  },
  otherSender: {
    statusLine: 'CONNECTED · ANOTHER ADDRESS SENDING',
    explanation:
      "Nothing has come from {host}, and datagrams from another address are arriving on UDP port {port}. If the gateway's address has changed, enter its new one above.",
  },
  offNetwork: {
    statusLine: 'CONNECTED · SENDER OFF THIS NETWORK',
    explanation:
      "Datagrams are arriving on UDP port {port} from outside this computer's own network, and DUDAriva does not read those. The gateway has to be on the same network as this computer.",
  },
  firewallBlocks: { statusLine: FIREWALL.statusLine, explanation: FIREWALL.blocks },
  firewallNoRule: { statusLine: FIREWALL.statusLine, explanation: FIREWALL.noRule },
  firewallBlocksAll: { statusLine: FIREWALL.statusLine, explanation: FIREWALL.blocksAll },
  firewallManaged: { statusLine: NO_TRAFFIC_LINE, explanation: FIREWALL.managed },
  firewallUnread: { statusLine: NO_TRAFFIC_LINE, explanation: FIREWALL.unread },
} as const satisfies Record<FeedSilence['kind'], { statusLine: string; explanation: string }>;

/**
 * Needs the kind alone, since status lines hold no placeholders that would have to be filled.
 */
export const silenceStatusLine = ({ kind }: FeedSilence): string =>
  UDP_SILENCE_WORDS[kind].statusLine;

export const silenceExplanation = (silence: FeedSilence, { host, port }: NmeaEndpoint): string =>
  fillTemplate(UDP_SILENCE_WORDS[silence.kind].explanation, {
    host,
    port: String(port),
    ...('networks' in silence && { networks: joinNetworkProfiles(silence.networks) }),
  });

/** Puts values where a text names them in braces; what has no value stays as written. */
export const fillTemplate = (
  template: string,
  values: Readonly<Partial<Record<string, string>>>,
): string => template.replace(/\{(\w+)\}/g, (written, name: string) => values[name] ?? written);

/**
 * Keeps the order of the input and does not drop duplicates itself: 'private', 'public' reads
 * 'Private and Public'.
 */
export const joinNetworkProfiles = (networks: readonly FirewallNetwork[]): string =>
  listed(networks.map((network) => NETWORK_PROFILE_NAMES[network]));

/**
 * A wrong bit rate is named here and not in the text for other feeds, because it is a cause
 * peculiar to a bus.
 */
const BUS_SILENCE =
  'A network that is switched off or a cable that is not connected reads like this, and so does a bit rate that does not match the network — NMEA 2000 runs at 250 000 bits a second. DUDAriva keeps listening and reads whatever arrives next. What that means for the position, the chart says.';
const FEED_SILENCE =
  'An instrument that is switched off reads like this. DUDAriva reads whatever arrives next. What that means for the position, the chart says.';

/**
 * Minutes are worked out from seconds that are already rounded, so 119 500 ms is first 120 s and
 * then 2 min. As the switch comes at 120 s, '1 min' is not a possible result.
 */
export function feedSilenceSentence(quietMs: number, isCan: boolean): string {
  // A negative time would otherwise print as a negative duration; the floor of zero turns -5000 ms
  // into '0 s'.
  const seconds = Math.max(0, Math.round(quietMs / 1000));
  const duration = seconds < 120 ? `${seconds} s` : `${Math.round(seconds / 60)} min`;
  return isCan
    ? `The interface is open and nothing has arrived on it for ${duration}. ${BUS_SILENCE}`
    : `Connected, and nothing has arrived on it for ${duration}. ${FEED_SILENCE}`;
}
