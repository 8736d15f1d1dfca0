import { resolve } from 'node:path';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { linuxTarget } from '../../../src/node/desktop-entry.ts';
import { APP_LINK_SCHEME } from '../../../src/site/addresses/chart-address.ts';
import type { Application } from '../../shell/shell.ts';

const DEV_CLAIM_ENV = 'ZAVO_DEV_CLAIM_SCHEME';

const TAKEN = `${DEV_CLAIM_ENV}=1 — this dev process has taken dudariva:// from any installed DUDAriva.`;
const GIVE_BACK =
  process.platform === 'darwin'
    ? `Launch Services keeps that after this run. Restore with:
  /System/Library/Frameworks/CoreServices.framework/Versions/A/Frameworks/LaunchServices.framework/Versions/A/Support/lsregister -f /Applications/DUDAriva.app`
    : `The desktop keeps that after this run. Restore with:
  xdg-mime default dudariva.desktop x-scheme-handler/dudariva`;

export type SchemeClaim =
  { kind: 'packaged' } | { kind: 'dev-opt-in' } | { kind: 'skip'; why: string };

/**
 * Whether the application's links come to this copy from now on. One that runs from its source tree
 * would take them from the installed one, so a developer has to ask for it.
 */
export function decideSchemeClaim(
  packaged: boolean,
  env: NodeJS.ProcessEnv,
  argvLength: number,
): SchemeClaim {
  if (packaged) return { kind: 'packaged' };
  if (env[DEV_CLAIM_ENV] !== '1') return { kind: 'skip', why: `${DEV_CLAIM_ENV} is not 1` };
  // Without a second entry there is no `argv[1]` to register, and a link would start the bare
  // program with no application to run.
  return argvLength < 2
    ? { kind: 'skip', why: 'the command line names no application' }
    : { kind: 'dev-opt-in' };
}

export async function claimLinkScheme(application: Application): Promise<void> {
  const { argv, env, execPath } = process;
  const claim = decideSchemeClaim(application.packaged, env, argv.length);
  if (claim.kind === 'skip') return;
  try {
    if (!application.claimScheme) throw new Error('not on this system');
    // Made absolute, since a link may start the program from another folder. A packaged copy needs
    // no argument of its own.
    const own = claim.kind === 'dev-opt-in' ? [resolve(argv[1] ?? '')] : [];
    const target = linuxTarget(env, execPath);
    if (target.kind === 'refused') throw new Error(target.why);
    await application.claimScheme(APP_LINK_SCHEME, { program: target.path, arguments: own });
    // Comes after the awaited claim, so a claim that fails never prints how to undo it.
    if (claim.kind === 'dev-opt-in') console.warn(`[dudariva] ${TAKEN} ${GIVE_BACK}`);
  } catch (failure) {
    console.warn(
      `[dudariva] dudariva:// links do not come to this copy: ${failureMessage(failure)}`,
    );
  }
}
