/** What a style variable comes to at a place on the page: canvases and maps know none. */
export function tokenColour(token: string, place: HTMLElement): string {
  const probe = document.createElement('i');
  probe.style.color = `var(${token})`;
  place.append(probe);
  const { color } = getComputedStyle(probe);
  probe.remove();
  return color;
}
