/*
 * Holds the sentences shown when the application asks leave to serve on a network it cannot name,
 * and when a firewall may keep a UDP feed silent. Both tables are keyed by desktop platform: a
 * caller takes the platform's entry and fills in the placeholders in braces, which nothing here
 * replaces. The first table has words for each platform, while the second is null except for
 * windows, so its reader has to deal with null before taking a text.
 */
import type { DesktopPlatform } from '../../desktop-bridge/desktop-bridge.ts';

/**
 * The question before the boat is served on a Wi-Fi network whose name the system does not give.
 * `{router}` stands for the router as it identifies itself, or "none".
 */
export type UnnamedNetworkWords = { title: string; body: string };

/**
 * Serves both linux and unknown below, so its words name no system, and an edit here changes both.
 * `{router}` is plain text in an ordinary string; it must keep this exact spelling to be found and
 * replaced.
 */
const UNNAMED_ON_COMPUTER: UnnamedNetworkWords = {
  title: 'Serve on the network this computer is on now?',
  body: "Anyone you let connect on this network will see where the boat is. This computer is on a network it hasn't served on before (router {router}). DUDAriva couldn't read its name. Phones must join this same network to connect. Approve the boat's own network, not a marina's or a café's.",
};

/**
 * The Record type refuses to compile when a platform has no words. The sentence on why the name is
 * missing differs between mac and windows, so a change to the common advice has to be made in
 * three places.
 */
export const HOST_UNNAMED_NETWORK_WORDS: Record<DesktopPlatform, UnnamedNetworkWords> = {
  mac: {
    title: 'Serve on the network this Mac is on now?',
    body: "Anyone you let connect on this network will see where the boat is. This Mac is on a network it hasn't served on before (router {router}). macOS doesn't let DUDAriva read its name. Phones must join this same network to connect. Approve the boat's own network, not a marina's or a café's.",
  },
  windows: {
    title: 'Serve on the network this PC is on now?',
    body: "Anyone you let connect on this network will see where the boat is. This PC is on a network it hasn't served on before (router {router}). Windows didn't tell DUDAriva its name. Phones must join this same network to connect. Approve the boat's own network, not a marina's or a café's.",
  },
  linux: UNNAMED_ON_COMPUTER,
  unknown: UNNAMED_ON_COMPUTER,
};

/**
 * Why a UDP feed that is open hears nothing. `{networks}` stands for the firewall's names of the
 * networks, `{host}` for the gateway's address and `{port}` for the UDP port.
 */
export type UdpFirewallWords = {
  /**
   * In the Windows text `{networks}` stands twice and `{host}` once, so replacing just the first
   * match would leave braces on the screen.
   */
  blocks: string;
  /**
   * Differs from `blocks` in its remedy: here a rule has to be made, there an existing one has to
   * be changed.
   */
  noRule: string;
  /**
   * Says "if nothing comes" because the rules cannot be read, so a block is not claimed. `{port}`
   * stands twice.
   */
  managed: string;
  blocksAll: string;
  /**
   * Carries no placeholder, and its "too" makes it an addition to some other cause.
   */
  unread: string;
  statusLine: string;
  /**
   * Short forms for the position feed; the body points to Settings instead of repeating the steps.
   */
  position: { barSuffix: string; sourceLine: string; row: string; body: string };
};

/** Null where no firewall is known to silence a feed. */
export const UDP_FIREWALL_WORDS = {
  mac: null,
  windows: {
    blocks:
      'Windows Firewall is stopping it. Windows has a rule that blocks DUDAriva from receiving on networks it calls {networks}, so nothing from {host} reaches DUDAriva. Windows adds that rule when it shows its own Windows Security Alert for DUDAriva, and keeps it until someone allows DUDAriva. To allow it, someone with an administrator account on this computer opens Windows Defender Firewall with Advanced Security from the Start menu, selects Inbound Rules, opens the DUDAriva rule marked with a red circle whose protocol is UDP, chooses Allow the connection, and selects OK. If the Windows Security Alert is still open, Allow access there, with {networks} networks ticked, does the same.',
    noRule:
      'Windows Firewall is stopping it. No rule lets DUDAriva receive on networks Windows calls {networks}, and Windows blocks what no rule allows, so nothing from {host} reaches DUDAriva. To allow it, someone with an administrator account on this computer opens Windows Defender Firewall with Advanced Security from the Start menu, selects Inbound Rules, then New Rule, and makes a Program rule for DUDAriva that allows the connection on {networks} networks.',
    managed:
      "This computer's firewall is set by its organisation, and DUDAriva cannot read whether it lets UDP port {port} in. If nothing comes from {host}, ask whoever manages this computer to let DUDAriva receive on UDP port {port}.",
    blocksAll:
      'Windows Firewall is set to block all incoming connections, so nothing from {host} reaches DUDAriva. To change it, someone with an administrator account opens Windows Security, selects Firewall & network protection and the network marked active, and turns off Blocks all incoming connections.',
    unread: 'On Windows, the firewall can stop it too, and DUDAriva could not read its rules here.',
    statusLine: 'CONNECTED · BLOCKED BY WINDOWS FIREWALL',
    position: {
      barSuffix: 'BLOCKED BY WINDOWS FIREWALL',
      sourceLine: 'POSITION · BLOCKED BY WINDOWS FIREWALL',
      row: 'NO POSITION · BLOCKED BY WINDOWS FIREWALL',
      body: 'Windows Firewall is stopping the position feed: DUDAriva is listening, and Windows is not letting what the gateway sends reach it. No position is shown until it does. Settings, Position feed, says how to allow it.',
    },
  },
  linux: null,
  unknown: null,
} as const satisfies Record<DesktopPlatform, UdpFirewallWords | null>;
