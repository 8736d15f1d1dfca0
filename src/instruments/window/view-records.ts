/** What the Instruments window shows: finished texts, each with the weight it has. */

/**
 * live: current, or in use · quiet: nothing to act on · caution: under way or doubtful · alarm: not to
 * be relied on.
 */
export type ViewTone = 'live' | 'quiet' | 'caution' | 'alarm';

export interface ViewBanner {
  headline: string;
  body: string;
  /** What to do about it. */
  advice: string | null;
  tone: ViewTone;
}

export interface ViewLine {
  label: string;
  text: string;
  tone: ViewTone;
}

export interface UsingRow {
  label: string;
  value: string;
  /** Where the value came from; empty when there is nothing to say. */
  source: string;
  tone: ViewTone;
}

/** What the page marks a sentence or message with. */
export type RowVerdict = 'read' | 'ais' | 'heading' | 'notRead' | 'refused';

export interface TalkerChip {
  /** The type of sentence, the PGN, or "other". */
  formatter: string;
  verdict: RowVerdict;
  text: string;
}

export interface TalkerRow {
  talker: string;
  note: string;
  formatters: TalkerChip[];
  lastHeard: string;
  tone: ViewTone;
  sendsPositions: boolean;
}

export interface LogRowView {
  seq: number;
  time: string;
  talker: string;
  formatter: string;
  verdict: RowVerdict;
  verdictText: string;
  detail: string;
  raw: string;
}

export interface InstrumentsView {
  /** The window's title. */
  title: string;
  /** The warning that any device on the network is believed. */
  unauthenticated: string;
  banner: ViewBanner;
  connection: ViewLine[];
  chart: ViewLine;
  usingNote: string;
  using: UsingRow[];
  warning: string | null;
  talkers: TalkerRow[];
  /** Says that the log shows the past once the feed has stopped; null while it runs. */
  logNote: string | null;
}

/** What the chart can be doing with its position. */
export type ChartUseState =
  | 'unknown'
  | 'none'
  | 'deviceNoFeed'
  | 'notUsingFeed'
  | 'off'
  | 'acquiring'
  | 'waiting'
  | 'stale'
  | 'held'
  | 'degraded'
  | 'unusable'
  | 'ordinary'
  | 'noPosition';
