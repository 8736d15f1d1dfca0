import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin, ResolvedConfig } from 'vite';

/** Names the file that receives the list of everything that the client's build was made from. */
export const INPUTS_FILE = 'CLIENT_INPUTS_FILE';

const inputs = new Set<string>();

export const noteInput = (file: string): void => void inputs.add(file);

export const inputsSoFar = (): readonly string[] => [...inputs];

/** Notes the modules of a build; the client's workers are builds of their own. */
export function noteInputs(): Plugin {
  return {
    name: 'note-inputs',
    generateBundle() {
      for (const id of this.getModuleIds()) inputs.add(id);
    },
  };
}

/** Writes down what all builds of this run were made from. */
export function writeInputs(): Plugin {
  let config: ResolvedConfig;
  return {
    ...noteInputs(),
    name: 'write-inputs',
    apply: 'build',
    configResolved(resolved) {
      config = resolved;
    },
    closeBundle() {
      const listFile = process.env[INPUTS_FILE];
      if (!listFile) return;
      const files = readdirSync(config.publicDir, { recursive: true, withFileTypes: true })
        .filter((entry) => entry.isFile())
        .map((entry) => join(entry.parentPath, entry.name));
      const modules = [...inputs]
        .map((id) => id.replace(/\?.*$/, ''))
        .filter((id) => id.startsWith(config.root) && !id.includes('/node_modules/'));
      const all = new Set([...modules, ...files, ...config.configFileDependencies]);
      writeFileSync(listFile, JSON.stringify([...all]));
    },
  };
}
