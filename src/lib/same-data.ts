import { isRecord } from './unknown-values.ts';

/** Whether two values as JSON knows them say the same. */
export function isSameData(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a)) {
    if (!Array.isArray(b) || a.length !== b.length) return false;
    for (let index = 0; index < a.length; index += 1) {
      if (!isSameData(a[index], b[index])) return false;
    }
    return true;
  }
  if (!isRecord(a) || !isRecord(b)) return false;
  for (const name in a) if (!isSameData(a[name], b[name])) return false;
  for (const name in b) if (b[name] !== undefined && a[name] === undefined) return false;
  return true;
}
