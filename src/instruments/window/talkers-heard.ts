const SYMBOLS = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ';
const TWO_SYMBOLS = SYMBOLS.length ** 2;
/** Every talker of two symbols, and P with every maker's three. */
const TALKER_KEYS = TWO_SYMBOLS + SYMBOLS.length ** 3;

/** Counts different talkers in the same few bytes, however many there are. */
export class TalkersHeard {
  readonly #heard = new Uint8Array(Math.ceil(TALKER_KEYS / 8));
  #count = 0;

  get count(): number {
    return this.#count;
  }

  add(talker: string): void {
    const key = talkerKey(talker);
    const bit = 1 << (key & 7);
    const byte = this.#heard[key >> 3];
    if (byte === undefined || byte & bit) return;
    this.#heard[key >> 3] = byte | bit;
    this.#count += 1;
  }
}

/** A number of its own for each talker; -1 for what is none. */
function talkerKey(talker: string): number {
  const isMaker = talker.length === 4 && talker.startsWith('P');
  if (!isMaker && talker.length !== 2) return -1;
  let key = 0;
  for (const symbol of isMaker ? talker.slice(1) : talker) {
    const value = SYMBOLS.indexOf(symbol);
    if (value < 0) return -1;
    key = key * SYMBOLS.length + value;
  }
  return isMaker ? TWO_SYMBOLS + key : key;
}
