import { useEffect, useRef, useState } from 'react';
import { useMediaQuery } from '../../ui/use-media-query.ts';
import styles from './HeadlineTicker.module.css';

/** For whom it is, one after the other. */
export const TICKER_WORDS = [
  ...['everyone', 'sailors', 'motorboaters', 'kayakers', 'fishermen', 'novices', 'experts'],
  ...['yachtsmen', 'captains', 'crew', 'students', 'adventurers', 'pilots', 'scallywags'],
  ...['military', 'municipalities', 'government', 'your crazy uncle', 'SUPers', 'surfers'],
] as const;

const [FIRST] = TICKER_WORDS;
/** The strip ends with its first rows again, so that the jump back isn't seen. */
const STRIP = [...TICKER_WORDS, ...TICKER_WORDS.slice(0, 3)];
const LAST_ROW = TICKER_WORDS.length;

const STEP_MS = 950;
const MOVE_MS = 600;
/** The first word stays longer than the others. */
const FIRST_HELD = 2;

/** The headline's last word: a screen reader hears the first one only. */
export function HeadlineTicker() {
  const isStill = useMediaQuery('(prefers-reduced-motion: reduce)');
  const { row, glides } = useTickerRow(!isStill);
  return (
    <span className={styles.ticker}>
      <span className="mirl-hidden">{FIRST}</span>
      <span className={styles.box} aria-hidden="true">
        {TICKER_WORDS.map((word) => (
          <span key={word} data-shown={(isStill && word === FIRST) || undefined}>
            {word}
          </span>
        ))}
        {!isStill && (
          <span className={styles.window}>
            <span
              className={styles.strip}
              data-glides={glides || undefined}
              style={{ transform: `translateY(${-row}em)` }}
            >
              {STRIP.map((word, at) => (
                <span key={`${at}-${word}`} data-first={word === FIRST || undefined}>
                  {word}
                </span>
              ))}
            </span>
          </span>
        )}
      </span>
    </span>
  );
}

/** Which row stands at the top, and whether it glides there. */
function useTickerRow(isMoving: boolean) {
  const [shown, setShown] = useState({ row: 0, glides: true });
  const step = useRef({ row: 0, held: 0 });

  useEffect(() => {
    if (!isMoving) return;
    const timer = setInterval(() => {
      const { row, held } = step.current;
      if (document.hidden || row === LAST_ROW) return;
      if (row === 0 && held < FIRST_HELD) {
        step.current = { row, held: held + 1 };
        return;
      }
      step.current = { row: row + 1, held: 0 };
      setShown({ row: row + 1, glides: true });
    }, STEP_MS);
    return () => clearInterval(timer);
  }, [isMoving]);

  // The last row looks like the first one: once it has arrived, the strip begins again.
  useEffect(() => {
    if (!isMoving || shown.row !== LAST_ROW) return;
    const timer = setTimeout(() => {
      step.current = { row: 0, held: 0 };
      setShown({ row: 0, glides: false });
    }, MOVE_MS);
    return () => clearTimeout(timer);
  }, [isMoving, shown.row]);

  useEffect(() => {
    if (shown.glides) return;
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setShown(({ row }) => ({ row, glides: true })));
    });
    return () => cancelAnimationFrame(frame);
  }, [shown.glides]);

  return shown;
}
