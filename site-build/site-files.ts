import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { type Plugin, type ResolvedConfig, runnerImport } from 'vite';
import { noteInput } from './client-inputs.ts';
import { findCredential } from './find-credential.ts';
import { readNotes } from './generate-blog.ts';

/** The program in which notes are written: what loads here can change the site's repository. */
const EDITOR = 'node_modules/@sveltia/cms/dist/sveltia-cms.js';
const EDITOR_SHA256 = '2fc783907e1a4a70783f155cc28435c70b8f79792f2aab75e787984e84aa413a';

/** Writes the files that machines read, and refuses a build that would publish a secret. */
export function siteFiles(): Plugin {
  let config: ResolvedConfig;
  return {
    name: 'site-files',
    apply: 'build',
    configResolved(resolved) {
      config = resolved;
    },
    async generateBundle() {
      const inRoot = (path: string) => join(config.root, path);
      const source = inRoot('site-build/site-files/index.ts');
      const { module, dependencies } = await runnerImport<typeof import('./site-files/index.ts')>(
        source,
        { configFile: false, root: config.root, envPrefix: config.envPrefix },
      );
      for (const file of [source, ...dependencies]) noteInput(resolve(config.root, file));
      const notes = readNotes(inRoot('content/blog'), config.publicDir);
      const files = module.siteFiles(
        notes.map(({ entry }) => entry),
        new Date(),
      );
      for (const [fileName, text] of Object.entries(files)) {
        this.emitFile({ type: 'asset', fileName, source: text });
      }
      if (!files['admin/config.yml']) return;
      const page = inRoot('content/admin/index.html');
      noteInput(page);
      this.emitFile({ type: 'asset', fileName: 'admin/index.html', source: readFileSync(page) });
      this.emitFile({
        type: 'asset',
        fileName: 'admin/sveltia-cms.js',
        source: readEditor(inRoot(EDITOR)),
      });
    },
    writeBundle({ dir }) {
      if (!dir) return;
      for (const name of readdirSync(dir, { recursive: true, encoding: 'utf8' })) {
        if (!/\.(js|css|json|html|txt|xml|yml|svg)$/.test(name)) continue;
        const found = findCredential(readFileSync(join(dir, name), 'utf8'));
        if (found) throw new Error(`${name} holds ${found}, which everybody could read there.`);
      }
    },
  };
}

function readEditor(file: string): Buffer {
  const program = readFileSync(file);
  if (createHash('sha256').update(program).digest('hex') !== EDITOR_SHA256) {
    throw new Error(
      `${EDITOR} isn't the release that was looked at. Read its changes, then pin it.`,
    );
  }
  return program;
}
