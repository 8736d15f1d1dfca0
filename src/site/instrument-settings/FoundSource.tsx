/*
 * Shows one source from the inventory with its details, advice and devices, and offers the actions
 * that fit its present role. The role is derived on each render by comparing the source's id with
 * the inventory's chosen and picked entries, so nothing is stored here. Picking, pinning and
 * leaving out are passed up through callbacks.
 */
import type {
  InventorySource,
  NmeaInventory,
  NmeaSource,
} from '../../instruments/feeds/feed-records.ts';
import { foundAdvice, foundDetail } from '../../instruments/feeds/found-words.ts';
import { awaitsPick } from '../../instruments/feeds/inventory-checks.ts';
import { NMEA_SETTINGS as WORDS } from '../../instruments/feeds/nmea-words.ts';
import { Button } from '../ui/Button.tsx';

interface FoundSourceProps {
  source: InventorySource;
  inventory: NmeaInventory;
  /**
   * When false, the row carries no role tag and no pick or unpick button; pinning and leaving out
   * remain.
   */
  isAutomatic: boolean;
  onPick(picked: boolean): void;
  onPin(source: NmeaSource): void;
  onLeaveOut(): void;
}

/** One instrument that was found, and what the user can do with it. */
export function FoundSource(props: FoundSourceProps) {
  const { source, inventory, isAutomatic, onPick, onPin, onLeaveOut } = props;
  const { id, label, devices } = source;
  // The source in the form that can be pinned. Where there is none, the pin button is not drawn.
  const feed = source.source;
  const waits = isAutomatic && awaitsPick(inventory, source);
  // Only a source of the network tier can show the unpick button, even if its id stands among the
  // picked ones.
  const isPicked = isAutomatic && source.tier === 'network' && inventory.picked.includes(id);
  const tag = isAutomatic ? roleOf(id, inventory) : null;
  return (
    <li className="mirl-feed-found" aria-current={tag === WORDS.automaticInUseTag || undefined}>
      <strong>{label}</strong>
      {tag && <span className="mirl-feed-tag">{tag}</span>}
      {foundDetail(source) && <p>{foundDetail(source)}</p>}
      {foundAdvice(source) && <p>{foundAdvice(source)}</p>}
      {devices.length > 0 && <p>{devices.join(' · ')}</p>}
      {waits && <p>{WORDS.automaticAwaitsPick}</p>}
      <div className="mirl-feed-buttons">
        {waits && <Button onClick={() => onPick(true)}>{WORDS.automaticPick}</Button>}
        {isPicked && (
          <Button look="outline" onClick={() => onPick(false)}>
            {WORDS.automaticUnpick}
          </Button>
        )}
        {feed && (
          <Button look="outline" onClick={() => onPin(feed)}>
            {WORDS.automaticPin}
          </Button>
        )}
        <Button look="outline" onClick={onLeaveOut}>
          {WORDS.automaticExclude}
        </Button>
      </div>
    </li>
  );
}

/**
 * Position is tested first, so a source chosen for both position and AIS gets the in-use tag. That
 * tag is also what sets aria-current on the row; a source chosen for AIS alone is tagged but not
 * marked current.
 */
function roleOf(id: string, { chosen }: NmeaInventory): string | null {
  if (chosen.position === id) return WORDS.automaticInUseTag;
  return chosen.ais === id ? WORDS.automaticAisTag : null;
}
