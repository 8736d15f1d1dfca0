/*
 * Turns what codesign or the AppImage check reports into one verdict with three values: true,
 * false, or null when the question stays open. The `why` is filled where there is something
 * particular to say; when it is null, the update policy uses its general wording.
 */
import type { Runner } from '../launchers/run-helper.ts';
import type { AppImageVerdict } from './appimage-signature.ts';
import type { TrustVerdict } from './windows-publisher.ts';

const CODESIGN_MS = 20_000;

/** The application's folder that a program of macOS lies in. */
export const bundleOf = (execPath: string): string =>
  execPath.replace(/\/Contents\/MacOS\/[^/]+$/, '');

export async function macVerdict(execPath: string, run: Runner): Promise<TrustVerdict> {
  // The bundle is checked, not the program in it: /Applications/A.app/Contents/MacOS/A becomes
  // /Applications/A.app. A path without that ending goes to codesign unchanged.
  const words = ['--verify', '--strict', bundleOf(execPath)];
  const { ok, errors } = await run('codesign', words, { timeoutMs: CODESIGN_MS });
  return { signed: interpretCodesign(ok, errors), why: null };
}

/** Null for a complaint that leaves it open. */
export function interpretCodesign(ok: boolean, errors: string): boolean | null {
  if (ok) return true;
  // Failure alone is no proof of a missing signature: without one of these phrases, in either case
  // of letters, the answer is null.
  return /not signed|invalid signature|code object is not signed/i.test(errors) ? false : null;
}

/** `verdict`: of the AppImage that runs, or null when none does. */
export function interpretLinux(verdict: AppImageVerdict | null): TrustVerdict {
  switch (verdict?.kind) {
    case 'signed':
      return { signed: true, why: null };
    case 'unsigned':
      return { signed: false, why: null };
    case 'rejected':
      return {
        signed: false,
        why: `this AppImage's signature is not trusted — ${verdict.detail} — so it cannot verify its successor`,
      };
    case 'unverifiable':
      return {
        signed: null,
        why: `the AppImage signature could not be checked — ${verdict.detail}; an unknown signature is treated as absent`,
      };
    // A null verdict has no kind, so it lands here.
    case undefined:
      return {
        signed: null,
        why: 'this build is not running as an AppImage, the one package format that can verify and replace itself',
      };
  }
}
