// @vitest-environment happy-dom
import { act, StrictMode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ConfirmSubscription, Unsubscribe } from './SubscriptionPages.tsx';

/**
 * vi.mock is lifted above the imports, so the functions its factory uses must be hoisted as well,
 * or they would not be initialised yet.
 */
const { get, post } = vi.hoisted(() => ({ get: vi.fn(), post: vi.fn() }));
vi.mock('./common/site-functions.ts', () => ({ getSiteFunction: get, postSiteFunction: post }));

let root: Root;
let page: HTMLElement;
let router: ReturnType<typeof createMemoryRouter>;

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  page = document.body.appendChild(document.createElement('div'));
  root = createRoot(page);
});
afterEach(async () => {
  // Unmounting inside act lets the effects' cleanups finish before the container and the stubs go.
  await act(async () => root.unmount());
  page.remove();
  vi.unstubAllGlobals();
  // Clears recorded calls and queued answers. The page module's map of confirmations is not
  // cleared, so each test that confirms needs a token of its own.
  vi.resetAllMocks();
});

async function open(address: string) {
  router = createMemoryRouter(
    [
      { path: '/confirm-subscription', element: <ConfirmSubscription /> },
      { path: '/unsubscribe', element: <Unsubscribe /> },
    ],
    { initialEntries: [address] },
  );
  // StrictMode runs effects twice on mount in development, and that second run is what puts the
  // once-only rule to the test.
  await act(async () =>
    root.render(
      <StrictMode>
        <RouterProvider router={router} />
      </StrictMode>,
    ),
  );
}

function pending() {
  let resolve = (_: object) => {};
  // The executor runs synchronously, so the placeholder has been replaced by the real resolver
  // before the function returns.
  const promise = new Promise<object>((settle) => {
    resolve = settle;
  });
  return { promise, resolve };
}

const answer = (data: object) => ({ ok: true, data, transportFailed: false });

it('spends a confirming link once, however often the page is drawn', async () => {
  post.mockResolvedValueOnce(answer({ success: true })).mockResolvedValue(answer({}));
  await open('/confirm-subscription?token=a');
  expect(page.textContent).toContain("You're subscribed");
  expect(post.mock.calls).toEqual([['confirm-marketing-subscription', { token: 'a' }]]);
  // An empty token counts as invalid without a request, hence still one post below.
  await act(async () => router.navigate('/confirm-subscription?token='));
  expect(page.textContent).toContain('invalid or has already been used');
  expect(post).toHaveBeenCalledTimes(1);
});

it('asks before it takes anybody off, and once for a press; a late answer about another link is dropped', async () => {
  const late = pending();
  get.mockImplementation((_name, { token }) =>
    token === 'old' ? late.promise : Promise.resolve(answer({ valid: true })),
  );
  await open('/unsubscribe?token=old');
  expect(page.textContent).toContain('Checking your link…');
  await act(async () => router.navigate('/unsubscribe?token=new'));
  // By now the effect for "old" has been cleaned up, so its answer must not replace the question
  // shown for "new".
  await act(async () => late.resolve(answer({ already_unsubscribed: true })));
  expect(page.textContent).toContain('Stop receiving this kind of email from ZAVO?');
  expect(post).not.toHaveBeenCalled();

  const done = pending();
  post.mockReturnValue(done.promise);
  const button = page.querySelector('button')!;
  await act(async () => button.click());
  // The page stays in the valid state while busy, so this is still the same button element.
  expect([button.disabled, button.textContent]).toEqual([true, 'Updating…']);
  await act(async () => done.resolve(answer({ success: true })));
  expect(page.textContent).toContain('your preferences are updated');
});
