/*
 * Describes the application's windows beside the chart's and checks that each shows what it must.
 * A window's needs are pairs of a script and a complaint, which are joined into one probe and run
 * inside the page again and again until its headline has words or the time is over. The last
 * answer decides, and the caller gets the failures together with the headline.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { INSTRUMENTS } from '../../../src/instruments/window/instruments-words.ts';
import { isRecord, listOf } from '../../../src/lib/unknown-values.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import { NOT_FOR_NAVIGATION } from '../host-mode/hub-words.ts';
import { isStyled, type Must, missingOf, offers, says } from './page-musts.ts';

/**
 * The longest wait for a headline, with a look every LOOK_MS.
 */
const RENDER_MS = 15_000;
const LOOK_MS = 200;

/** A window of the application beside the chart's, and what it must show. */
export interface OwnWindow {
  name: string;
  /**
   * Compared with location.pathname, so it has no origin and no query.
   */
  path: string;
  /** The id of the element that says how things stand. */
  headline: string;
  musts: readonly Must[];
}

/**
 * Two needs in one: the window has its own bridge with this operation, and the client's bridge is
 * absent from it.
 */
const bridgeOf = (object: string, operation: string): Must[] => [
  [
    offers(`${object}.${operation}`),
    `window.${object} is missing — the window's bridge script did not load`,
  ],
  [
    `typeof globalThis.zuruDevivor === 'undefined'`,
    "window.zuruDevivor is there — the window has the client's bridge and must get only its own",
  ],
];

export const INSTRUMENTS_WINDOW: OwnWindow = {
  name: 'instruments',
  path: '/_desktop/instruments.html',
  headline: 'banner-headline',
  musts: [
    [says(INSTRUMENTS.notEcdis), 'the non-SOLAS statement is not in the window'],
    [says(INSTRUMENTS.unauthenticated), 'the unauthenticated-feed statement is missing'],
    [
      isStyled,
      'instruments.css, or a stylesheet beside it, did not load — the window renders unstyled',
    ],
    ...bridgeOf('zavoInstruments', 'subscribe'),
  ],
};

export const HOST_WINDOW: OwnWindow = {
  name: 'host',
  path: '/_desktop/host.html',
  headline: 'banner-title',
  musts: [
    [
      `document.getElementById('not-for-navigation')?.textContent === '${NOT_FOR_NAVIGATION}'`,
      'the non-SOLAS line is not in the window',
    ],
    [isStyled, 'host.css, or a stylesheet beside it, did not load — the window renders unstyled'],
    ...bridgeOf('zavoHost', 'view'),
    [
      `document.getElementById('test-build')?.hidden !== false`,
      'a RELEASE build shows the TEST BUILD note',
    ],
  ],
};

/** Waits until the window shows a state, judges it, and closes it again. */
export async function checkOwnWindow(
  { name, path, headline, musts }: OwnWindow,
  window: ShellWindow,
): Promise<{ failures: string[]; summary: string }> {
  // One expression that answers everything in a single look, so path, gaps and headline belong to
  // the same moment.
  const probe = `({ path: location.pathname, missing: ${missingOf(musts)},
    headline: document.getElementById('${headline}')?.textContent.trim() ?? '' })`;
  // Stands if no look ever gets a usable answer.
  let failures = ['the page did not load'];
  let summary = '';
  for (const until = Date.now() + RENDER_MS; Date.now() < until; await sleep(LOOK_MS)) {
    // The page may still be loading.
    const found = await window.page.run(probe).catch(() => null);
    // A failed or odd answer leaves the findings of the look before untouched.
    if (!isRecord(found)) continue;
    summary = String(found.headline);
    // Replaced at each look and not added to, so what was missing while the page was still
    // rendering doesn't count in the end.
    failures = [
      ...(found.path === path ? [] : [`window is on ${found.path}`]),
      ...listOf(found.missing).map(String),
      ...(summary === '' ? ['the page never rendered a state'] : []),
    ];
    // Words in the headline end the waiting even if something else is missing; those gaps are then
    // reported.
    if (summary !== '') break;
  }
  // The window is closed whether or not it passed.
  window.close();
  return { failures: failures.map((words) => `${name}: ${words}`), summary };
}
