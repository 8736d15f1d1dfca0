import { existsSync } from 'node:fs';

/** Why no window can be seen here, as a sentence for the user, or null when nothing speaks against it. */
export function displayProblem(
  env: NodeJS.ProcessEnv = process.env,
  platform: NodeJS.Platform = process.platform,
  exists: (file: string) => boolean = existsSync,
): string | null {
  if (platform !== 'linux' || env.WAYLAND_DISPLAY) return null;
  if (!env.DISPLAY) {
    return 'DUDAriva needs a screen: start it from a desktop session, or set DISPLAY.';
  }
  // ":1" or ":1.0" is a screen of this computer and has a socket; others are somewhere else.
  const local = /^:(\d+)(\.\d+)?$/.exec(env.DISPLAY);
  return !local || exists(`/tmp/.X11-unix/X${local[1]}`)
    ? null
    : `DUDAriva needs a screen, and there is none at DISPLAY=${env.DISPLAY}.`;
}
