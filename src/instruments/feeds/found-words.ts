import { feedAdvice } from './feed-advice.ts';
import type { InventorySource, NmeaInventory } from './feed-records.ts';
import { INSTRUMENT_KINDS, type InstrumentKind } from './instrument-kinds.ts';
import { awaitsPick } from './inventory-checks.ts';

/** What is said of a source that was found on the boat, by every page that lists them. */

const FOUND_AWAITS_PICK = 'not used until you pick it';

const KIND_WORDS: Readonly<Record<InstrumentKind, string>> = {
  position: 'position',
  cog: 'course',
  sog: 'speed over ground',
  heading: 'heading',
  depth: 'depth',
  speed: 'speed through water',
  wind: 'wind',
  engine: 'engine',
  ais: 'AIS',
};

/** When a choice about instruments doesn't reach the disk. */
export const NOT_SAVED = 'In use now, but not saved: the next start uses the earlier one.';

/** What is wrong with a source, by its reason or its state. */
const FOUND_STATE: Readonly<Record<string, string>> = {
  idleGateway: "a gateway that is not passing the boat's network on",
  unreadable: 'sending something DUDAriva does not read',
  silent: 'connected, sending nothing',
  busy: 'in use by another program',
  refusedByOs: 'this computer refused access to it',
  unplugged: 'unplugged',
  willNotOpen: 'would not open',
  interfaceDown: 'down',
  failed: 'could not be read',
};

export function foundSentence(
  source: InventorySource,
  inventory: Pick<NmeaInventory, 'picked'>,
): string {
  const does = foundDetail(source);
  const waits = awaitsPick(inventory, source) ? FOUND_AWAITS_PICK : '';
  const detail = [does, waits].filter(Boolean).join(' — ');
  const label = source.label.charAt(0).toUpperCase() + source.label.slice(1);
  return detail === '' ? `${label}.` : `${label}: ${detail}.`;
}

/** What a source carries, or what is wrong with it. */
export const foundDetail = (source: InventorySource): string =>
  source.state === 'identified' ? carriesWords(source) : stateWords(source);

/** What to do about a source that can't be read; null when it can, or there is nothing to do. */
export const foundAdvice = ({ state, reason }: InventorySource): string | null =>
  state === 'identified'
    ? null
    : feedAdvice({ kind: 'closed', reason: reason ?? state, retryInMs: null }, null);

const carriesWords = ({ carries }: InventorySource): string =>
  INSTRUMENT_KINDS.filter((kind) => carries[kind] !== undefined)
    .map((kind) => KIND_WORDS[kind])
    .join(', ');

function stateWords({ reason, state }: InventorySource): string {
  const known = [reason, state].find((word) => word !== null && Object.hasOwn(FOUND_STATE, word));
  return (known && FOUND_STATE[known]) ?? state;
}
