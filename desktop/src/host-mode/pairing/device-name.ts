const MAX_DEVICE_NAME_BYTES = 64;

/** The name that a phone gives itself, fit to be shown; null when nothing is left of it. */
export function cleanDeviceName(name: string): string | null {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must go
  const shown = name.replace(/[\u0000-\u001f\u007f]/g, '').trim();
  let cut = '';
  for (const character of shown) {
    if (Buffer.byteLength(cut + character) > MAX_DEVICE_NAME_BYTES) break;
    cut += character;
  }
  return cut || null;
}
