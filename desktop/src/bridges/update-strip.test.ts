// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createUpdateStrip, STRIP_ID } from './update-strip.ts';

/**
 * The fraction of 1.7, the percent of 99.9, the repeated "cancel" and the id "format" don't come
 * out as sent: the first test expects scaleX(1), "99" and just the buttons Cancel and Later.
 */
const VIEW = {
  phase: 'downloading',
  headline: 'Downloading',
  detail: '',
  tone: 'calm',
  valueText: '',
  bar: { kind: 'determinate', fraction: 1.7, percent: 99.9 },
  actions: [{ id: 'cancel' }, { id: 'cancel', label: 'x' }, { id: 'format' }, { id: 'later' }],
};
const MOVING = { ...VIEW, phase: 'starting', bar: { kind: 'indeterminate', moving: true } };

beforeEach(() => {
  // Only intervals are faked, so the sweep moves when a test says so while other timers run in
  // real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
});
afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

const host = () => document.getElementById(STRIP_ID);
/**
 * Queries on the document don't enter a shadow root, so parts are sought through the host.
 */
const part = (name: string) => host()?.shadowRoot?.querySelector<HTMLElement>(`[part=${name}]`);
const buttons = () => Array.from(host()?.shadowRoot?.querySelectorAll('button') ?? []);

it('draws what fits, and keeps what it shows when a view does not', () => {
  const { render } = createUpdateStrip(document, { onAction: () => {} });
  render(VIEW);
  // Neither this view nor the next, with its NaN, may change a thing, so the headline must not
  // become "x".
  render({ ...VIEW, headline: 'x', phase: 'unheard of' });
  render({
    ...VIEW,
    headline: 'x',
    bar: { kind: 'determinate', fraction: Number.NaN, percent: 1 },
  });
  expect(part('headline')?.textContent).toBe('Downloading');
  expect(buttons().map(({ textContent }) => textContent)).toEqual(['Cancel', 'Later']);
  expect(part('track')?.getAttribute('aria-valuenow')).toBe('99');
  expect(part('fill')?.style.transform).toBe('scaleX(1)');
});

it('hears people alone, and goes away when it is put away', () => {
  const onAction = vi.fn();
  let isPerson = false;
  // A scripted `click()` has `isTrusted` false, so the test supplies its own `trusted`, which is
  // asked at each click.
  const { render } = createUpdateStrip(document, { onAction, trusted: () => isPerson });
  render(VIEW);
  buttons()[0]?.click();
  expect(onAction).not.toHaveBeenCalled();
  isPerson = true;
  buttons()[0]?.click();
  expect(host()).not.toBeNull();
  expect(document.documentElement.style.getPropertyValue('--mirl-inset-top')).not.toBe('');
  // "later" closes the strip and "cancel" doesn't, so the host and the page's inset go only now.
  buttons()[1]?.click();
  expect(onAction.mock.calls).toEqual([['cancel'], ['later']]);
  expect(host()).toBeNull();
  expect(document.documentElement.style.getPropertyValue('--mirl-inset-top')).toBe('');
});

it('changes with the steps of a moving bar, and comes again to a page that threw it away', () => {
  const { render } = createUpdateStrip(document, { onAction: () => {} });
  render(MOVING);
  render({ ...MOVING, headline: 'never seen' });
  // One view can wait at a time, so this one replaces "never seen" before the next step.
  render(VIEW);
  expect(host()?.dataset.phase).toBe('starting');
  // One step draws the waiting view, whose determinate bar ends the interval and leaves no timer.
  vi.advanceTimersByTime(334);
  expect(host()?.dataset.phase).toBe('downloading');
  expect(vi.getTimerCount()).toBe(0);
  document.body.replaceChildren();
  render(VIEW);
  expect(part('headline')?.textContent).toBe('Downloading');
});

it('wears the colours of the page', async () => {
  const page = document.createElement('div');
  page.className = 'theme-standard chart-dusk other';
  document.body.append(page);
  createUpdateStrip(document, { onAction: () => {} }).render(VIEW);
  expect(host()?.className).toBe('theme-standard chart-dusk');
  page.className = 'theme-rednight chart-night';
  // Mutation observers report after the running code, so the new classes have to be awaited.
  await vi.waitFor(() => expect(host()?.className).toBe('theme-rednight chart-night'));
});
