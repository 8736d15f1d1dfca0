const NAMED = /^<\?xml[^>]*\sencoding\s*=\s*["']([^"']+)["']/i;

/**
 * The text of an XML file. Most are UTF-8 whatever they say; else the file's own word counts, and an old
 * Western encoding where that makes no sense either.
 */
export function decodeXml(bytes: Uint8Array): string {
  const [first, second] = bytes;
  const isWide = (first === 0xfe && second === 0xff) || (first === 0xff && second === 0xfe);
  const head = new TextDecoder('windows-1252').decode(bytes.subarray(0, 200));
  const named = NAMED.exec(head)?.[1] ?? 'utf-8';
  for (const encoding of isWide ? [first === 0xfe ? 'utf-16be' : 'utf-16le'] : ['utf-8', named]) {
    try {
      return new TextDecoder(encoding, { fatal: true }).decode(bytes);
    } catch {
      // The bytes are no text in this encoding; the next one is tried.
    }
  }
  return new TextDecoder('windows-1252').decode(bytes);
}
