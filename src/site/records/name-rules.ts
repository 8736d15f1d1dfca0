export const NAME_MAX = 60;

/** The name of a mark or route as it is stored; an empty answer means no name at all. */
export function normaliseName(text: string): string {
  const name = withoutUnseen(text);
  return codePoints(name) <= NAME_MAX ? name : cutToWholeSigns(name);
}

/** Without what nobody sees, or what has the rest run backwards. */
export const withoutUnseen = (text: string): string => text.replace(/[\p{Cc}\p{Cf}]/gu, '').trim();

/** Never cuts a letter from its accent, or a family of emoji apart. */
function cutToWholeSigns(name: string): string {
  let kept = '';
  let length = 0;
  for (const sign of signsOf(name)) {
    length += codePoints(sign);
    if (length > NAME_MAX) break;
    kept += sign;
  }
  return kept || [...name].slice(0, NAME_MAX).join('');
}

/** The characters that a reader counts, each whole. */
export function signsOf(text: string): string[] {
  if (typeof Intl.Segmenter === 'function') {
    return Array.from(new Intl.Segmenter().segment(text), ({ segment }) => segment);
  }
  const FLAG = '[\\u{1F1E6}-\\u{1F1FF}]';
  return text.match(new RegExp(`(?:${FLAG}{2}|[^])[\\p{M}\\u{1F3FB}-\\u{1F3FF}]*`, 'gu')) ?? [];
}

const codePoints = (text: string): number => [...text].length;

/** The first UTF-16 units of a text, never half of an emoji: the backend refuses such a text. */
export function cutText(text: string, maxUnits: number): string {
  const cut = text.slice(0, maxUnits);
  return /[\uD800-\uDBFF]$/.test(cut) && cut.length < text.length ? cut.slice(0, -1) : cut;
}
