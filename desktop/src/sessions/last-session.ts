import { isRecord, parseJson } from '../../../src/lib/unknown-values.ts';

export const SESSION_FILE = 'session.json';

/** A file in the log folder while a copy runs. Found at a launch, it means one never quit. */
export interface SessionMark {
  pid: number;
  version: string;
  /** When the session began, in the form of the log's time stamps. */
  startedAt: string;
  bootId: string | null;
}

export function readMark(text: string | null): SessionMark | null {
  const mark = parseJson(text);
  if (!isRecord(mark)) return null;
  const { pid, version, startedAt, bootId } = mark;
  if (typeof pid !== 'number' || !Number.isInteger(pid) || pid <= 0) return null;
  if (typeof version !== 'string' || typeof startedAt !== 'string') return null;
  const boot = typeof bootId === 'string' && /^[\da-f]{32}$/.test(bootId) ? bootId : null;
  return { pid, version, startedAt, bootId: boot };
}

export const writeMark = ({ pid, version, startedAt, bootId }: SessionMark): string =>
  JSON.stringify({ pid, version, startedAt, bootId });

/** How the session that left a mark ended. */
export function describePrevious(
  mark: SessionMark | null,
  now: { pid: number; bootId: string | null; isAlive: (pid: number) => boolean },
  lastLine: string | null,
): string | null {
  if (!mark) return null;
  const who = `the previous session (pid ${mark.pid}, ${mark.version}, started ${mark.startedAt})`;
  // After a restart of the machine its number may belong to any program.
  const restarted = mark.bootId !== null && now.bootId !== null && mark.bootId !== now.bootId;
  if (!restarted && mark.pid !== now.pid && now.isAlive(mark.pid))
    return `${who} has not quit and is still running`;
  const left = lastLine === null ? 'it left no line in this log' : `its last line: ${lastLine}`;
  return `${who} ended WITHOUT A QUIT — no will-quit ran; ${left}`;
}

/** A process that refuses the question lives too. */
export function pidIsAlive(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (failure) {
    return (failure as NodeJS.ErrnoException).code === 'EPERM';
  }
}
