import { randomUUID } from 'node:crypto';
import { cpSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import type { Page } from 'playwright-core';
import { build } from 'vite';
import { type Stack, startStack } from '../../services/stack.ts';
import { PROJECT_ROOT } from '../../src/node/project-root.ts';

/** Pages of this folder that put parts of the client in a test's hands, and where a site has them. */
const TRIAL_PAGES = { 'chart-page': 'trial', 'tiles-page': 'trial-tiles' } as const;

/** Starts a site with services of its own and an empty database, and builds its client and its trial pages. */
export async function startTrialSite(port: number, dataDir: string): Promise<Stack> {
  // The keys stay, and with them the client's build.
  for (const old of ['backend/database', 'mail']) {
    rmSync(join(dataDir, old), { recursive: true, force: true });
  }
  const outDir = siteFolderOf(dataDir);
  const chartsDir = join(PROJECT_ROOT, '.local');
  const stack = await startStack({ port, dataDir, chartsDir, outDir, log: () => {} });
  await Promise.all(
    Object.entries(TRIAL_PAGES).map(([page, place]) => buildTrialPage(page, place, stack, outDir)),
  );
  return stack;
}

/** Starts one more site with services of its own, for a test that breaks them: a copy, not a build. */
export async function startSiteLike(
  original: { siteUrl: string; dataDir: string },
  port: number,
  dataDir: string,
): Promise<Stack> {
  rmSync(dataDir, { recursive: true, force: true });
  // The client was built with the public key that belongs to this one.
  cpSync(keyOf(original.dataDir), keyOf(dataDir));
  return startStack({
    port,
    dataDir,
    chartsDir: join(PROJECT_ROOT, '.local'),
    log: () => {},
    outDir: siteFolderOf(dataDir),
    provideClient: async ({ outDir }) => {
      cpSync(siteFolderOf(original.dataDir), outDir, { recursive: true });
      moveSite(outDir, Number(new URL(original.siteUrl).port), port);
    },
  });
}

export const siteFolderOf = (dataDir: string): string => join(dataDir, 'site');

const keyOf = (dataDir: string): string => join(dataDir, 'backend', 'signing-key');

/** Has a built client ask the services of another site: they take the four ports from the site's on. */
function moveSite(folder: string, from: number, to: number): void {
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    if (!/\.(js|html|json)$/.test(name)) continue;
    const file = join(folder, name);
    const text = readFileSync(file, 'utf8');
    const moved = text.replace(/\blocalhost:(\d+)/g, (address, port) =>
      port >= from && port < from + 4 ? `localhost:${port - from + to}` : address,
    );
    if (moved !== text) writeFileSync(file, moved);
  }
}

/** Has a service fail on demand, or work again. */
export async function order(
  service: string,
  name: 'fault' | 'clear' | 'weather' | 'letter-pause' | 'token-life' | 'pack' | 'sql',
  input: object = {},
): Promise<unknown> {
  const answer = await fetch(`${service}/__control/${name}`, {
    method: 'POST',
    body: JSON.stringify(input),
  });
  if (!answer.ok) throw new Error(await answer.text());
  return answer.json();
}

async function buildTrialPage(
  name: string,
  place: string,
  stack: Stack,
  site: string,
): Promise<void> {
  const settings = {
    MIRL_SUPABASE_URL: stack.backendUrl,
    MIRL_SUPABASE_ANON_KEY: stack.anonKey,
    TILE_WORKER_BASE: stack.chartsUrl,
  };
  await build({
    configFile: false,
    root: join(PROJECT_ROOT, 'e2e', 'support', name),
    base: `/${place}/`,
    logLevel: 'error',
    plugins: [react()],
    define: Object.fromEntries(
      Object.entries(settings).map(([key, value]) => [
        `import.meta.env.${key}`,
        JSON.stringify(value),
      ]),
    ),
    worker: { format: 'es' },
    build: { outDir: join(site, place), emptyOutDir: true, chunkSizeWarningLimit: 5000 },
  });
}

/** Signs a new user in, whose settings no other test changes; answers the user's id. */
export async function signIn(page: Page): Promise<string> {
  await page.goto('/signin');
  await page.getByRole('button', { name: 'Continue with Apple' }).click();
  await page.getByLabel('Name').fill('Tess Tide');
  await page.getByLabel('Email').fill(`tess-${randomUUID()}@example.com`);
  await page.getByRole('button', { name: 'Continue', exact: true }).click();
  await page.getByRole('heading', { name: 'Your account', exact: true }).waitFor();
  return page.evaluate(() => {
    const kept = Object.keys(localStorage).find((key) => key.startsWith('dudariva.auth'));
    return JSON.parse(localStorage.getItem(kept ?? '') ?? '{}').user.id;
  });
}
