import type { InventorySource, NmeaInventory } from '../feeds/feed-records.ts';
import { awaitsPick } from '../feeds/inventory-checks.ts';
import { duration } from './formats.ts';
import { INSTRUMENTS } from './instruments-words.ts';
import type { ViewTone } from './view-records.ts';

const SILENT_AFTER_MS = 60_000;

/** What a found source is used for, or since when one that is read has said nothing. */
export function foundRole(
  source: InventorySource,
  inventory: Pick<NmeaInventory, 'chosen' | 'picked'>,
  now: number,
): { text: string; tone: ViewTone } {
  const { position, ais } = inventory.chosen;
  if (source.id === position) return { text: INSTRUMENTS.foundPosition, tone: 'live' };
  if (source.id === ais) return { text: INSTRUMENTS.foundAis, tone: 'live' };
  const lastAt = Math.max(0, ...Object.values(source.carries).map((at) => at ?? 0));
  const isRead = source.state === 'identified' && !awaitsPick(inventory, source);
  return isRead && lastAt > 0 && now - lastAt > SILENT_AFTER_MS
    ? { text: `${INSTRUMENTS.foundLastHeard} ${duration(now - lastAt)} AGO`, tone: 'caution' }
    : { text: '', tone: 'quiet' };
}
