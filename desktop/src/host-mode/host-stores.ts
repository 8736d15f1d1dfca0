import { join } from 'node:path';
import {
  type FileIo,
  type ProtectedStorage,
  type SecureFile,
  secureFile,
} from './hub-secure-store.ts';

const NAMES = {
  identity: 'identity.bin',
  devices: 'devices.bin',
  approvals: 'networks.bin',
} as const;
/** Within the folder of the state files. */
const WAITING = 'locked';

/** What makes this computer the Host that paired phones know. Each is worth little without the others. */
export type HostStores = Record<keyof typeof NAMES, SecureFile>;

/** Stands in on systems that can't keep secrets. */
export const NO_STORAGE: ProtectedStorage = {
  isAvailable: () => false,
  isBasicText: () => false,
  seal: (text) => Buffer.from(text),
  unseal() {
    throw new Error('this system keeps no secrets');
  },
};

/**
 * Opens the state files of a folder. Those that are still locked, as with a keyring that opens after
 * the application, are set aside together, and taken back together as soon as they can be read.
 * Until then the Host has another identity, which is kept in plain files: a start must never find both
 * locked.
 */
export function openHostStores(
  folder: string,
  { storage, io }: { storage: ProtectedStorage; io: FileIo },
): HostStores {
  const filesIn = (place: string, sealing = storage): HostStores => {
    const file = (name: string) => secureFile(join(place, name), { storage: sealing, io });
    const { identity, devices, approvals } = NAMES;
    return { identity: file(identity), devices: file(devices), approvals: file(approvals) };
  };
  const files = filesIn(folder);
  const waiting = filesIn(join(folder, WAITING), NO_STORAGE);
  const exists = ({ path }: SecureFile) => io.read(path) !== null;
  const pairs = [
    [files.identity, waiting.identity],
    [files.devices, waiting.devices],
    [files.approvals, waiting.approvals],
  ] as const;
  const all = [files, filesIn(join(folder, WAITING))].flatMap((set) => Object.values(set));
  if (!all.some((file) => file.isLocked())) {
    for (const [file, kept] of pairs) if (exists(kept)) io.rename(kept.path, file.path);
    return files;
  }
  for (const [file, kept] of pairs) {
    if (exists(kept)) continue;
    if (exists(file)) io.rename(file.path, kept.path);
    // So that taking the others back leaves nothing of the identity between.
    else kept.save('');
  }
  return filesIn(folder, NO_STORAGE);
}
