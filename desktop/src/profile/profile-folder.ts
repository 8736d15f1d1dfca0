import type { Shell } from '../../shell/shell.ts';
import { processTable } from '../sessions/process-table.ts';
import { describePredecessor, settlePredecessors, UPDATE_SUCCESSOR_ENV } from './predecessor.ts';
import {
  describeOutcome,
  profileDirs,
  profileFiles,
  type SettledProfile,
  settleProfile,
} from './profile-home.ts';

/**
 * Puts the profile folder in order before this copy takes it: earlier copies that never ended are
 * ended, and a profile that strayed comes home. One that the user named is left where it is, and has
 * no outcome.
 */
export function settleProfileFolder({ application, session }: Shell): SettledProfile | null {
  const chosen = application.arguments.some((word) => /^--user-data-dir(=|$)/.test(word));
  const data = application.folder('application-data');
  const profiles = chosen ? [application.folder('profile')] : profileDirs(data);
  for (const report of settlePredecessors(
    profiles,
    processTable,
    process.env,
    session.storageLockIn,
  ))
    console.log(`[update] ${describePredecessor(report)}`);
  delete process.env[UPDATE_SUCCESSOR_ENV];
  if (chosen) return null;
  const holderOf = (profile: string) =>
    processTable.holdersOf(session.storageLockIn(profile)).find((pid) => pid !== process.pid);
  const settled = settleProfile(
    data,
    profileFiles((profile) => holderOf(profile) ?? null),
  );
  application.setProfileFolder(settled.userData);
  if (settled.outcome.kind !== 'home') console.log(`[profile] ${describeOutcome(settled.outcome)}`);
  return settled;
}
