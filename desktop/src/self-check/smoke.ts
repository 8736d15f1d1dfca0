/*
 * Opens the application's pages one after the other, reports what each shows and ends with one
 * verdict. All checks write into the same Findings: say prints at once, while fail is kept for the
 * end, so one broken page doesn't hide the next. The first three checks share the main window with
 * the client loaded in it, and the first-run check then leads that window elsewhere, so their
 * order matters. Only an exception cuts the run short, and it too becomes a failure in the
 * verdict.
 */
import { existsSync } from 'node:fs';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { isRecord, listOf } from '../../../src/lib/unknown-values.ts';
import type { ShellPage, ShellWindow } from '../../shell/shell.ts';
import {
  CLIENT_PATH,
  EXPECT_CHART_ENV,
  isReadyToJudge,
  isSurfaceProbe,
  judgeSurface,
  ORIGIN,
  pageOf,
  SIGNIN_PATH,
  SURFACE_PROBE,
  type Surface,
  type SurfaceProbe,
  surfaceOf,
  wantsChart,
} from '../pages/client-surfaces.ts';
import { WELCOME_MARKER, WELCOME_PATH } from '../pages/welcome.ts';
import { describeProfile, type ProfileInUse, profileProblems } from '../profile/profile-check.ts';
import { Findings } from './findings.ts';
import {
  checkOwnWindow,
  HOST_WINDOW,
  INSTRUMENTS_WINDOW,
  type OwnWindow,
} from './own-window-check.ts';
import { has, isStyled, type Must, missingOf, offers, says } from './page-musts.ts';

/**
 * The longest wait for the client to be ready, for the welcome page to be left, and the pause
 * between two looks.
 */
const RENDER_MS = 30_000;
const LEAVE_MS = 20_000;
const LOOK_MS = 250;

export interface SmokeSurroundings {
  window: ShellWindow;
  profile: ProfileInUse;
  /**
   * Functions and not windows, so each window is opened only when its turn comes; checkOwnWindow
   * closes it.
   */
  openInstruments: () => ShellWindow;
  openHost: () => ShellWindow;
}

/**
 * Looks at every page of the application as a person would: the client, the first-run page, the other
 * windows. Collects what is wrong, and answers the exit code.
 */
export async function runSmoke(around: SmokeSurroundings): Promise<number> {
  const findings = new Findings();
  try {
    await checkClient(findings, around);
    // Reads through the bridge of the page that checkClient has loaded, so it can't come first.
    await checkBasemap(findings, around.window.page);
    // Must come before checkFirstRun, or the picture would show what follows the welcome page and
    // not the client.
    await keepPicture(findings, around.window.page);
    await checkFirstRun(findings, around);
    await checkWindow(findings, 'instruments', INSTRUMENTS_WINDOW, around.openInstruments);
    await checkWindow(findings, 'host window', HOST_WINDOW, around.openHost);
  } catch (failure) {
    // The checks after the one that threw are skipped, but what was found before is still told
    // below.
    findings.fail(`the run could not go on: ${failureMessage(failure)}`);
  }
  return findings.conclude('SMOKE');
}

const SURFACE_NAMES: Record<Surface, string> = {
  chart: 'the chart',
  signin: 'the sign-in gate',
  unknown: 'NOT A CLIENT SURFACE',
};

/**
 * Loads the client, waits until it can be judged and reports it. Whether the chart is required or
 * the sign-in gate will do comes from the environment.
 */
async function checkClient(findings: Findings, { window, profile }: SmokeSurroundings) {
  const { page } = window;
  const expectChart = wantsChart(process.env[EXPECT_CHART_ENV]);
  const errors: string[] = [];
  // Listens before the load starts, so that errors from the page's first scripts count too. Each
  // one fails the run.
  const end = page.on('console', ({ level, text }) => {
    if (level === 'error') errors.push(text);
  });
  await page.load(ORIGIN + CLIENT_PATH);
  const probe = await waitForRender(page, expectChart);
  end();

  const { path, title, credit, authDisabled } = probe;
  const surface = surfaceOf(path);
  const onChart = surface === 'chart';
  findings.fail(...judgeSurface(probe, expectChart));
  findings.fail(...errors.map((text) => `console error: ${text}`));
  // The chart and the other pages word the statement differently, so the one that belongs to this
  // surface is reported.
  const disclaimer = onChart ? probe.disclaimerChart : probe.disclaimerProse;
  findings.say('path', `${path}   (${SURFACE_NAMES[surface]})`);
  findings.say('sign-in', authDisabled ? 'DISABLED — build has no mirl env' : 'available');
  findings.say('title', title);
  findings.say('mounted', `${probe.mounted}`);
  findings.say('non-SOLAS line', disclaimer ? 'present' : 'MISSING');
  // An empty credit is a fault only on the chart; elsewhere there is none to expect.
  findings.say('HO credit', onChart ? credit || 'MISSING' : 'n/a — no chart on this surface');
  findings.say('console errors', `${errors.length}`);
  findings.say('profile', describeProfile(profile));
  findings.fail(...profileProblems(profile));
  console.log(`  ${chartAssertions(onChart, expectChart, path)}`);
}

/**
 * States plainly whether the chart was judged at all, so that a run which passed on the sign-in
 * gate isn't taken for one that saw the chart.
 */
function chartAssertions(onChart: boolean, expectChart: boolean, path: string): string {
  if (onChart)
    return "chart assertions RAN — invariant 1 in the chart's wording, and the HO credit";
  return expectChart
    ? `chart assertions DID NOT RUN — required by ${EXPECT_CHART_ENV}, so this run FAILS`
    : `chart assertions NOT EXERCISED — this run judged ${path}. Set ${EXPECT_CHART_ENV}=1 on a release run to require the chart.`;
}

/** The page as it is once there is something to judge, or when the time is over. */
async function waitForRender(page: ShellPage, expectChart: boolean): Promise<SurfaceProbe> {
  // Looks before it checks the time, so at least one probe is taken. When the time is over the
  // last probe is returned as it is, and judgeSurface names what it lacks.
  for (const until = Date.now() + RENDER_MS; ; await sleep(LOOK_MS)) {
    const probe = await page.run(SURFACE_PROBE);
    // Thrown and not noted as a finding, which ends the whole run: the caller needs a probe to go
    // on.
    if (!isSurfaceProbe(probe)) throw new Error('the chart page does not answer');
    if (isReadyToJudge(probe, expectChart) || Date.now() > until) return probe;
  }
}

async function checkBasemap(findings: Findings, page: ShellPage): Promise<void> {
  // Reads just the first 8 bytes: seven for the magic word, the eighth for the version. A failed
  // read gives no bytes, hence an empty magic and version 0, and its code goes into the message.
  const probe = await page.run(`(async () => {
    const basemap = globalThis.zuruDevivor?.basemap;
    if (!basemap) return null;
    const [size, head] = [await basemap.size(), await basemap.readRange(0, 8)];
    const [...bytes] = head.value ?? [];
    return {
      size: size.value, version: bytes[7] ?? 0, error: size.code ?? head.code ?? '',
      magic: String.fromCharCode(...bytes.slice(0, 7)),
    };
  })()`);
  // Null means that the bridge offers no basemap, which is told apart from a file that is there
  // but unfit.
  if (!isRecord(probe)) {
    findings.fail(
      'embedded basemap: window.zuruDevivor.basemap is absent — this build ships no offline world, so an app opened with no internet draws nothing',
    );
  } else if (probe.magic !== 'PMTiles' || probe.version !== 3) {
    const error = probe.error === '' ? '' : `, ${probe.error}`;
    findings.fail(
      `embedded basemap: the shipped file is not a PMTiles v3 archive (magic "${probe.magic}", version ${probe.version}${error}) — the renderer will refuse it`,
    );
  }
  findings.say(
    'world basemap',
    isRecord(probe) && probe.magic === 'PMTiles'
      ? `PMTiles v${probe.version}, ${probe.size} B, readable through the bridge`
      : 'MISSING or unreadable',
  );
}

async function keepPicture(findings: Findings, page: ShellPage): Promise<void> {
  // Without this variable no picture is taken. A file of the same name is overwritten.
  const file = process.env.ZAVO_SMOKE_PNG;
  if (!file) return;
  await writeFile(file, await page.capture());
  findings.say('screenshot', file);
}

const FIRST_RUN_MUSTS: readonly Must[] = [
  [says('SOLAS-compliant'), 'the non-SOLAS disclaimer is not on the welcome screen'],
  [says('no GPS receiver'), 'the welcome screen no longer says the machine has no GPS receiver'],
  [has('allow'), 'the location button is missing'],
  [has('continue'), 'the continue button is missing'],
  [isStyled, 'welcome.css, or a stylesheet beside it, did not load — the screen renders unstyled'],
  ...['complete', 'openLocationSettings'].map((name): Must => {
    // Each operation is asked for by its full path, so the message names exactly the one that is
    // absent.
    const operation = `zuruDevivor.welcome.${name}`;
    return [offers(operation), `window.${operation} is not a function`];
  }),
];

/**
 * Judges the welcome page, then presses Continue and checks both effects: the marker on disk and
 * the way to the client. The profile's own marker is put back afterwards.
 */
async function checkFirstRun(findings: Findings, { window, profile }: SmokeSurroundings) {
  const { page } = window;
  await page.load(ORIGIN + WELCOME_PATH);
  const missing = await page.run(missingOf(FIRST_RUN_MUSTS));
  const failures = listOf(missing).map(String);

  const marker = join(profile.folder, WELCOME_MARKER);
  // There is none on a new profile.
  const kept = await readFile(marker).catch(() => null);
  // Removed first, so that a marker found later can only have been written after this point.
  await rm(marker, { force: true });
  // The page that is left can't answer.
  await page.run(`document.getElementById('continue')?.click()`).catch(() => {});
  // Waited for before the disk is looked at, because the click returns nothing that tells when its
  // work is done.
  const path = await waitForPathAway(page, WELCOME_PATH);
  // Must be read before the marker is restored below, which would make it exist in any case.
  const wrote = existsSync(marker);
  // Leaves the profile as it was: the old content returns, even if it was empty, and a profile
  // without a marker loses the one just written.
  await (kept ? writeFile(marker, kept) : rm(marker, { force: true }));

  if (!wrote)
    failures.push(
      'pressing Continue did not write the welcome-seen marker — every launch would land on the welcome screen again',
    );
  // The chart and the sign-in gate both count as arriving; which of them comes isn't judged here.
  if (surfaceOf(path) === 'unknown')
    failures.push(
      `pressing Continue left the window on ${path}, not the client (${CLIENT_PATH}) or its sign-in gate (${SIGNIN_PATH})`,
    );
  findings.fail(...failures.map((words) => `first run: ${words}`));
  findings.say('first-run screen', failures.length === 0 ? 'ok' : 'BROKEN');
  findings.say('Continue button', `wrote the marker: ${wrote}, went to ${path}`);
}

/** Where the page is once it has left a path, or when the time is over. */
async function waitForPathAway(page: ShellPage, path: string): Promise<string> {
  // Looks at least once, and after LEAVE_MS answers the path it was to leave, which the caller
  // then reports.
  for (const until = Date.now() + LEAVE_MS; ; await sleep(LOOK_MS)) {
    const now = pageOf(page.address);
    if (now !== path || Date.now() > until) return now;
  }
}

/**
 * The quoted summary is the window's own headline, or empty if it never rendered one. The failures
 * already carry the window's name.
 */
async function checkWindow(
  findings: Findings,
  label: string,
  check: OwnWindow,
  open: () => ShellWindow,
): Promise<void> {
  const { failures, summary } = await checkOwnWindow(check, open());
  findings.fail(...failures);
  findings.say(label, `${failures.length === 0 ? 'ok' : 'BROKEN'} — "${summary}"`);
}
