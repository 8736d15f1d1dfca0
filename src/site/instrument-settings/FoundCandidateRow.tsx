/*
 * Draws one search result as a list item: its address and transport, a paragraph for each thing
 * known about it, and a button to choose it. The paragraphs depend on the kind of candidate. A TCP
 * source is described from the lines it sent during the search, a Signal K server from what it
 * announced. Both builders return null where there is nothing to say, and sentencesOf drops those
 * entries.
 */
import type { DiscoveryCandidate } from '../../instruments/feeds/feed-records.ts';
import { Button } from '../ui/Button.tsx';
import {
  carriesSentence,
  foundBySentence,
  lastPositionSentence,
  notNmeaSentence,
  sentAsSentence,
  vesselSentence,
  DISCOVERY as WORDS,
} from './discovery-words.ts';
import { summarizeCandidate } from './found-candidates.ts';

interface FoundCandidateRowProps {
  candidate: DiscoveryCandidate;
  /**
   * Length of the whole search in milliseconds; the age of a last position is worked out against
   * it.
   */
  searchMs: number;
  isChosen: boolean;
  onChoose(): void;
}

/** One source that the search has found, and what it let be known of itself. */
export function FoundCandidateRow({
  candidate,
  searchMs,
  isChosen,
  onChoose,
}: FoundCandidateRowProps) {
  const isTcp = candidate.kind === 'tcp';
  const transport = isTcp ? WORDS.transportTcp : WORDS.transportSignalK;
  return (
    <li className="mirl-feed-found" aria-current={isChosen || undefined}>
      <strong>
        {candidate.host}:{candidate.port} · {transport}
      </strong>
      {sentencesOf(candidate, searchMs).map((sentence) => (
        <p key={sentence}>{sentence}</p>
      ))}
      <Button look="outline" onClick={onChoose}>
        {WORDS.choose}
      </Button>
      {isChosen && <p role="status">{isTcp ? WORDS.chosenTcp : WORDS.chosenSignalK}</p>}
    </li>
  );
}

/**
 * Narrows the candidate by kind, so each builder can rely on the fields of its own variant. The
 * order of the sentences is kept.
 */
export function sentencesOf(candidate: DiscoveryCandidate, searchMs: number): string[] {
  const sentences =
    candidate.kind === 'tcp' ? sampledSentences(candidate, searchMs) : serverSentences(candidate);
  return sentences.filter((sentence) => sentence !== null);
}

function sampledSentences(
  candidate: Extract<DiscoveryCandidate, { kind: 'tcp' }>,
  searchMs: number,
): (string | null)[] {
  // Ages count back from the end of the search, not from now, so the text stays true however long
  // the list is left open.
  const { talkers, families, fix, lastPositionAgeMs } = summarizeCandidate(candidate, searchMs);
  return [
    foundBySentence(candidate),
    candidate.lines.length === 0 ? WORDS.silent : null,
    sentAsSentence(talkers),
    carriesSentence(families),
    families.includes('position') ? WORDS[fix] : null,
    lastPositionAgeMs === null ? null : lastPositionSentence(lastPositionAgeMs),
    notNmeaSentence(candidate.notNmea),
  ];
}

function serverSentences(
  candidate: Extract<DiscoveryCandidate, { kind: 'signalk' }>,
): (string | null)[] {
  // These fields are the server's own statements. When it gives a vessel or software, the
  // serverClaim words follow them; with neither, that line is left out, while notSampled is shown
  // in both cases.
  const { port, announcedAs, vesselName, vesselMmsi, software } = candidate;
  const vessel = vesselSentence(vesselName, vesselMmsi);
  return [
    foundBySentence({ found: 'announced', port, announcedAs }),
    vessel,
    software,
    vessel || software ? WORDS.serverClaim : null,
    WORDS.notSampled,
  ];
}
