/**
 * What a style variable comes to at a place on the page: canvases and maps know none. Some depend on
 * what the data attributes of an element say.
 */
export function tokenColour(
  token: string,
  place: HTMLElement,
  data: Readonly<Record<string, string>> = {},
): string {
  const probe = document.createElement('i');
  Object.assign(probe.dataset, data);
  probe.style.color = `var(${token})`;
  // A contrast theme of the system would answer its own colour for every token.
  probe.style.setProperty('forced-color-adjust', 'none');
  place.append(probe);
  const { color } = getComputedStyle(probe);
  probe.remove();
  return color;
}
