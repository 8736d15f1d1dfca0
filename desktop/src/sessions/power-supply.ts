/*
 * Asks the board's vcgencmd tool for its throttling word and turns the bits into one log sentence;
 * null means there is nothing to tell, because the system is not Linux, lacks the tool or printed
 * no such word.
 */
import type { Machine } from './machine-facts.ts';

/** Bits of the board's throttling word for now; the same ones 16 higher tell "since boot". */
const THROTTLE_BITS = [
  'under-voltage',
  'ARM frequency capped',
  'throttled',
  'soft temperature limit',
];

/** What a Raspberry Pi says about its supply; null on other machines. */
export async function readThrottled(machine: Machine): Promise<string | null> {
  if (machine.platform !== 'linux') return null;
  try {
    return describeThrottled(await machine.run('vcgencmd', ['get_throttled']));
  } catch (failure) {
    // The code is a number when the tool exits with that status, and null when it was killed at
    // its time limit, which reads as 'failed'.
    const { code } = failure as { code?: string | number | null };
    return code === 'ENOENT'
      ? null
      : `power: vcgencmd get_throttled gave no answer (${code ?? 'failed'})`;
  }
}

export function describeThrottled(output: string): string | null {
  const raw = /throttled=(0x[\da-f]+)/i.exec(output)?.[1]?.toLowerCase();
  if (raw === undefined) return null;
  const word = BigInt(raw);
  // For 0x50005 a shift by 0 and one by 16 both leave bits 0 and 2 set, so both lists read
  // "under-voltage, throttled".
  const said = (from: number) =>
    THROTTLE_BITS.filter((_, bit) => (word >> BigInt(bit + from)) & 1n);
  const [now, since] = [said(0), said(16)];
  const head = `power: get_throttled ${raw}`;
  if (now.length + since.length === 0)
    return `${head} — no under-voltage, frequency capping, throttling or temperature limit since boot`;
  const list = (names: string[]) => names.join(', ') || 'none';
  const fault = [...now, ...since].includes('under-voltage')
    ? " (under-voltage: the supply sagged below what the board needs — a power fault, not the app's)"
    : '';
  return `${head} — now: ${list(now)}; since boot: ${list(since)}${fault}`;
}
