const USUAL_PX = 16;

/** How much larger than usual the user has set the browser's letters; all that is given in rem grows along. */
export function textScale(): number {
  const rem = Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
  return rem > 0 ? rem / USUAL_PX : 1;
}
