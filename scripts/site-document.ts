import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { type HtmlTagDescriptor, type Plugin, type ResolvedConfig, runnerImport } from 'vite';
import { noteInput } from './client-inputs.ts';

type DocumentModule = typeof import('../src/site/shell/site-document.ts');

/** Fills the client's document with the settings of this build, and stamps the build. */
export function siteDocument(): Plugin {
  let config: ResolvedConfig;
  let document: DocumentModule;
  let sha: string | null = null;

  const appBanner = () => {
    const id = document.appStoreId();
    return id && `app-id=${id}`;
  };

  return {
    name: 'site-document',
    configResolved(resolved) {
      config = resolved;
    },
    async buildStart() {
      if (config.command === 'build' && !config.env.SITE_ORIGIN) {
        throw new Error('Set SITE_ORIGIN to the address that the site is served from.');
      }
      sha = revision(config.root);
      const source = join(config.root, 'src/site/shell/site-document.ts');
      const { module, dependencies } = await runnerImport<DocumentModule>(source, {
        configFile: false,
        root: config.root,
        envPrefix: config.envPrefix,
      });
      document = module;
      for (const file of [source, ...dependencies]) noteInput(resolve(config.root, file));
    },
    transformIndexHtml: {
      order: 'pre',
      handler: (html) => ({
        html: document.fillSiteDocument(html, (path) => existsSync(join(config.publicDir, path))),
        tags: [
          meta('twitter:site', document.xAccount()),
          meta('build-sha', sha),
          meta('apple-itunes-app', appBanner()),
        ].flat(),
      }),
    },
    generateBundle() {
      this.emitFile({
        type: 'asset',
        fileName: 'build.json',
        source: JSON.stringify({ ...(sha && { sha }), builtAt: new Date().toISOString() }),
      });
    },
  };
}

const meta = (name: string, content: string | null): HtmlTagDescriptor[] =>
  content ? [{ tag: 'meta', attrs: { name, content }, injectTo: 'head' }] : [];

/** The commit that is being built; a copy without its history has none. */
function revision(root: string): string | null {
  try {
    const asked = execFileSync('git', ['rev-parse', 'HEAD'], { cwd: root, stdio: 'pipe' });
    return asked.toString().trim();
  } catch {
    return null;
  }
}
