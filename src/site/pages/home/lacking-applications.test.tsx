// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { renderToStaticMarkup } from 'react-dom/server';
import { MemoryRouter } from 'react-router';
import { afterEach, expect, it, vi } from 'vitest';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

afterEach(() => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  vi.resetModules();
});

it.each([
  { listing: 'https://store.example/app', start: 'https://store.example/app', badges: 4 },
  { listing: '', start: '/signup', badges: 0 },
])('leads an iPhone to $start with the listing "$listing"', async ({ listing, start, badges }) => {
  vi.stubEnv('APP_STORE_URL', listing);
  vi.stubGlobal('navigator', {
    userAgent: 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X) Safari/605.1.15',
    maxTouchPoints: 5,
  });
  const { HomeHero } = await import('./HomeHero.tsx');
  const page = document.createElement('div');
  const root = createRoot(page);
  await act(async () =>
    root.render(
      <MemoryRouter>
        <HomeHero />
      </MemoryRouter>,
    ),
  );
  const link = [...page.querySelectorAll('a')].find((one) => one.textContent?.startsWith('Start'));
  expect(link?.getAttribute('href')).toBe(start);
  expect(page.querySelectorAll('[data-store-badge]')).toHaveLength(badges);
  await act(async () => root.unmount());
});

it('claims no API on a site without a developer platform', async () => {
  const pages = await Promise.all([
    import('../About.tsx'),
    import('../DataSources.tsx'),
    import('../Philosophy.tsx'),
    import('../Trust.tsx'),
  ]);
  const { HasScreenContext } = await import('../../ui/has-screen.ts');
  for (const { default: Page } of pages) {
    const text = renderToStaticMarkup(
      <MemoryRouter>
        <HasScreenContext value={(to) => to !== '/developers'}>
          <Page />
        </HasScreenContext>
      </MemoryRouter>,
    );
    expect(/.{0,40}\bAPI\b/.exec(text)).toBeNull();
  }
});
