import { basename, extname, posix } from 'node:path';
import { fileInside, type OwnFile, ownPage } from '../../shell/own-pages.ts';
import type { PageAnswer, PageRequest } from '../../shell/shell.ts';

const SHELL_PREFIX = '/_desktop/';
const PICTURES = '/shots/';
const NOT_FOUND: PageAnswer = { status: 404, body: 'not found' };

export interface PageFolders {
  /** The web client's build. */
  site: string;
  /** The desktop's own pages, under "/_desktop/". */
  shell: string;
  /** The public site, which has the pictures that a package leaves out. */
  publicSite?: string | undefined;
}

/** Answers every request to the application's own origin. */
export function pageFiles(folders: PageFolders, policy: string, packaged: boolean) {
  return async function handleRequest(request: PageRequest): Promise<PageAnswer> {
    const { pathname } = new URL(request.address);
    const path = pathname === '/' ? '/index.html' : pathname;
    if (path.startsWith(SHELL_PREFIX)) {
      const file = await ownPage(path.slice(SHELL_PREFIX.length - 1), folders.shell);
      return file === null ? NOT_FOUND : respond(file);
    }
    const file = await fileInside(folders.site, path);
    if (file !== null) return respond(file);
    if (path.startsWith(PICTURES)) return (await publicPicture(path)) ?? NOT_FOUND;
    if (extname(posix.basename(path)) !== '') return NOT_FOUND;
    // Any other path is a route of the client.
    const index = await fileInside(folders.site, '/index.html');
    if (index !== null) return respond(index);
    return {
      status: 500,
      headers: { 'content-type': 'text/html; charset=utf-8' },
      body: missingBuildPage(folders.site, packaged),
    };
  };

  async function publicPicture(path: string): Promise<PageAnswer | null> {
    if (!folders.publicSite) return null;
    const answer = await fetch(folders.publicSite + path).catch(() => null);
    const type = answer?.headers.get('content-type') ?? '';
    if (!answer?.ok || !type.startsWith('image/')) return null;
    return respond({ type, body: Buffer.from(await answer.arrayBuffer()) });
  }

  function respond({ type, body }: OwnFile): PageAnswer {
    return {
      status: 200,
      headers: {
        'content-type': type,
        'content-security-policy': policy,
        'x-content-type-options': 'nosniff',
      },
      body,
    };
  }
}

function missingBuildPage(siteFolder: string, packaged: boolean): string {
  const why = packaged
    ? '<p>This is a fault in the build, not in anything you did — the application was packaged without its chart renderer, so there is nothing for it to show. It cannot be repaired from here; please report it.</p>'
    : '<p>ZURUdevivor renders the existing public build rather than a copy of it, so there is nothing to show until that build exists. From the repository root:</p><pre>npm run desktop</pre>';
  const escaped = (text: string) => text.replace(/[&<]/g, (sign) => `&#${sign.charCodeAt(0)};`);
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>No renderer build</title>
<style>
  html { color-scheme: dark; background: #0b1220; color: #d7dee8; font: 16px/1.5 system-ui, sans-serif }
  body { max-width: 40rem; margin: 15vh auto; padding: 0 1.5rem }
  h1 { font-size: 1.5rem }
</style>
<h1>There is no <code>${escaped(basename(siteFolder))}/</code> to load.</h1>
${why}
<p>Expected at <code>${escaped(siteFolder)}</code>.</p>
</html>
`;
}
