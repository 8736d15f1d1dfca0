/**
 * Whether the page may draw with the graphics card now. A browser whose graphics have failed several
 * times gives a page none for a while, and doesn't say when that is over.
 */
export function hasGraphics(): boolean {
  const context = document.createElement('canvas').getContext('webgl2');
  // There are only a few of them for all pages together.
  context?.getExtension('WEBGL_lose_context')?.loseContext();
  return context !== null;
}
