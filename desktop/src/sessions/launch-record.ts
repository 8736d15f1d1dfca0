import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { release, type } from 'node:os';
import { join } from 'node:path';
import type { Application } from '../../shell/shell.ts';
import { LOG_FILE, LOG_PREVIOUS } from '../log/app-log.ts';
import { lastLineIn, lastLineOf, readTail, writerOf } from '../log/log-tail.ts';
import { localStamp } from '../log/log-text.ts';
import { logSafeArgs } from '../pages/join-link.ts';
import { CLOCK_POLL_MS, ClockWatch } from './clock-watch.ts';
import { describePrevious, readMark, SESSION_FILE, writeMark } from './last-session.ts';
import {
  clockIsSynchronised,
  describeBootChange,
  describeMachine,
  lastLoggedBootId,
  type Machine,
  type MachineFacts,
  readBootId,
  readClockSync,
  relateToBoot,
  thisMachine,
} from './machine-facts.ts';
import { readThrottled } from './power-supply.ts';
import { processTable } from './process-table.ts';

/** What the log says about the session before this one. */
interface PreviousSession {
  sentence: string | null;
  lastLine: string | null;
  bootId: string | null;
}

export interface Launch {
  logDir: string;
  version: string;
  packaged: boolean;
  /** A self-check run leaves no mark and reads none. */
  harness?: boolean;
  arguments: readonly string[];
  /** Names and versions of what runs the core and draws the pages. */
  engines: readonly string[];
  environment: NodeJS.ProcessEnv;
  machine?: Machine;
}

/**
 * The first lines of a launch: how the last one ended, whether the machine itself restarted, and
 * whether the times in the log can be trusted. Boats are switched off at the breaker.
 */
export function recordLaunch(launch: Launch): void {
  const machine = launch.machine ?? thisMachine;
  const bootId = readBootId(machine);
  const previous = launch.harness ? null : readPreviousSession(launch.logDir, bootId);
  for (const line of describeLaunch(launch)) console.log(`[launch] ${line}`);
  if (previous) markThisSession(launch, previous, bootId);
  const uptimeMs = uptimeOf(machine);
  recordMachine(machine, previous, { bootId, uptimeMs, at: Date.now() }).catch((failure) =>
    console.log(`[launch] machine facts: ${failure}`),
  );
  void readThrottled(machine).then((sentence) => {
    if (sentence !== null) console.log(`[launch] ${sentence}`);
  });
}

/** One line for each step on the way out, so that a log shows how far a quit came. */
export function recordQuitPaths(
  application: Pick<Application, 'on'>,
  logDir: string,
  harness = false,
): void {
  application.on('quit-begins', () => console.log('[quit] before-quit'));
  application.on('every-window-closed', () => console.log('[quit] every window is closed'));
  application.on('before-end', () => {
    console.log('[quit] will-quit');
    if (!harness) removeOwnMark(join(logDir, SESSION_FILE));
  });
  application.on('quit', ({ code }) => console.log(`[quit] quit, exit code ${code}`));
  process.on('exit', (code) => console.log(`[quit] process exit ${code}`));
}

export function readPreviousSession(logDir: string, bootId: string | null): PreviousSession {
  const tail = readTail(join(logDir, LOG_FILE));
  let older: string | null = null;
  /** In the log, else in the one before it, which is read only then. */
  const find = <Found>(look: (text: string) => Found | null): Found | null => {
    const found = look(tail);
    if (found !== null) return found;
    older ??= readTail(join(logDir, LOG_PREVIOUS));
    return look(older);
  };
  const mark = readMark(textOf(join(logDir, SESSION_FILE)));
  const notOwn = (line: string) => writerOf(line) !== process.pid;
  const lastLine = !mark
    ? find((text) => lastLineIn(text, notOwn))
    : mark.pid === process.pid
      ? null
      : find((text) => lastLineOf(text, mark.pid));
  return {
    sentence: describePrevious(
      mark,
      { pid: process.pid, bootId, isAlive: processTable.isAlive },
      lastLine,
    ),
    lastLine,
    bootId: mark?.bootId ?? find(lastLoggedBootId),
  };
}

function describeLaunch(launch: Launch): string[] {
  const { version, packaged, harness, environment, engines } = launch;
  const how = `${packaged ? '' : ' (unpackaged)'}${harness ? ', harness run' : ''}`;
  const { XDG_SESSION_TYPE, WAYLAND_DISPLAY, DISPLAY, APPIMAGE } = environment;
  return [
    `DUDAriva ${version}${how} · ${[...engines, process.arch].join(', ')} · ${type()} ${release()}`,
    `args: ${logSafeArgs(launch.arguments) || '(none)'}`,
    `display: session ${XDG_SESSION_TYPE ?? '-'}, WAYLAND_DISPLAY ${WAYLAND_DISPLAY === undefined ? 'unset' : 'set'}, DISPLAY ${DISPLAY ?? 'unset'}${APPIMAGE === undefined ? '' : `, AppImage ${APPIMAGE}`}`,
  ];
}

function markThisSession(launch: Launch, previous: PreviousSession, bootId: string | null): void {
  if (previous.sentence !== null) console.log(`[launch] ${previous.sentence}`);
  const startedAt = localStamp(new Date());
  try {
    writeFileSync(
      join(launch.logDir, SESSION_FILE),
      writeMark({ pid: process.pid, version: launch.version, startedAt, bootId }),
      // Else a power cut soon after would take it along.
      { flush: true },
    );
  } catch (failure) {
    console.log(`[launch] could not write the session mark: ${failure}`);
  }
}

async function recordMachine(
  machine: Machine,
  previous: PreviousSession | null,
  known: Omit<MachineFacts, 'sync'>,
): Promise<void> {
  const facts = { ...known, sync: await readClockSync(machine) };
  const lines = [
    describeMachine(facts),
    previous && describeBootChange(previous.bootId, facts.bootId),
    previous && relateToBoot(previous.lastLine, facts),
  ];
  for (const line of lines) if (line !== null) console.log(`[launch] ${line}`);
  if (facts.sync && facts.sync.synced !== 'yes') watchClock(machine, facts);
}

function watchClock(machine: Machine, { at, uptimeMs }: MachineFacts): void {
  const watch = new ClockWatch({ now: at, uptimeMs });
  const timer = setInterval(() => {
    try {
      const synced = clockIsSynchronised(machine);
      const uptime = machine.uptimeMs();
      const sentence = watch.observe({ now: Date.now(), uptimeMs: uptime, synced });
      if (sentence !== null) console.log(`[clock] ${sentence}`);
    } catch {
      // A look that fails is left out; the next one may succeed.
    }
    if (watch.done) clearInterval(timer);
  }, CLOCK_POLL_MS);
  timer.unref();
}

function uptimeOf(machine: Machine): number {
  try {
    return machine.uptimeMs();
  } catch {
    return 0;
  }
}

function removeOwnMark(path: string): void {
  try {
    if (readMark(textOf(path))?.pid === process.pid) rmSync(path);
  } catch {
    // The next launch then says that this one never quit.
  }
}

function textOf(path: string): string | null {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return null;
  }
}
