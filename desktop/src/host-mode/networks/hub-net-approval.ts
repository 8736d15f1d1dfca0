/*
 * Decides whether the network at hand has been approved before, and keeps the list of approvals.
 * `knownBy` boils a network down to its interface, IPv4 subnet, router and a keyed hash of the
 * router's hardware address; `recognise` looks for that among the approvals, and `remember` stores
 * it in place of an earlier match. The hash depends on the file's own `macKey`, so approvals are
 * of use only beside the key they were made with. `remember` and `forget` leave the file they are
 * given untouched and return a new one to be saved.
 */
import { createHmac, timingSafeEqual } from 'node:crypto';
import * as v from 'valibot';
import { finite, readerOf } from '../../../../src/lib/schema.ts';
import { parseJson } from '../../../../src/lib/unknown-values.ts';
import { b64url, bytesOf } from '../hub-encoding.ts';
import { ipv4Subnet } from './hub-addresses.ts';
import { LINK_KINDS, type NetworkIdentity } from './network-identity.ts';

/** The networks that the captain let the boat's server be reached on. */

const KEY_BYTES = 32;
/**
 * Counted in code points, because `remember` spreads the label before cutting it; a cut never
 * splits a surrogate pair.
 */
const MAX_LABEL = 64;

/** What other releases keep in the file stays there. */
const NETWORK_APPROVAL = v.looseObject({
  id: v.string(),
  interface: v.string(),
  link: v.picklist(LINK_KINDS),
  subnet: v.string(),
  router: v.string(),
  /** The router's hardware address itself is never stored. */
  routerMacHash: v.string(),
  ssid: v.nullable(v.string()),
  label: v.string(),
  approvedAt: finite,
});

/**
 * A single bad approval, a key that isn't 32 bytes or another `v` rejects the file as a whole.
 */
const APPROVALS_FILE = v.looseObject({
  v: v.literal(1),
  macKey: v.pipe(
    v.string(),
    v.check((key) => bytesOf(key, KEY_BYTES) !== null),
  ),
  approvals: v.array(NETWORK_APPROVAL),
});

export type NetworkApproval = v.InferOutput<typeof NETWORK_APPROVAL>;
export type ApprovalsFile = v.InferOutput<typeof APPROVALS_FILE>;

export type ApprovalRow = Pick<NetworkApproval, 'id' | 'label' | 'link' | 'router' | 'approvedAt'>;

/**
 * A "new" network can be passed to `remember`; for an "unrecognisable" one `remember` throws, as
 * it lacks a part of what identifies it.
 */
export type Recognition =
  | { kind: 'approved'; approval: NetworkApproval }
  | { kind: 'new' }
  | { kind: 'unrecognisable'; why: 'no-router' | 'no-mac' };

/**
 * Without the ssid, which can be null and is compared by `recognise` alone.
 */
type Known = Pick<NetworkApproval, 'interface' | 'subnet' | 'router' | 'routerMacHash'>;

/** It is the same network when the same interface reaches the same router on the same subnet. */
export function recognise(file: ApprovalsFile, identity: NetworkIdentity): Recognition {
  const { router, routerMac, ssid } = identity;
  if (router === null || subnetOf(identity) === null) {
    return { kind: 'unrecognisable', why: 'no-router' };
  }
  // Router and subnet are known to be there by now, so a null from here on means the hardware
  // address is missing.
  const known = routerMac === null ? null : knownBy(file, identity);
  if (!known) return { kind: 'unrecognisable', why: 'no-mac' };
  // The name counts only when both sides have one: an approval for "Lady Jane" still holds while
  // the ssid reads null, but not under "Marina".
  const approval = file.approvals.find(
    (candidate) =>
      isSameNetwork(candidate, known) &&
      (candidate.ssid === null || ssid === null || candidate.ssid === ssid),
  );
  return approval ? { kind: 'approved', approval } : { kind: 'new' };
}

/** An earlier approval of the same network gives way. */
export function remember(
  file: ApprovalsFile,
  identity: NetworkIdentity,
  label: string,
  now: number,
  id: string,
): ApprovalsFile {
  const known = knownBy(file, identity);
  if (!known) throw new Error("a network without a readable router can't be remembered");
  const approval: NetworkApproval = {
    id,
    interface: known.interface,
    link: identity.link,
    subnet: known.subnet,
    router: known.router,
    routerMacHash: known.routerMacHash,
    ssid: identity.ssid,
    label: [...label.trim()].slice(0, MAX_LABEL).join('') || defaultLabel(identity),
    approvedAt: now,
  };
  // The ssid plays no part here, so approving the same router under a new name replaces the
  // approval under the old one.
  const others = file.approvals.filter((candidate) => !isSameNetwork(candidate, known));
  return { ...file, approvals: [...others, approval] };
}

export const forget = (file: ApprovalsFile, id: string): ApprovalsFile => ({
  ...file,
  approvals: file.approvals.filter((approval) => approval.id !== id),
});

/**
 * Fields are picked one by one so that the hash, and whatever else the loose schema let through,
 * stays out of the rows.
 */
export const approvalRows = (file: ApprovalsFile): ApprovalRow[] =>
  file.approvals.map(({ id, label, link, router, approvedAt }) => ({
    id,
    label,
    link,
    router,
    approvedAt,
  }));

/**
 * An empty ssid counts as no name.
 */
export function defaultLabel({ ssid, link }: Pick<NetworkIdentity, 'ssid' | 'link'>): string {
  if (ssid) return ssid;
  return { wifi: 'Wi-Fi network', ethernet: 'Wired network', other: 'Network' }[link];
}

export const subnetOf = ({ addresses }: Pick<NetworkIdentity, 'addresses'>): string | null =>
  addresses
    .map(({ address, prefix }) => ipv4Subnet(address, prefix))
    .find((subnet) => subnet !== null) ?? null;

/**
 * A fresh key makes hashes from any earlier file useless, so old approvals can't be copied into a
 * new file.
 */
export const newApprovalFile = (randomBytes: (count: number) => Uint8Array): ApprovalsFile => ({
  v: 1,
  macKey: b64url(randomBytes(KEY_BYTES)),
  approvals: [],
});

export const serializeApprovals = (file: ApprovalsFile): string => JSON.stringify(file);

const readApprovals = readerOf(APPROVALS_FILE);

/** Null when any part of the file is damaged. */
export const parseApprovals = (text: string | null): ApprovalsFile | null =>
  readApprovals(parseJson(text));

/** Null for a network whose router can't be told. */
function knownBy({ macKey }: ApprovalsFile, identity: NetworkIdentity): Known | null {
  const { router, routerMac } = identity;
  const subnet = subnetOf(identity);
  if (router === null || routerMac === null || subnet === null) return null;
  const key = bytesOf(macKey, KEY_BYTES);
  if (!key) throw new Error("the approvals file's key is not 32 bytes");
  // The hash is taken over the address as text, so the same address in another spelling, such as
  // "0:11" for "00:11", would no longer match.
  const routerMacHash = b64url(createHmac('sha256', key).update(routerMac).digest());
  return { interface: identity.interface, subnet, router, routerMacHash };
}

const isSameNetwork = (one: Known, other: Known): boolean =>
  one.interface === other.interface &&
  one.subnet === other.subnet &&
  one.router === other.router &&
  isSameText(one.routerMacHash, other.routerMacHash);

function isSameText(one: string, other: string): boolean {
  const [a, b] = [Buffer.from(one), Buffer.from(other)];
  // `timingSafeEqual` throws on buffers of unequal length, so the lengths have to be compared
  // first.
  return a.length === b.length && timingSafeEqual(a, b);
}
