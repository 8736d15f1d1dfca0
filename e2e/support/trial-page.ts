import { rmSync } from 'node:fs';
import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import type { Page } from 'playwright-core';
import { build } from 'vite';
import { PROJECT_ROOT } from '../../services/client-build.ts';
import { type Stack, startStack } from '../../services/stack.ts';

/**
 * Starts a site with services of its own and, under /trial/, a page of this folder that puts parts of
 * the client in a test's hands.
 */
export async function startTrialSite(page: string, port: number, dataDir: string): Promise<Stack> {
  rmSync(dataDir, { recursive: true, force: true });
  const outDir = siteFolderOf(dataDir);
  const chartsDir = join(PROJECT_ROOT, '.local');
  const stack = await startStack({ port, dataDir, chartsDir, outDir, log: () => {} });
  await buildTrialPage(page, stack, outDir);
  return stack;
}

export const siteFolderOf = (dataDir: string): string => join(dataDir, 'site');

/** Has a service fail on demand, or work again. */
export async function order(
  service: string,
  name: 'fault' | 'clear' | 'weather',
  input: object = {},
): Promise<void> {
  const answer = await fetch(`${service}/__control/${name}`, {
    method: 'POST',
    body: JSON.stringify(input),
  });
  if (!answer.ok) throw new Error(await answer.text());
}

async function buildTrialPage(name: string, stack: Stack, site: string): Promise<void> {
  const settings = {
    MIRL_SUPABASE_URL: stack.backendUrl,
    MIRL_SUPABASE_ANON_KEY: stack.anonKey,
    TILE_WORKER_BASE: stack.chartsUrl,
  };
  await build({
    configFile: false,
    root: join(PROJECT_ROOT, 'e2e', 'support', name),
    base: '/trial/',
    logLevel: 'error',
    plugins: [react()],
    define: Object.fromEntries(
      Object.entries(settings).map(([key, value]) => [
        `import.meta.env.${key}`,
        JSON.stringify(value),
      ]),
    ),
    worker: { format: 'es' },
    build: { outDir: join(site, 'trial'), emptyOutDir: true, chunkSizeWarningLimit: 5000 },
  });
}

/** Signs a new user in; answers the user's id. */
export async function signIn(page: Page): Promise<string> {
  await page.goto('/signin');
  await page.getByRole('button', { name: 'Continue with Apple' }).click();
  await page.getByLabel('Name').fill('Tess Tide');
  await page.getByLabel('Email').fill('tess@example.com');
  await page.getByRole('button', { name: 'Continue', exact: true }).click();
  await page.getByRole('heading', { name: 'Your account' }).waitFor();
  return page.evaluate(() => {
    const kept = Object.keys(localStorage).find((key) => key.startsWith('dudariva.auth'));
    return JSON.parse(localStorage.getItem(kept ?? '') ?? '{}').user.id;
  });
}
