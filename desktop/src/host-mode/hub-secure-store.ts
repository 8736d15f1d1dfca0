import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** The small files that hold what the boat's server must remember, sealed where the system can. */

const MAGIC = Buffer.from('ZAVOSS1', 'ascii');
const ENCRYPTED = 0x45;
const PLAIN = 0x50;

/** From the weakest to the strongest. */
export const FILE_PROTECTIONS = ['none', 'obfuscated', 'os'] as const;
export type FileProtection = (typeof FILE_PROTECTIONS)[number];

/** The operating system's protected storage for texts. */
export interface ProtectedStorage {
  isAvailable(): boolean;
  seal(text: string): Uint8Array;
  /** Throws while the text can't be read, as with a keyring that is still locked. */
  unseal(bytes: Uint8Array): string;
  /** Only hides the text: Linux without a keyring. */
  isBasicText(): boolean;
}

export interface FileIo {
  /** Null when the file can't be read for any reason. */
  read(path: string): Uint8Array | null;
  write(path: string, bytes: Uint8Array): void;
  rename(from: string, to: string): void;
}

export interface SecureFile {
  path: string;
  load(): string | null;
  save(text: string): void;
  protection(): FileProtection;
  /** It holds a sealed text that can't be opened now, and may be later. */
  isLocked(): boolean;
}

export function secureFile(
  path: string,
  { storage, io }: { storage: ProtectedStorage; io: FileIo },
): SecureFile {
  const isSealing = () => {
    try {
      return storage.isAvailable();
    } catch {
      return false;
    }
  };
  const open = (): { kind: 'none' | 'locked' } | { kind: 'text'; text: string } => {
    const bytes = Buffer.from(io.read(path) ?? []);
    if (bytes.length <= MAGIC.length || !bytes.subarray(0, MAGIC.length).equals(MAGIC)) {
      return { kind: 'none' };
    }
    const body = bytes.subarray(MAGIC.length + 1);
    if (bytes[MAGIC.length] === PLAIN) return { kind: 'text', text: body.toString('utf8') };
    if (bytes[MAGIC.length] !== ENCRYPTED) return { kind: 'none' };
    try {
      return { kind: 'text', text: storage.unseal(body) };
    } catch {
      return { kind: 'locked' };
    }
  };
  return {
    path,
    load() {
      const opened = open();
      return opened.kind === 'text' ? opened.text : null;
    },
    isLocked: () => open().kind === 'locked',
    save(text) {
      const isSealed = isSealing();
      const body = isSealed ? storage.seal(text) : Buffer.from(text);
      io.write(path, Buffer.concat([MAGIC, Buffer.of(isSealed ? ENCRYPTED : PLAIN), body]));
    },
    protection() {
      if (!isSealing()) return 'none';
      return storage.isBasicText() ? 'obfuscated' : 'os';
    },
  };
}

/** Only their owner can read these files. A power cut leaves the earlier file or the new one. */
export const hostFileIo: FileIo = {
  read(path) {
    try {
      return readFileSync(path);
    } catch {
      return null;
    }
  },
  write(path, bytes) {
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
    const unfinished = `${path}.${process.pid}.tmp`;
    writeFileSync(unfinished, bytes, { mode: 0o600, flush: true });
    renameSync(unfinished, path);
  },
  rename(from, to) {
    mkdirSync(dirname(to), { recursive: true, mode: 0o700 });
    renameSync(from, to);
  },
};
