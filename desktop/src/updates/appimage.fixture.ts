import { KEY_SECTION, SIGNATURE_SECTION } from './appimage-signature.ts';

const HEADER_BYTES = 64;
const SIGNATURE_BYTES = 1024;
const KEY_BYTES = 512;

export interface AppImageParts {
  /** What the file holds beside its runtime; it makes one release differ from another. */
  payload: string;
  signature?: string;
  key?: string;
}

/**
 * A small file of the form that releases have: the same parts always give the same bytes, so a
 * signature made once fits for good.
 */
export function appImage({ payload, signature = '', key = '' }: AppImageParts): Buffer {
  const names = Buffer.from(`\0.shstrtab\0${SIGNATURE_SECTION}\0${KEY_SECTION}\0`, 'latin1');
  const nameAt = (name: string) => names.indexOf(`\0${name}\0`, 0, 'latin1') + 1;
  const sections: { name: string; data: Buffer }[] = [
    { name: '.shstrtab', data: names },
    { name: SIGNATURE_SECTION, data: padded(signature, SIGNATURE_BYTES) },
    { name: KEY_SECTION, data: padded(key, KEY_BYTES) },
  ];
  const table = Buffer.alloc((sections.length + 1) * HEADER_BYTES);
  let offset = HEADER_BYTES + table.length;
  for (const [index, { name, data }] of sections.entries()) {
    const at = (index + 1) * HEADER_BYTES;
    table.writeUInt32LE(nameAt(name), at);
    table.writeBigUInt64LE(BigInt(offset), at + 24);
    table.writeBigUInt64LE(BigInt(data.length), at + 32);
    offset += data.length;
  }
  const header = Buffer.alloc(HEADER_BYTES);
  header.write('\x7fELF\x02\x01\x01\0AI\x02', 'latin1');
  header.writeBigUInt64LE(BigInt(HEADER_BYTES), 40);
  header.writeUInt16LE(HEADER_BYTES, 58);
  header.writeUInt16LE(sections.length + 1, 60);
  header.writeUInt16LE(1, 62);
  return Buffer.concat([header, table, ...sections.map(({ data }) => data), Buffer.from(payload)]);
}

const padded = (text: string, size: number): Buffer => {
  const data = Buffer.alloc(size);
  data.write(text, 'latin1');
  return data;
};
