// @vitest-environment happy-dom
import { StrictMode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { Link, MemoryRouter, Route, Routes } from 'react-router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { SiteFunctionResult } from './common/zavo-fn.ts';
import { ConfirmSubscription, Unsubscribe, UnsubscribeMarketing } from './SubscriptionPages.tsx';

const sent: string[] = [];
/** By token: what the check answers, then what the action does. */
let answers: Record<string, unknown[]> = {};

vi.mock('./common/zavo-fn.ts', () => {
  const answer = (name: string, token: string): Promise<SiteFunctionResult> => {
    sent.push(`${name} ${token}`);
    const next = answers[token]?.shift();
    if (next instanceof Promise) return next;
    const data = (next ?? null) as SiteFunctionResult['data'];
    return Promise.resolve({
      ok: data !== null && !('refused' in data),
      data,
      transportFailed: !data,
    });
  };
  return {
    getSiteFunction: (name: string, { token }: { token: string }) => answer(`check ${name}`, token),
    postSiteFunction: (name: string, { token }: { token: string }) => answer(name, token),
  };
});

let place: HTMLElement;
let root: Root;
beforeEach(() => {
  sent.length = 0;
  place = document.body.appendChild(document.createElement('div'));
  root = createRoot(place);
});
afterEach(() => {
  root.unmount();
  place.remove();
});

const open = (address: string) =>
  root.render(
    <StrictMode>
      <MemoryRouter initialEntries={[address]}>
        <Link to="?token=other">other</Link>
        <Routes>
          <Route path="/confirm-subscription" element={<ConfirmSubscription />} />
          <Route path="/unsubscribe-marketing" element={<UnsubscribeMarketing />} />
          <Route path="/unsubscribe" element={<Unsubscribe />} />
        </Routes>
      </MemoryRouter>
    </StrictMode>,
  );
const says = (text: string) => vi.waitFor(() => expect(place.textContent).toContain(text));
const press = (name: string) =>
  vi.waitFor(() => {
    const targets = [...place.querySelectorAll<HTMLElement>('a, button')];
    targets.find(({ textContent }) => textContent === name)!.click();
  });

it.each([
  ['new', { success: true }, "You're subscribed", 'your email is confirmed'],
  ['old', { success: true, already_confirmed: true }, "You're subscribed", 'already confirmed'],
  ['used', { already_confirmed: true }, 'Confirming', 'invalid or has already been used'],
  ['refused', { success: true, refused: true }, 'Confirming', 'invalid or has already been used'],
  ['cut', undefined, 'Confirming', 'Something went wrong reaching us'],
])(
  'confirms by being opened, and spends its link once: %s',
  async (token, answer, heading, text) => {
    answers = { [token]: [answer] };
    open(`/confirm-subscription?token=${token}`);
    await says(text);
    expect(place.querySelector('h1')?.textContent).toBe(heading);
    expect(sent).toEqual([`confirm-marketing-subscription ${token}`]);
  },
);

it.each([
  ['/confirm-subscription', 'This confirmation link is invalid'],
  ['/unsubscribe-marketing?token=', 'This unsubscribe link is invalid'],
  ['/unsubscribe', 'This link is invalid or has expired'],
])('sends nothing for %s', async (address, text) => {
  open(address);
  await says(text);
  expect(sent).toEqual([]);
});

it.each([
  [[{ valid: true }, { success: true }], 'Done — your preferences are updated.'],
  [[{ valid: true }, { success: true, already_unsubscribed: true }], 'Already updated.'],
  [[{ valid: true }, { valid: true }], 'Something went wrong. Please try again shortly.'],
])('acts only when the button is pressed: %j', async ([check, action], text) => {
  // Each check is made twice by a page that is drawn twice.
  answers = { t: [check, check, action] };
  open('/unsubscribe?token=t');
  await says('Stop receiving this kind of email');
  expect(sent.every((call) => call.startsWith('check'))).toBe(true);
  await press('Unsubscribe');
  await says(text);
});

it('believes the newest link only', async () => {
  let answerLate = (_answer: SiteFunctionResult) => {};
  const late = new Promise<SiteFunctionResult>((resolve) => {
    answerLate = resolve;
  });
  const already = { refused: true, already_unsubscribed: true };
  answers = { slow: [late, late], other: [already, already] };
  open('/unsubscribe-marketing?token=slow');
  await says('Checking your link…');
  await press('other');
  await says('You were already unsubscribed.');
  answerLate({ ok: true, data: { valid: true }, transportFailed: false });
  await late;
  await new Promise((resolve) => setTimeout(resolve));
  expect(place.textContent).toContain('You were already unsubscribed.');
});
