import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import type { Page } from 'playwright-core';
import { build } from 'vite';
import { PROJECT_ROOT } from '../../services/client-build.ts';
import type { Stack } from '../../services/stack.ts';

/** Puts a page of this folder, with parts of the client in a test's hands, under /trial/ of a site. */
export async function buildTrialPage(name: string, stack: Stack, site: string): Promise<void> {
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
