import { encode } from 'uqr';
import type { HostLook } from '../../../src/desktop-bridge/channel-values.ts';
import type { HubIdentity } from './hub-identity.ts';
import { HOST_API_VERSION } from './networks/hub-advert.ts';

/** The link by which a phone joins the boat, and its picture for the phone's camera. */

export const JOIN_PATH = '/join/';

export interface AddressHint {
  address: string;
  port: number;
}

export const hintText = ({ address, port }: AddressHint): string =>
  address.includes(':') ? `[${address}]:${port}` : `${address}:${port}`;

/** What a phone needs to join stands in the fragment, which a browser never sends anywhere. */
export type JoinLink = `${string}${typeof JOIN_PATH}#${string}`;

export function joinUrlFor(
  origin: string,
  { hubId, pin }: Pick<HubIdentity, 'hubId' | 'pin'>,
  code: string,
  hint: AddressHint | null,
): JoinLink {
  const parts = [`v=${HOST_API_VERSION}`, `h=${hubId}`, `k=${code}`, `f=${pin}`];
  if (hint) parts.push(`a=${hintText(hint)}`);
  return `${origin}${JOIN_PATH}#${parts.join('&')}`;
}

export interface QrMatrix {
  size: number;
  /** Rows from the top, each from the left. */
  dark: readonly (readonly boolean[])[];
}

export function qrFor(text: string): QrMatrix {
  const { size, data } = encode([...Buffer.from(text)], { ecc: 'M', boostEcc: false, border: 0 });
  return { size, dark: data };
}

export type QrDisplay = 'standing' | 'revealed' | 'hidden';

/** In the dark a white square would blind the helmsman: it is shown on a press only. */
export function qrDisplay({ theme, palette }: HostLook, isRevealed: boolean): QrDisplay {
  if (theme !== 'night' && palette !== 'rednight') return 'standing';
  return isRevealed ? 'revealed' : 'hidden';
}
