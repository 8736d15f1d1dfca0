import {
  describeOutcome,
  liveHolder,
  type ProfileOutcome,
  profileFiles,
  type SettledProfile,
} from './profile-home.ts';

/** The profile folder in use, and how this launch came to it: null when the user named it. */
export interface ProfileInUse {
  folder: string;
  settled: SettledProfile | null;
}

export const describeProfile = ({ folder, settled }: ProfileInUse): string =>
  `${folder}  (${settled ? describeOutcome(settled.outcome) : '--user-data-dir'})`;

/** What is wrong with the folder that this launch keeps its data in. */
export function profileProblems({ folder, settled }: ProfileInUse): string[] {
  const outcome: ProfileOutcome = settled?.outcome ?? { kind: 'home' };
  // Windows keeps the lock in memory, and no file tells of it.
  const held =
    process.platform === 'win32' ||
    liveHolder(
      folder,
      profileFiles(() => null),
    ) !== null;
  const faults: [found: boolean, words: string][] = [
    [
      !held,
      `this run holds no single-instance lock in ${folder} — the lock and the profile are in different directories, as in versions that named the profile only after they had locked it`,
    ],
    [
      settled !== null && settled.userData !== folder,
      `the app is on ${folder} but this launch settled on ${settled?.userData}`,
    ],
    [outcome.kind === 'move-failed', describeOutcome(outcome)],
  ];
  return faults.filter(([found]) => found).map(([, words]) => `profile: ${words}`);
}
