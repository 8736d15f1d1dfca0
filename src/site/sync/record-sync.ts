import type { ConsentStatus } from './consent-records.ts';
import type { RecordNews } from './record-news.ts';

/** What marks and routes need of the exchange with the account. */
export interface RecordSync {
  session(): Promise<{ ok: true } | { ok: false; reason: keyof typeof WITHOUT_SESSION }>;
  consent(): Promise<{ status: ConsentStatus; withdrawalPending: boolean }>;
  /** Whether a run would find something to do. Fails when the account can't be asked. */
  news(): Promise<RecordNews>;
  /** One run at a time; all who ask while one waits share it. */
  run(): Promise<SyncOutcome>;
}

export interface SyncOutcome {
  /** False when it has to be tried again. */
  ok: boolean;
  /** Rows that came from the account, and how many of them changed something here or can't be read. */
  pulled: number;
  applied: number;
  skipped: number;
  /** Records that the account has taken. */
  pushed: number;
  /** Records that were edited elsewhere too, and are held back. */
  conflicts: readonly string[];
  reason?: string;
}

export type RecordSyncState =
  | 'signed-out'
  | 'unavailable'
  | 'unreadable'
  | 'off'
  | 'pending'
  | 'syncing'
  | 'on'
  | 'waypoint-sync-off'
  | 'refused'
  | 'failed';

const WITHOUT_SESSION = {
  unconfigured: 'unavailable',
  'signed-out': 'signed-out',
  unreachable: 'unreadable',
} as const satisfies Record<string, RecordSyncState>;

const BY_REASON: Readonly<Record<string, RecordSyncState>> = {
  'waypoint-sync-off': 'waypoint-sync-off',
  'waypoint-sync-withdrawn': 'waypoint-sync-off',
  'route-sync-not-granted': 'off',
  'consent-unreadable': 'unreadable',
  'rows-refused': 'refused',
};

/** Syncs when the user has allowed it, and tells each state on the way. Null when nothing ran. */
export async function attemptSync(
  sync: RecordSync,
  tell: (state: RecordSyncState) => void,
): Promise<SyncOutcome | null> {
  try {
    const session = await sync.session();
    if (!session.ok) {
      tell(WITHOUT_SESSION[session.reason]);
      return null;
    }
    const { status, withdrawalPending } = await sync.consent();
    if (withdrawalPending || status !== 'on') {
      tell(withdrawalPending ? 'off' : status);
      return null;
    }
  } catch {
    tell('unreadable');
    return null;
  }
  tell('syncing');
  const outcome = await sync.run().catch(() => null);
  tell(BY_REASON[outcome?.reason ?? ''] ?? (outcome?.ok ? 'on' : 'failed'));
  return outcome;
}
