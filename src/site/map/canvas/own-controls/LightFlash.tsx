import { useEffect, useState } from 'react';
import type { FlashPattern, FlashPhase } from '../../../../portrayal/aids/flash-pattern.ts';
import { LIGHT_COLOURS } from '../../../../portrayal/aids/light-colours.ts';
import styles from './LightFlash.module.css';

const FLASH_TIMELINE_CYCLES = 3;
const WHITE = '#ffffff';

/** Abbreviations of the chart, by the colours in which lights are shown. */
const LIGHT_HEX_ABBREVIATIONS = new Map(
  Object.values(LIGHT_COLOURS).map(({ hex, abbr }) => [hex, abbr]),
);

/** A lamp that flashes as the light does. */
export function LightFlashPreview({ pattern }: { pattern: FlashPattern }) {
  const phase = useCurrentPhase(pattern);
  const colour = phase?.on ? (phase.color ?? WHITE) : null;
  return (
    <div className={styles.preview} aria-hidden="true">
      <span
        className={styles.lamp}
        style={
          colour
            ? { background: colour, boxShadow: `0 0 8px ${colour}, 0 0 20px ${colour}` }
            : undefined
        }
      />
    </div>
  );
}

function useCurrentPhase({ phases, totalCycle }: FlashPattern): FlashPhase | null {
  const [index, setIndex] = useState(0);
  useEffect(() => {
    if (phases.length === 0 || totalCycle <= 0) return;
    const start = performance.now();
    const draw = () => {
      let left = (performance.now() - start) % totalCycle;
      const current = phases.findIndex(({ duration }) => {
        left -= duration;
        return left < 0;
      });
      setIndex(Math.max(0, current));
      frame = requestAnimationFrame(draw);
    };
    let frame = requestAnimationFrame(draw);
    return () => cancelAnimationFrame(frame);
  }, [phases, totalCycle]);
  return phases[index] ?? null;
}

/** The rhythm over time, and how long each part of it lasts. */
export function FlashTimeline({ pattern }: { pattern: FlashPattern }) {
  const { phases, totalCycle } = pattern;
  const [pointed, setPointed] = useState<FlashPhase | null>(null);
  if (totalCycle <= 0) return null;
  const cycles = Array.from({ length: FLASH_TIMELINE_CYCLES }, (_, cycle) => cycle);
  const colours = [...new Set(phases.flatMap(({ on, color }) => (on && color ? [color] : [])))];
  return (
    <div className={styles.timeline}>
      {pointed && (
        <span className={styles.pointed} role="tooltip">
          {phaseWords(pointed)}
        </span>
      )}
      <div className={styles.track} onPointerLeave={() => setPointed(null)}>
        {cycles.map((cycle) => (
          <div key={cycle} className={styles.cycle}>
            {phases.map((phase, index) => (
              <span
                key={`${index} ${phase.duration}`}
                onPointerEnter={() => setPointed(phase)}
                style={{
                  flex: `${phase.duration} 0 0`,
                  minWidth: phase.on ? 4 : 2,
                  background: phase.on ? (phase.color ?? WHITE) : undefined,
                }}
              />
            ))}
          </div>
        ))}
      </div>
      <ul className={styles.legend}>
        {legendItems(phases).map(({ colour, words, key }) => (
          <li key={key}>
            <span className={styles.swatch} style={{ background: colour }} />
            {words}
          </li>
        ))}
        {colours.length > 1 &&
          colours.map((colour) => (
            <li key={colour}>
              <span className={styles.lampSwatch} style={{ background: colour }} />
              {LIGHT_HEX_ABBREVIATIONS.get(colour) ?? colour}
            </li>
          ))}
      </ul>
    </div>
  );
}

interface LegendItem {
  key: string;
  colour: string | undefined;
  words: string;
}

/** Flashes of one kind that follow each other share an item. */
export function legendItems(phases: readonly FlashPhase[]): LegendItem[] {
  const runs: { phase: FlashPhase; count: number }[] = [];
  for (const phase of phases) {
    const last = runs.at(-1);
    const isSame =
      phase.on &&
      last?.phase.on &&
      last.phase.color === phase.color &&
      last.phase.duration === phase.duration;
    if (last && isSame) last.count += 1;
    else runs.push({ phase, count: 1 });
  }
  return runs.map(({ phase, count }, index) => {
    const seconds = phase.duration / 1000;
    const time = `${seconds.toFixed(seconds >= 0.1 ? 1 : 2)}s`;
    return {
      key: `${index} ${time}`,
      colour: phase.on ? (phase.color ?? WHITE) : undefined,
      words: count > 1 ? `${count}× ${time}` : time,
    };
  });
}

function phaseWords({ on, color = WHITE, duration }: FlashPhase): string {
  const time = duration >= 1000 ? `${(duration / 1000).toFixed(1)}s` : `${Math.round(duration)}ms`;
  return `${on ? (LIGHT_HEX_ABBREVIATIONS.get(color) ?? color) : 'Off'} · ${time}`;
}
