import { execFileSync } from 'node:child_process';
import { join, resolve } from 'node:path';
import { type HtmlTagDescriptor, type Plugin, type ResolvedConfig, runnerImport } from 'vite';
import { noteInput } from './client-inputs.ts';

type DocumentModule = typeof import('../src/site/site-frame/site-document.ts');

/** Without a default that could be true: who the site speaks for, and where they can be reached. */
const NEEDED = {
  SITE_ORIGIN: 'the address that the site is served from',
  SITE_PRODUCTION_ORIGIN: 'the one address that search engines may index',
  SITE_MAKER_NAME: 'who makes it',
  SITE_COUNTRY: 'the country that they are based in',
  SITE_LAW: 'whose law the terms name',
  SITE_CONTACT_EMAIL: 'the address for mail in general',
  SITE_SECURITY_EMAIL: 'the address for security reports',
  SITE_PRIVACY_EMAIL: 'the address for privacy requests',
  SITE_LEGAL_EMAIL: 'the address for legal mail',
};

/** Ends a build that lacks a setting: a policy that names an example's address would be worse than none. */
export function needSettings(env: Record<string, string | undefined>): void {
  const missing = Object.entries(NEEDED).filter(
    ([name]) => !env[name]?.trim() && (name === 'SITE_ORIGIN' || env.SITE_KIND !== 'local'),
  );
  // Without it nobody could sign in, and only they would notice.
  if (env.MIRL_SUPABASE_URL?.trim() && !env.MIRL_SUPABASE_ANON_KEY?.trim()) {
    missing.push(['MIRL_SUPABASE_ANON_KEY', 'the public key of the backend in MIRL_SUPABASE_URL']);
  }
  const faults = missing.map(([name, what]) => `The setting ${name} is missing: ${what}.`);
  for (const name of ['SITE_ORIGIN', 'SITE_PRODUCTION_ORIGIN']) {
    const address = env[name]?.trim();
    // In a folder of another site no page would find its files.
    if (address && !/^https?:\/\/[^/?#]+\/*$/.test(address)) {
      faults.push(`${name} must be "https://" and a host of the site's own, not ${address}`);
    }
  }
  if (faults.length > 0) throw new Error(faults.join('\n'));
}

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
      if (config.command === 'build') needSettings(config.env);
      sha = revision(config.root);
      const source = join(config.root, 'src/site/site-frame/site-document.ts');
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
        html: document.fillSiteDocument(html),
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
