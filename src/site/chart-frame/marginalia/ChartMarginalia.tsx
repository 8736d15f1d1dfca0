import { useSyncExternalStore } from 'react';
import { WarningGlyph } from '../../ui/glyphs.tsx';
import { useShrinkToFit } from '../../ui/use-shrink-to-fit.ts';
import './marginalia.css';
import { MARGINALIA_WORDS } from './marginalia-words.ts';
import { WordmarkWatermark } from './WordmarkWatermark.tsx';

export type Completeness = 'incomplete' | 'stalled';

export interface CompletenessStore {
  subscribe(listener: () => void): () => void;
  get(): Completeness | null | undefined;
}

export interface MarginaliaInputs {
  soundings?: 'M' | 'FT';
  scaleBand?: string;
  disclaimerSentence?: string;
  completeness?: Completeness | CompletenessStore;
  office?: string;
  /** Clauses joined by " · ". */
  contextCredit?: string;
}

/** What a paper chart prints in its margin: units, scale, office, and the warnings. */
export function ChartMarginalia(inputs: MarginaliaInputs) {
  const { soundings, scaleBand, disclaimerSentence, completeness, office, contextCredit } = inputs;
  return (
    <div className="mirl-marginalia">
      <div className="mirl-marginalia-bar">
        <div className="mirl-marginalia-row">
          <div className="mirl-marginalia-scale">
            {soundings && <SoundingsLine unit={soundings} />}
            <Line text={scaleBand} least={0.6} testId="chart.scaleBandChip" />
          </div>
          <MarginaliaDisclaimer sentence={disclaimerSentence} />
        </div>
        <CompletenessLine completeness={completeness} />
        <Line
          text={office?.toUpperCase()}
          least={0.3}
          className="mirl-credit"
          testId="chart.attribution"
        />
        <ContextAttribution credit={contextCredit} />
      </div>
      <WordmarkWatermark />
    </div>
  );
}

/** Where there is no room for the line, the unit stays: it is what a depth is read by. */
function SoundingsLine({ unit }: { unit: 'M' | 'FT' }) {
  const { ref, style, overflowing } = useShrinkToFit<HTMLSpanElement>(0.6, [unit]);
  return (
    <p className="mirl-soundings" data-testid="chart.soundingsUnit">
      {/* Unseen, it still takes its width, by which it is known when the line fits again. */}
      <span ref={ref} style={style} data-unseen={overflowing}>
        SOUNDINGS {unit}
      </span>
      {overflowing && unit}
    </p>
  );
}

export function MarginaliaDisclaimer({ sentence }: { sentence?: string }) {
  const { awareness, notForNavigation } = MARGINALIA_WORDS;
  return (
    <div
      role="note"
      aria-label={sentence || `${awareness} — ${notForNavigation}`}
      className="mirl-disclaimer-marker"
      data-testid="chart.disclaimerMarker"
    >
      <span aria-hidden="true">{awareness}</span>
      <span aria-hidden="true">
        <WarningGlyph size={12} /> {notForNavigation}
      </span>
    </div>
  );
}

function CompletenessLine({ completeness }: Pick<MarginaliaInputs, 'completeness'>) {
  const store = typeof completeness === 'object' ? completeness : null;
  const state = useSyncExternalStore(store?.subscribe ?? subscribeToNothing, () =>
    store ? store.get() : completeness,
  );
  if (state !== 'incomplete' && state !== 'stalled') return null;
  return (
    <Line
      text={MARGINALIA_WORDS[state]}
      least={0.3}
      className="mirl-completeness"
      testId="chart.completeness"
      state={state}
    />
  );
}

function Line({
  text = '',
  least,
  className,
  testId,
  state,
}: {
  text?: string;
  least: number;
  className?: string;
  testId: string;
  state?: string;
}) {
  const { ref, style } = useShrinkToFit<HTMLParagraphElement>(least, [text]);
  if (!text.trim()) return null;
  return (
    <p ref={ref} style={style} className={className} data-testid={testId} data-state={state}>
      {text}
    </p>
  );
}

/** Breaks between clauses, never inside one. */
function ContextAttribution({ credit = '' }: { credit?: string }) {
  if (!credit.trim()) return null;
  return (
    <p className="mirl-credit" data-testid="chart.contextAttribution">
      {credit.split(' · ').map((clause, index) => (
        <span key={clause}>
          {index > 0 && '\u00a0· '}
          <span className="mirl-clause">{clause}</span>
        </span>
      ))}
    </p>
  );
}

const subscribeToNothing = () => () => {};
