/** What an operating system brings for serving phones, or why that can't be done there. */
export type HostMechanism =
  | {
      supported: true;
      advertiser: 'dns-sd' | 'avahi' | 'helper';
      firewall: 'none' | 'helper';
      words: HostWordsKey;
    }
  | {
      supported: false;
      why: 'windows-helper-missing' | 'unsupported-os';
      words: HostWordsKey;
    };

export type HostWordsKey = 'mac' | 'windows' | 'linux' | 'unknown';

/** How this system serves phones. `hasHelper` is asked on Windows only. */
export function hostMechanism(hasHelper: () => boolean, platform: string): HostMechanism {
  const none = { supported: true, firewall: 'none' } as const;
  if (platform === 'darwin') return { ...none, advertiser: 'dns-sd', words: 'mac' };
  if (platform === 'linux') return { ...none, advertiser: 'avahi', words: 'linux' };
  if (platform !== 'win32') return { supported: false, why: 'unsupported-os', words: 'unknown' };
  return hasHelper()
    ? { supported: true, advertiser: 'helper', firewall: 'helper', words: 'windows' }
    : { supported: false, why: 'windows-helper-missing', words: 'windows' };
}
