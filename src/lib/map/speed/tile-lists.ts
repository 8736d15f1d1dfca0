/**
 * What a tile draws is kept in lists of numbers, a dozen for each layer. The renderer begins every one
 * with room for 128 entries, cuts it down in the end and hands it over by itself, though most hold a few
 * entries or none.
 */

/** A list of the renderer. */
interface TileList {
  length: number;
  /** How many entries there is room for; -1 in a list that is being made. */
  capacity: number;
  arrayBuffer: ArrayBuffer;
  bytesPerElement: number;
  uint8?: Uint8Array;
  isTransferred: boolean;
  reserve(entries: number): void;
  _refreshViews(): void;
}

interface ListClass {
  prototype: TileList;
  serialize(list: TileList, handedOver?: unknown[]): { length: number; arrayBuffer: ArrayBuffer };
}

const FIRST_ENTRIES = 16;
const TIMES_MORE = 4;

const spared = new WeakSet<object>();

/** Changes the class that a list is of, so that every later one takes only the room that it needs. */
export function spareLists(list: unknown): void {
  const lists = classOf(list);
  if (!lists || spared.has(lists)) return;
  spared.add(lists);
  const { serialize } = lists;
  const nothing = new ArrayBuffer(0);
  lists.prototype.reserve = function (entries) {
    if (entries <= this.capacity) return;
    const held = this.uint8;
    this.capacity = entries && Math.max(entries, this.capacity * TIMES_MORE, FIRST_ENTRIES);
    this.arrayBuffer = entries ? new ArrayBuffer(this.capacity * this.bytesPerElement) : nothing;
    this._refreshViews();
    if (held) this.uint8?.set(held);
  };
  lists.serialize = function (list, handedOver) {
    if (list.length > 0) return serialize.call(this, list, handedOver);
    list.isTransferred = handedOver !== undefined;
    return { length: 0, arrayBuffer: nothing };
  };
}

/** The class that all lists come from, or null where the renderer has made them in another way. */
function classOf(list: unknown): ListClass | null {
  let found: unknown = list;
  while (typeof found === 'object' && found !== null && !Object.hasOwn(found, 'reserve')) {
    found = Object.getPrototypeOf(found);
  }
  const lists: unknown = Object(found).constructor;
  return isListClass(lists) ? lists : null;
}

function isListClass(value: unknown): value is ListClass {
  if (typeof value !== 'function' || !Object.hasOwn(value, 'serialize')) return false;
  return typeof Reflect.get(Object(value.prototype), '_refreshViews') === 'function';
}
