import type { ShellWindow } from '../../shell/shell.ts';
import type { DesktopFiles } from '../chart-store/files.ts';
import { runPositionProbe } from './position-probe.ts';
import { runSmoke, type SmokeSurroundings } from './smoke.ts';
import { runVerification } from './verify.ts';

/** A launch in which nobody sees a window: the application looks at itself, and ends with a verdict. */
export type SelfCheck = 'position' | 'smoke' | 'verify';

/** When several are asked for, the first of these runs. */
const SELF_CHECKS: readonly SelfCheck[] = ['position', 'smoke', 'verify'];

export const selfCheckIn = (argv: readonly string[]): SelfCheck | null =>
  SELF_CHECKS.find((check) => argv.includes(`--${check}`)) ?? null;

export const refusalOf = (profile: string): string =>
  `HARNESS REFUSED: another DUDAriva is running on ${profile}. Quit it (and any other --smoke/--verify/--position run) and try again — a harness that shares a profile with a running copy cannot read its session.`;

export interface SelfCheckSurroundings extends SmokeSurroundings {
  window: ShellWindow;
  files: DesktopFiles;
  /** The pretended store of chart packs. */
  packStore: string;
}

/** Answers the exit code. */
export function runSelfCheck(check: SelfCheck, around: SelfCheckSurroundings): Promise<number> {
  const { page } = around.window;
  switch (check) {
    case 'position':
      return runPositionProbe(page);
    case 'smoke':
      return runSmoke(around);
    case 'verify':
      return runVerification(page, around.files, around.packStore);
  }
}
