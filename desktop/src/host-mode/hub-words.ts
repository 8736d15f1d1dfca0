import { LOCAL_NETWORK_PERMISSION_HOME } from '../../../src/instruments/feeds/network-permission.ts';
import { HOST_UNNAMED_NETWORK_WORDS } from '../../../src/site/device/network-words.ts';
import { addressForCode, type HostState, type StopReason } from './host-state.ts';
import type { PickedGps } from './hub-fix.ts';
import type { ApprovalRow } from './networks/hub-net-approval.ts';
import type { ServeRequest } from './networks/hub-networks.ts';
import type { HostWordsKey } from './system/hub-platform.ts';

/** What the Host Mode window says. */

export interface Line {
  title: string;
  body: string;
}

export interface BannerLine extends Line {
  /** The label of the banner's button. */
  action: string | null;
}

export const NOT_FOR_NAVIGATION =
  'ZAVO is for situational awareness only — not for primary navigation.';
export const UNAVAILABLE = "Host Mode isn't available on this computer yet.";
export const PROTECTION_NOTE =
  "This computer has no keychain to lock the Host's key with. It is kept in a file only your account can read.";

export const UNSAVED_NOTE =
  "Changes can't be saved now: the disk may be full. Make room before you quit DUDAriva, or a phone that you removed can read the boat again after the next start.";
/** A code names the address at which phones look first, which must be an IPv4 one. */
export const NO_CODE_HERE =
  "Phones can't join by code on this network, which has IPv6 addresses only. In DUDAriva on the phone, choose this computer and compare the digits.";
export const NO_USE_YET =
  'No phone can connect now: this computer serves on no network. The code appears here as soon as it does.';

const SERVE_BODY =
  "Anyone you let connect on this network will see where the boat is. Approve the boat's own Wi-Fi. Don't approve a marina's or a café's.";
export const OPEN_WIFI_LINE = 'This Wi-Fi has no password. Anyone nearby can join it.';

export const TURN_ON = {
  title: 'HOST MODE',
  body: "Share this boat's navigation with phones and tablets on the boat's network. Devices you let connect see the boat's position, course and speed, the route or GO TO point you're following, and the track you're recording. Only you can change them. The Host answers only on networks you approve, never on the internet. It uses a connected phone's GPS only if you pick that phone, and only while the boat's instruments have no position. Nothing it shares is sent to ZAVO.",
  action: 'TURN ON HOST MODE',
} as const;

const NO_FIREWALL_COLUMN: Line = { title: 'HOST MODE STOPPED', body: 'Host Mode is off.' };

const WINDOWS_FIREWALL_WORDS = {
  explainBlock: {
    title: 'WINDOWS IS BLOCKING HOST MODE',
    body: "A firewall rule blocks DUDAriva from accepting connections. Removing it is one Windows prompt; allowing the Host is a second. Both are Windows' own firewall tool.",
  },
  askingRemove: {
    title: 'ANSWER THE WINDOWS PROMPT',
    body: 'Windows is asking to remove the rule that blocks DUDAriva.',
  },
  askingAdd: {
    title: 'ANSWER THE WINDOWS PROMPT',
    body: 'Windows is asking to let devices on approved networks reach the Host.',
  },
  managed: {
    title: 'THIS FIREWALL IS MANAGED',
    body: "Your organisation's settings stop DUDAriva accepting connections on this PC. Ask whoever manages it to allow DUDAriva. Host Mode is off.",
  },
  allInboundBlocked: {
    title: 'WINDOWS BLOCKS ALL INCOMING CONNECTIONS',
    body: 'Windows Security is set to block every incoming connection, allowed apps included. Turn that off in Windows Security → Firewall & network protection, then try again. Host Mode is off.',
  },
  stillBlocked: {
    title: 'STILL BLOCKED',
    body: 'The block rule was removed, but Windows still blocks DUDAriva. Another rule or setting is blocking it. Host Mode is off.',
  },
  unsupported: {
    title: 'REMOVE THE BLOCK IN WINDOWS',
    body: "DUDAriva can't remove it from here. Open Windows Defender Firewall with Advanced Security → Inbound Rules and delete: {rules}. Then try again. Host Mode is off.",
  },
  cancelled: {
    title: 'HOST MODE IS OFF',
    body: 'The Windows prompt was cancelled, so nothing changed. Host Mode asks again only when you turn it on.',
  },
  failed: {
    title: "THE FIREWALL WASN'T CHANGED",
    body: "Windows couldn't change its firewall. Nothing was changed. Host Mode is off.",
  },
  portMoved: {
    title: 'NEW PORT, NEW RULE',
    body: "Another program took the Host's port, so it moved to {port}. Windows has to allow the new port: one prompt. Host Mode is off.",
  },
} as const satisfies Record<string, Line>;

type FirewallWords = typeof WINDOWS_FIREWALL_WORDS;

/** Only Windows has a firewall that speaks to the user. */
export const HOST_FIREWALL_WORDS: Partial<Record<HostWordsKey, FirewallWords>> = {
  windows: WINDOWS_FIREWALL_WORDS,
};

const NAME_FIELD = {
  prompt: 'Call it (optional)',
  placeholder: 'e.g. Boat Wi-Fi',
  iPhoneHotspot: 'iPhone hotspot',
} as const;
const IPHONE_HOTSPOT_ROUTER = '172.20.10.1';

export const GPS_PICK_WORDS = {
  use: "USE AS THE BOAT'S GPS",
  stop: 'STOP USING IT',
  badge: "THE BOAT'S GPS",
} as const;

/** Of a phone that names the captain's account, which this computer could not check. */
export const ACCOUNT_NOT_VERIFIED = 'ACCOUNT NOT VERIFIED';

export const CREW_SAVE_WORDS = {
  on: "Crew devices may save the boat's track to their own logbook once the passage ends.",
  off: "Crew devices can't save the boat's track. They see it only while it is being recorded.",
  turnOff: "DON'T LET CREW SAVE IT",
  turnOn: 'LET CREW SAVE IT',
} as const;

export const QR_WORDS = { show: 'SHOW QR CODE', hide: 'HIDE QR CODE' } as const;

/** Puts values into the places of a body that are named in braces. */
export const fill = (line: Line, slots: Readonly<Record<string, string>>): Line => ({
  title: line.title,
  body: line.body.replace(/\{(\w+)\}/g, (place, name: string) => slots[name] ?? place),
});

export function stopWords(reason: StopReason, system: HostWordsKey): BannerLine {
  if (reason.why === 'error') {
    const body = "The Host couldn't start. Nothing is being shared.";
    return { title: 'HOST MODE STOPPED', body, action: 'TRY AGAIN' };
  }
  const words = HOST_FIREWALL_WORDS[system];
  const isNews = reason.why === 'cancelled' || reason.why === 'port-moved';
  const action = isNews ? TURN_ON.action : 'TRY AGAIN';
  return { ...(words ? firewallStop(reason, words) : NO_FIREWALL_COLUMN), action };
}

function firewallStop(reason: StopReason, words: FirewallWords): Line {
  switch (reason.why) {
    case 'all-inbound-blocked':
      return words.allInboundBlocked;
    case 'still-blocked':
      return words.stillBlocked;
    case 'unsupported':
      return fill(words.unsupported, { rules: reason.rules.join(', ') });
    case 'port-moved':
      return fill(words.portMoved, { port: String(reason.port) });
    case 'error':
      return NO_FIREWALL_COLUMN;
    default:
      return words[reason.why];
  }
}

/** Null while Host Mode is off. */
export function stateWords(state: HostState, system: HostWordsKey): BannerLine | null {
  const words = HOST_FIREWALL_WORDS[system];
  const alone = (line: Line): BannerLine => ({ ...line, action: null });
  switch (state.phase) {
    case 'off':
      return null;
    case 'checking-firewall':
      return alone({ title: 'CHECKING THE FIREWALL', body: 'Nothing is listening yet.' });
    case 'explain-block':
      return words
        ? { ...words.explainBlock, action: 'REMOVE THE BLOCK' }
        : alone(NO_FIREWALL_COLUMN);
    case 'asking':
      return alone(
        words?.[state.prompt === 'add-rule' ? 'askingAdd' : 'askingRemove'] ?? NO_FIREWALL_COLUMN,
      );
    case 'stopped':
      return stopWords(state.reason, system);
    case 'waiting-for-network':
      return alone({
        title: 'NO APPROVED NETWORK',
        body: 'The Host serves only on networks you approve. It is listening nowhere until this computer joins one.',
      });
    case 'serving':
      return alone(servingWords(state, system));
  }
}

function servingWords(
  { advertising, addresses, port }: Extract<HostState, { phase: 'serving' }>,
  system: HostWordsKey,
): Line {
  if (advertising === 'on' || advertising === 'restarting') {
    return { title: 'SERVING', body: `On ${addresses.join(', ')}, port ${port}.` };
  }
  const title = 'SERVING — NOT FOUND BY NAME';
  if (advertising === 'failed') {
    const joining = addressForCode(addresses)
      ? 'Phones can still connect by scanning the QR code.'
      : 'Without it no phone can join here: this network has IPv6 addresses only.';
    return { title, body: `The system's network discovery stopped. ${joining}` };
  }
  const home = LOCAL_NETWORK_PERMISSION_HOME[system];
  const body = `Local Network access is off for DUDAriva, so phones can't find the Host by name. They can still connect by scanning the QR code. To change it: ${home}, then turn Host Mode off and on.`;
  return { title, body };
}

export interface ServePromptWords extends Line {
  lines: readonly string[];
  label: { prompt: string; value: string; placeholder: string } | null;
  serve: string;
  decline: string;
}

export function servePromptWords(request: ServeRequest, system: HostWordsKey): ServePromptWords {
  const { rememberable, open } = request;
  const { lines = [], ...question } = serveQuestion(request, system);
  const { prompt, placeholder } = NAME_FIELD;
  return {
    ...question,
    lines: open ? [...lines, OPEN_WIFI_LINE] : lines,
    label: rememberable ? { prompt, value: suggestedName(request), placeholder } : null,
    serve: rememberable ? 'SERVE ON THIS NETWORK' : 'SERVE THIS TIME',
    decline: 'NOT THIS ONE',
  };
}

function serveQuestion(
  { rememberable, ssid, link, router }: ServeRequest,
  system: HostWordsKey,
): Line & { lines?: string[] } {
  const body = SERVE_BODY;
  const at = router ?? 'none';
  if (!rememberable) {
    const title = 'Serve on this network this time?';
    const line =
      "DUDAriva can't recognise this network again, so it will ask each time you join it.";
    return { title, body, lines: [line] };
  }
  if (ssid) return { title: `Serve on "${ssid}"?`, body };
  if (link === 'wifi') return fill(HOST_UNNAMED_NETWORK_WORDS[system], { router: at });
  return link === 'ethernet'
    ? { title: 'Serve on the wired network?', body, lines: [`Ethernet · router ${at}`] }
    : { title: 'Serve on this network?', body, lines: [`Router ${at}`] };
}

export function suggestedName({ ssid, router }: Pick<ServeRequest, 'ssid' | 'router'>): string {
  if (ssid) return ssid;
  return router === IPHONE_HOTSPOT_ROUTER ? NAME_FIELD.iPhoneHotspot : '';
}

export const deviceGpsLabel = (name: string): string => `${name} GPS`;

export function pickedGpsLine({ name, state, serving }: Omit<PickedGps, 'deviceId'>): string {
  const label = deviceGpsLabel(name);
  if (state === 'waiting') {
    return `${label}: waiting for its first fix. Its owner has to agree on the phone before it sends.`;
  }
  if (state === 'quiet') {
    return `${label} has gone quiet. The Host serves no position from it until it sends again.`;
  }
  return serving
    ? `Position: ${label}. No instrument has a usable fix, so the Host serves this one.`
    : `${label} is ready. An instrument has a usable fix, and instruments come first.`;
}

const LINK_WORDS = { wifi: 'Wi-Fi', ethernet: 'Wired', other: 'Network' } as const;

export const approvalRowWords = (
  { label, link, router }: Pick<ApprovalRow, 'label' | 'link' | 'router'>,
  date: string,
) => ({
  text: `${label} · ${LINK_WORDS[link]} · router ${router} · approved ${date}`,
  forget: 'FORGET',
});
