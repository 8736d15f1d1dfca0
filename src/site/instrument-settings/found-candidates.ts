import type { DiscoveryCandidate, DiscoveryResult } from '../../instruments/feeds/feed-records.ts';
import {
  AIS_FORMATTERS,
  DEPTH_FORMATTERS,
  HEADING_FORMATTERS,
  POSITION_SENDING_FORMATTERS,
} from '../../instruments/feeds/instrument-kinds.ts';
import { InstrumentMonitor } from '../../instruments/window/instrument-monitor.ts';
import { CANDIDATE_FAMILIES, type CandidateFamily } from './discovery-words.ts';

type TcpCandidate = Extract<DiscoveryCandidate, { kind: 'tcp' }>;

/** What a found source has sent while the search listened to it. */
export interface CandidateSummary {
  talkers: string[];
  families: CandidateFamily[];
  positionTalkers: string[];
  /** Whether its last complete position was a fix; "bare" when no sentence told of one. */
  fix: 'fix' | 'noFix' | 'noCycle' | 'bare';
  /** From its last position sentence to the end of the search. */
  lastPositionAgeMs: number | null;
}

export const candidateKey = ({ kind, host, port }: DiscoveryCandidate): string =>
  `${kind}:${host}:${port}`;

/** The sample plays again before a monitor, by the times at which its lines came. */
export function summarizeCandidate({ lines }: TcpCandidate, endMs: number): CandidateSummary {
  let now = 0;
  const monitor = new InstrumentMonitor({ now: () => now, maxRows: 64 });
  for (const { at, line } of lines) {
    now = at;
    monitor.accept([line]);
  }
  now = endMs;
  const { talkers, cycle } = monitor.snapshot();
  const families = new Set<CandidateFamily>();
  const positionTalkers = new Set<string>();
  let lastPositionAt: number | null = null;
  let tellsOfFix = false;
  for (const { talker, proprietary, formatters, other } of talkers) {
    if (proprietary || other) families.add('other');
    for (const { formatter, lastAt } of proprietary ? [] : formatters) {
      const family = familyOfFormatter(formatter);
      families.add(family);
      if (family !== 'position') continue;
      positionTalkers.add(talker);
      tellsOfFix ||= formatter === 'RMC' || formatter === 'GGA';
      lastPositionAt = Math.max(lastPositionAt ?? 0, lastAt);
    }
  }
  return {
    talkers: talkers.filter(({ proprietary }) => !proprietary).map(({ talker }) => talker),
    families: CANDIDATE_FAMILIES.filter((family) => families.has(family)),
    positionTalkers: [...positionTalkers],
    fix: cycle?.record.outcome ?? (tellsOfFix ? 'noCycle' : 'bare'),
    lastPositionAgeMs: lastPositionAt === null ? null : Math.max(0, endMs - lastPositionAt),
  };
}

/** Two positions on one network may be those of two boats. */
export function severalPositionSources({ candidates, durationMs }: DiscoveryResult): boolean {
  const senders = candidates.map((candidate) =>
    candidate.kind === 'tcp' ? summarizeCandidate(candidate, durationMs).positionTalkers.length : 0,
  );
  return senders.reduce((sum, count) => sum + count, 0) > 1;
}

const FAMILY_OF: ReadonlyMap<string, CandidateFamily> = new Map([
  ...POSITION_SENDING_FORMATTERS.map((formatter) => [formatter, 'position'] as const),
  ...AIS_FORMATTERS.map((formatter) => [formatter, 'ais'] as const),
  ...DEPTH_FORMATTERS.map((formatter) => [formatter, 'depth'] as const),
  ...HEADING_FORMATTERS.map((formatter) => [formatter, 'heading'] as const),
]);

const familyOfFormatter = (formatter: string): CandidateFamily =>
  FAMILY_OF.get(formatter) ?? 'other';
