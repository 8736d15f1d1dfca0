import { circle, drawSymbol, fill, line, path, polygon, rect, stroke } from './drawing.ts';
import { questionMark } from './question-mark.ts';

/** Marks one minute and six minutes along the vector of a target. */
const ONE_MINUTE = drawSymbol(stroke(line(-1.5, 0, 1.5, 0), 'ARPAT', 2));
const SIX_MINUTES = drawSymbol(stroke(line(-2.5, 0, 2.5, 0), 'ARPAT', 3));

/** Ships, chart corrections, screen tests. */
export const TARGET_AND_NOTE_SYMBOLS: Readonly<Record<string, string>> = {
  // A ship of unknown heading.
  AISDEF01: drawSymbol([
    ...stroke(polygon(0, 6, 2, 0, 4, 6), 'ARPAT', 2),
    ...questionMark(4.9, 0.6),
  ]),
  AISONE01: ONE_MINUTE,
  AISSIX01: SIX_MINUTES,
  AISSLP01: drawSymbol(stroke(polygon(0, 4.5, 1.5, 0, 3, 4.5), 'ARPAT', 2)),
  AISVES01: drawSymbol(stroke(polygon(0, 9.6, 3.2, 0, 6.4, 9.6), 'ARPAT', 2)),
  ARPATG01: drawSymbol([
    ...stroke(circle(0, 0, 2.5), 'ARPAT', 2),
    ...fill(circle(0, 0, 0.5), 'ARPAT'),
  ]),
  ARPONE01: ONE_MINUTE,
  ARPSIX01: SIX_MINUTES,
  // The inner square can just be told from the outer one when the screen is set well.
  BLKADJ01: drawSymbol([
    ...fill(rect(0, 0, 20, 20), 'BKAJ2'),
    ...fill(rect(4, 4, 12, 12), 'BKAJ1'),
  ]),
  CHCRDEL1: drawSymbol(stroke(line(0, 8.1, 8.1, 0), 'CHCOR', 2)),
  CHCRID01: drawSymbol([
    ...stroke(path('M0.5 0V5'), 'CHCOR', 2),
    ...stroke(circle(0.5, 5.5, 0.5), 'CHCOR', 2),
  ]),
  QUESMRK1: drawSymbol(questionMark(0, 0)),
};
