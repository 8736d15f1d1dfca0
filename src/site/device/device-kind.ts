export type DeviceKind = 'iphone' | 'ipad' | 'mac' | 'android' | 'windows' | 'linux' | 'unknown';

export interface DeviceTraits {
  userAgent: string;
  platform: string;
  maxTouchPoints: number;
}

/** The kind of device from what its browser says. An iPad may call itself a Mac, but it has touch. */
export function classifyDevice({ userAgent, platform, maxTouchPoints }: DeviceTraits): DeviceKind {
  const says = (...words: string[]) => words.some((word) => userAgent.includes(word));
  const isMacLike = says('Macintosh', 'Mac OS X') || platform.startsWith('Mac');
  if (says('iPhone', 'iPod')) return 'iphone';
  if (says('iPad')) return 'ipad';
  if (isMacLike) return maxTouchPoints > 1 ? 'ipad' : 'mac';
  if (says('Android')) return 'android';
  if (says('Windows', 'Win32', 'Win64') || platform.startsWith('Win')) return 'windows';
  return says('Linux', 'X11', 'CrOS') ? 'linux' : 'unknown';
}

export function readDeviceTraits(): DeviceTraits | null {
  if (typeof navigator === 'undefined') return null;
  const { userAgent = '', platform = '', maxTouchPoints = 0 } = navigator;
  return { userAgent, platform, maxTouchPoints };
}
