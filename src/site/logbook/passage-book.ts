import { hostPlatform } from '../sync/host-platform.ts';
import type { HostPlatform } from '../sync/platform.ts';
import type { PassageTuning } from './passage-model.ts';
import type { PassageBook } from './passage-recorder.ts';

/** The passages of an account on this device. What writes them is loaded once it is needed. */
export function passageBook(
  userId: string,
  tuning: PassageTuning,
  platform: HostPlatform = hostPlatform,
): PassageBook {
  let loading: Promise<typeof import('./passage-actions.ts')> | null = null;
  /** Kept, because a browser takes its time with an import even of what is there. */
  const actions = () => {
    loading ??= import('./passage-actions.ts').catch((failure) => {
      loading = null;
      throw failure;
    });
    return loading;
  };
  return {
    reopen: async (now) => (await actions()).resumeOpenPassage(platform, userId, now, tuning),
    load: async () => (await actions()).loadOpenPassage(platform, userId),
    start: async (now) => (await actions()).startLocalPassage(platform, userId, now),
    fix: async (point) => (await actions()).recordLocalFix(platform, userId, point, tuning),
    pause: async (now) => (await actions()).pauseLocalPassage(platform, userId, now),
    resume: async (now) => (await actions()).resumeLocalPassage(platform, userId, now),
    stop: async (now) => (await actions()).stopLocalPassage(platform, userId, now, tuning),
  };
}
