import type { FeedSilence } from './feed-records.ts';

const BLOCKS: readonly FeedSilence['kind'][] = [
  'firewallBlocks',
  'firewallNoRule',
  'firewallBlocksAll',
];

/** True when a feed hears nothing because the machine's firewall lets nothing in. */
export const isFirewallBlock = (silence: FeedSilence | undefined): boolean =>
  silence !== undefined && BLOCKS.includes(silence.kind);
