const NO_HARDWARE_VIDEO_SWITCHES = [
  'disable-accelerated-video-decode',
  'disable-accelerated-video-encode',
];

/** Switches for the web engine that a session's display needs. */
export const waylandSwitches = (environment: NodeJS.ProcessEnv): readonly string[] =>
  environment.WAYLAND_DISPLAY || environment.XDG_SESSION_TYPE === 'wayland'
    ? NO_HARDWARE_VIDEO_SWITCHES
    : [];
