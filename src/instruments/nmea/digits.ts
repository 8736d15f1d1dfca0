const POWERS_OF_TEN = Array.from({ length: 16 }, (_, power) => 10 ** power);

/**
 * The number written between two places of a text as digits, with or without a fraction; NaN for
 * anything else. Feeds read millions of these, so no text is made on the way.
 */
export function digitsBetween(text: string, start: number, end: number): number {
  let whole = 0;
  let point = end;
  for (let index = start; index < end; index += 1) {
    const digit = text.charCodeAt(index) - 48;
    if (digit >= 0 && digit <= 9) whole = whole * 10 + digit;
    else if (text[index] === '.' && point === end) point = index;
    else return Number.NaN;
  }
  const decimals = Math.max(0, end - point - 1);
  const digits = point - start + decimals;
  if (digits === 0) return Number.NaN;
  // So many digits fit a number exactly, and the division then rounds as Number() does.
  return digits <= 15 ? whole / POWERS_OF_TEN[decimals]! : Number(text.slice(start, end));
}
