import { membersOf } from '../../lib/unknown-values.ts';
import type { NotMeasured } from '../position-fix/fix-sample.ts';

/** Why a position counts as no fix; `said` is null when there is no position at all. */
export interface MethodRefusal {
  said: NotMeasured | null;
}

/** How servers word the quality of a fix that is none. */
const TEXTS = new Map<unknown, NotMeasured | null>([
  ['no GPS', null],
  ['Error', null],
  ['Estimated (DR) mode', 'estimated'],
  ['Manual input', 'manual'],
  ['Manual Input', 'manual'],
  ['Simulator mode', 'simulated'],
  ['Simulate mode', 'simulated'],
]);

/** The words of servers that give a text for each satellite system. */
const WORDS = new Map<unknown, NotMeasured | null>([
  ['Estimated', 'estimated'],
  ['Manual', 'manual'],
  ['Simulator', 'simulated'],
  ['No Valid Fix', null],
]);

/** The worst first. */
const PRECEDENCE = ['simulated', 'manual', 'estimated'] as const;

/** Null for a method that gives fixes, and for one that is not known. */
export function signalKMethodRefusal(method: unknown): MethodRefusal | null {
  if (typeof method === 'string') {
    const said = TEXTS.get(method);
    return said === undefined ? null : { said };
  }
  const texts = Object.values(membersOf(method)).filter((member) => typeof member === 'string');
  // One system with a fix is enough.
  if (texts.length === 0 || texts.some((text) => !WORDS.has(text))) return null;
  const told = texts.map((text) => WORDS.get(text));
  return { said: PRECEDENCE.find((said) => told.includes(said)) ?? null };
}
