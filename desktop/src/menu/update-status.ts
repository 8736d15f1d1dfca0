/** Where the application stands with its updates, as the menu tells it. */
export type UpdateStatus =
  | { kind: 'idle' }
  | { kind: 'checking' }
  | { kind: 'current' }
  | { kind: 'unsupported'; why: string }
  | { kind: 'failed'; why: string }
  | { kind: 'available'; version: string }
  /** In whole tens, or null while it isn't known. */
  | { kind: 'downloading'; percent: number | null }
  | { kind: 'verifying' }
  | { kind: 'ready'; version: string };

/** How a download is getting on; "stopped" is one that ended without an update. */
export type DownloadReport =
  | { kind: 'downloading'; percent: number | null }
  | { kind: 'verifying' }
  | { kind: 'stopped'; version: string };

/** What one check has learned. */
export type UpdateCheckOutcome =
  | { kind: 'refused'; why: string }
  | { kind: 'unanswered'; why: string }
  | { kind: 'answered'; found: { version: string; bytes?: number | null } | null };

export function updateStatusLabel(status: UpdateStatus, currentVersion: string): string {
  switch (status.kind) {
    case 'idle':
      return `Version ${currentVersion}`;
    case 'checking':
      return 'Checking for updates…';
    case 'current':
      return `Up to date — ${currentVersion}`;
    case 'available':
      return `Version ${status.version} is available`;
    case 'downloading':
      return status.percent === null
        ? 'Downloading update…'
        : `Downloading update — ${status.percent}%`;
    case 'verifying':
      return 'Checking the downloaded update…';
    case 'ready':
      return `Version ${status.version} ready — relaunch to install`;
    case 'unsupported':
      return `Updates unavailable — ${status.why}`;
    case 'failed':
      return `Update check failed — ${status.why}`;
  }
}

/** `downloaded`: the version that already waits for a relaunch. */
export function statusAfterCheck(
  outcome: UpdateCheckOutcome,
  downloaded: string | null,
): UpdateStatus {
  const found = outcome.kind === 'answered' ? outcome.found : null;
  if (downloaded !== null && (found === null || found.version === downloaded))
    return { kind: 'ready', version: downloaded };
  if (outcome.kind === 'refused') return { kind: 'unsupported', why: outcome.why };
  if (outcome.kind === 'unanswered') return { kind: 'failed', why: outcome.why };
  return found ? { kind: 'available', version: found.version } : { kind: 'current' };
}
