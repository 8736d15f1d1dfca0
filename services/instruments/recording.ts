import { readFileSync } from 'node:fs';
import { gunzipSync } from 'node:zlib';

/** A line of a recording, and how long after the line before it was sent. */
export interface RecordedLine {
  line: string;
  afterMs: number;
}

/** Longer gaps are waits that nobody wants to see again. */
const LONGEST_GAP_MS = 5_000;
/** The pause between lines of recordings that tell no time. */
const UNTIMED_MS = 100;

/** What instruments or a gateway have sent, from a text file or a gzipped one. */
export function readRecording(path: string): RecordedLine[] {
  const bytes = readFileSync(path);
  const isGzip = bytes[0] === 0x1f && bytes[1] === 0x8b;
  const text = (isGzip ? gunzipSync(bytes) : bytes).toString('latin1');
  const lines = text.split(/[\r\n]+/).filter((line) => line.trim() !== '');
  const isTimed = lines.some((line) => secondsOf(line) !== null);
  let last: number | null = null;
  return lines.map((line) => {
    if (!isTimed) return { line, afterMs: UNTIMED_MS };
    const seconds = secondsOf(line);
    const gap = seconds === null || last === null ? 0 : (seconds - last) * 1000;
    last = seconds ?? last;
    return { line, afterMs: Math.min(Math.max(gap, 0), LONGEST_GAP_MS) };
  });
}

/** The time of day that a line states, in whatever form it speaks. */
export function secondsOf(line: string): number | null {
  const [, ...clock] =
    /^(\d\d):(\d\d):(\d\d\.\d{3}) [RT] /.exec(line) ??
    /^A(\d\d)(\d\d)(\d\d\.\d+) /.exec(line) ??
    /^\$..(?:RMC|GGA|GNS|ZDA|GBS),(\d\d)(\d\d)(\d\d(?:\.\d+)?),/.exec(line) ??
    /^\$..GLL,(?:[^,]*,){4}(\d\d)(\d\d)(\d\d(?:\.\d+)?),/.exec(line) ??
    [];
  if (clock.length === 3) return clock.reduce((seconds, part) => seconds * 60 + Number(part), 0);
  const ofDay = /^!PDGY,(?:\d+,){4}([\d.]+),/.exec(line);
  return ofDay ? Number(ofDay[1]) : null;
}
