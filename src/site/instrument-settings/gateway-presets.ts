/** What is known of a gateway as it is shipped. */
export interface GatewayPreset {
  /**
   * Differs between all the entries below, where port and address repeat, so it is the field to
   * tell presets apart by.
   */
  id: string;
  label: string;
  /**
   * Null where the maker sets no fixed port, as in the last entry; the number then has to come
   * from the user, so it must be tested before it is put in a field.
   */
  port: number | null;
  /** Its address on the network that it makes itself. */
  ownNetworkAddress: string | null;
  /**
   * Shown advice that applies to this entry alone; null where port and address say enough.
   */
  note: string | null;
}

export const GATEWAY_PRESETS: readonly GatewayPreset[] = [
  {
    id: 'yacht-devices',
    label: 'Yacht Devices YDWG-02, YDWN-02, YDNR-02, YDEN-02',
    port: 1456,
    ownNetworkAddress: '192.168.4.1',
    note: null,
  },
  {
    id: 'digital-yacht-tcp',
    label: 'Digital Yacht WLN30, NavLink2',
    port: 2000,
    ownNetworkAddress: '192.168.1.1',
    note: null,
  },
  {
    id: 'digital-yacht-wln10-smart',
    label: 'Digital Yacht WLN10 Smart',
    port: 2000,
    ownNetworkAddress: '192.168.1.1',
    note: "This gateway sends by broadcast until it is switched to TCP in its own settings page. Switch it first, or choose A GATEWAY'S BROADCAST (UDP) above and read it as it is.",
  },
  {
    id: 'digital-yacht-older',
    label: 'Digital Yacht iAIS, WLN10, WLN10HS, NavLink, PilotLink',
    port: 2000,
    ownNetworkAddress: '169.254.1.1',
    note: 'Older units shipped at this address; yours may have been moved to 192.168.1.1.',
  },
  {
    id: 'vesper-cortex',
    label: 'Vesper Cortex',
    port: 39150,
    ownNetworkAddress: '10.1.1.1',
    note: null,
  },
  {
    id: 'vesper-xb8000',
    label: 'Vesper XB-8000',
    port: 39150,
    ownNetworkAddress: '192.168.15.1',
    note: null,
  },
  {
    id: 'quark-elec',
    label: 'Quark-elec QK-A026, QK-A024, QK-A032, QK-A034',
    port: 2000,
    ownNetworkAddress: '192.168.1.100',
    note: null,
  },
  {
    id: 'signalk-nmea',
    label: "A Signal K server's NMEA 0183 port",
    port: 10110,
    ownNetworkAddress: null,
    note: 'Or choose Signal K server above, to read the server itself.',
  },
  {
    id: 'navico',
    label: 'B&G, Simrad, Lowrance displays',
    port: null,
    ownNetworkAddress: null,
    note: 'These have no fixed port. The display shows it in its network settings; type it in below.',
  },
];

/**
 * Takes a plain string, so a preset whose ownNetworkAddress is null has to be sorted out before
 * the call. The second sentence is there because the shipped address stops being true once the
 * gateway joins another network.
 */
export const presetAddressSentence = (address: string): string =>
  `On its own network, as shipped, this gateway is at ${address}. If it has joined your boat's router, it has whatever address the router gave it.`;

export const presetAddressLabel = (address: string): string => `USE ${address}`;
