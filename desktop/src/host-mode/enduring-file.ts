import { basename } from 'node:path';
import { describeCause } from './host-state.ts';
import type { SecureFile } from './hub-secure-store.ts';

export interface EnduringFile extends SecureFile {
  /** What was saved last is lost with this run, unless the disk takes it before. */
  isUnsaved(): boolean;
  /** Writes what the disk has refused. */
  tryAgain(): void;
}

/** What is saved holds for this run also when the disk refuses it: a full one takes no phone away. */
export function enduringFile(file: SecureFile, log: (line: string) => void): EnduringFile {
  let refused: string | null = null;
  const save = (text: string) => {
    const isFirst = refused === null;
    refused = text;
    try {
      file.save(text);
      refused = null;
    } catch (failure) {
      if (isFirst) log(`${basename(file.path)} could not be saved: ${describeCause(failure)}`);
    }
  };
  return {
    ...file,
    load: () => refused ?? file.load(),
    save,
    isUnsaved: () => refused !== null,
    tryAgain() {
      if (refused !== null) save(refused);
    },
  };
}
