import type { InterfaceAddress } from './hub-addresses.ts';

export const LINK_KINDS = ['wifi', 'ethernet', 'other'] as const;
export type LinkKind = (typeof LINK_KINDS)[number];

export interface CandidateInterface {
  name: string;
  addresses: readonly InterfaceAddress[];
}

/** What the system tells of the network that an interface is on. Null for what it doesn't tell. */
export interface NetworkIdentity {
  interface: string;
  link: LinkKind;
  addresses: readonly InterfaceAddress[];
  /** The IPv4 address of the default router. */
  router: string | null;
  /** In lower case, joined by colons. */
  routerMac: string | null;
  ssid: string | null;
  /** A Wi-Fi network that anybody can join. */
  open: boolean | null;
}

/** How the system's networks are watched. */
export interface NetworkWatch {
  read(): Promise<readonly NetworkIdentity[]>;
  routerMac(interfaceName: string, router: string): Promise<string | null>;
  addresses(): readonly CandidateInterface[];
  onChange?(listener: () => void): () => void;
  /** Without a signal of changes that can be relied on, each look is a whole one. */
  readEveryTick: boolean;
}
