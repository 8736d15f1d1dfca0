// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { CommandBlock } from './CommandBlock.tsx';
import { EarlyAccessForm } from './EarlyAccess.tsx';

// Tells React that updates are run through act here. Without it, React warns about each use of
// act.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * Calls of vi.mock are moved above the imports, so whatever their factories use has to be hoisted
 * with them. The settings are one shared object, which lets a test change the key in place.
 */
const { settings, send } = vi.hoisted(() => ({
  settings: { captchaSiteKey: 'key', captchaScript: 'https://captcha.example/api.js' },
  send: vi.fn(),
}));
vi.mock('../../build-settings.ts', () => ({ BUILD_SETTINGS: settings }));
vi.mock('./site-functions.ts', () => ({ SITE_FUNCTIONS_CONFIGURED: true, postSiteFunction: send }));

let place: HTMLElement;

beforeEach(() => {
  place = document.body.appendChild(document.createElement('div'));
  // A test may have emptied the key, and the object outlives it.
  settings.captchaSiteKey = 'key';
  send.mockReset();
});
afterEach(() => {
  // The captcha's script sits in the head, outside the body. Left there, its id would keep the
  // next test's form from adding one.
  for (const each of document.querySelectorAll('body > *, script')) each.remove();
  globalThis.turnstile = undefined;
  vi.useRealTimers();
});

const render = (page: React.ReactNode) => act(async () => createRoot(place).render(page));

/** Types the address as a user does, and sends the form. */
async function ask(email: string) {
  const input = place.querySelector('input')!;
  await act(async () => {
    // React puts a setter of its own on the input to notice changes. Assigning the value directly
    // would go through that setter, and the event after it would look like no change, so the
    // prototype's setter is called instead.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(input, email);
    input.dispatchEvent(new Event('input', { bubbles: true }));
  });
  await act(async () => {
    place.querySelector('form')!.dispatchEvent(new Event('submit', { bubbles: true }));
  });
}

const provesHuman = () => {
  // Stands in for the captcha service and hands over its token during render, so the form's wait
  // for a token ends without any timer.
  globalThis.turnstile = {
    render: vi.fn((_, { callback }) => {
      callback('token');
      return 'widget';
    }),
    remove: vi.fn(),
  };
};

it('shows no form that could not work', async () => {
  settings.captchaSiteKey = '';
  await render(<EarlyAccessForm />);
  expect(place.textContent).toBe('Early-access signup opens here shortly.');
  // Without a site key the script isn't fetched either.
  expect(document.querySelector('script')).toBeNull();
});

/**
 * An answer that did arrive, whatever it says. Only the first row below has none.
 */
const answer = (ok: boolean, data: object) => ({ ok, data, transportFailed: false });

it.each([
  ['no answer', { ok: false, data: null, transportFailed: true }, 'reach the server'],
  ['a reason', answer(false, { error: 'That address is full.' }), 'That address is full.'],
  ['a refusal', answer(true, { success: false }), "That didn't work. Please try again."],
  ['a success', answer(true, { success: true }), 'Check your inbox to confirm.'],
])('tells what came of it: %s', async (_, result, words) => {
  provesHuman();
  send.mockResolvedValue(result);
  await render(<EarlyAccessForm source="a-list" />);
  // Spaces alone are no address: nothing is sent, and the same form can still be used for the next
  // try.
  await ask('   ');
  expect(send).not.toHaveBeenCalled();
  await ask(' tess@example.com ');
  // The address goes out trimmed, together with the token from the captcha.
  const sent = { email: 'tess@example.com', source: 'a-list', turnstile_token: 'token' };
  expect(send).toHaveBeenCalledExactlyOnceWith('subscribe-marketing', sent);
  expect(place.textContent).toContain(words);
});

it('keeps the address when the captcha is missing, and fetches its script once', async () => {
  await render(
    <>
      <EarlyAccessForm />
      <EarlyAccessForm />
    </>,
  );
  // No captcha service is set up in this test, so asking for a token is rejected before anything
  // could be sent.
  await ask('tess@example.com');
  expect(place.textContent).toContain("The captcha didn't load.");
  expect(place.querySelector('input')?.value).toBe('tess@example.com');
  expect(document.querySelectorAll('script')).toHaveLength(1);
});

it('copies a command, selects it where that fails, and heeds the last press only', async () => {
  vi.useFakeTimers();
  // Each write stays open until the test settles it, so that answers can come in any order.
  const writes: { done(): void; failed(): void }[] = [];
  const write = () =>
    new Promise<void>((done, failed) => {
      writes.push({ done, failed: () => failed(new Error()) });
    });
  // Line breaks, indentation and quotes are there to show that the selected text is the command
  // exactly.
  const command = 'if true; then\n  echo "yes"\nfi';
  await render(
    <CommandBlock label="step 1, A test" writeClipboard={write}>
      {command}
    </CommandBlock>,
  );
  const button = place.querySelector('button')!;
  const note = () => place.querySelector('[aria-live]')!.textContent;
  const settle = (act_: () => void) => act(async () => act_());
  expect(button.getAttribute('aria-label')).toBe('Copy the commands for step 1, A test');
  await settle(() => button.click());
  await settle(() => button.click());
  // The second press fails first, then the first press succeeds late. That late success must not
  // replace the note, as it belongs to a press that no longer counts.
  await settle(() => writes[1]!.failed());
  await settle(() => writes[0]!.done());
  expect(note()).toBe('CLIPBOARD BLOCKED · TEXT SELECTED');
  expect(String(getSelection())).toBe(command);
  // The note of a failure stays, even after a minute, while "COPIED" is gone after 1600 ms below.
  await act(async () => vi.advanceTimersByTimeAsync(60_000));
  expect(note()).toContain('BLOCKED');
  // A new press clears the old note at once, before its own write has settled.
  await settle(() => button.click());
  expect(note()).toBe('');
  await settle(() => writes[2]!.done());
  expect(note()).toBe('COPIED');
  await act(async () => vi.advanceTimersByTimeAsync(1600));
  expect(note()).toBe('');
});
