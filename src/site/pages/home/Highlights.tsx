/*
 * Shows the strengths of the product as rows, each with a drawing beside a title, its points and
 * sometimes a note on where it applies. The full list is narrowed once, when the module loads, and
 * the section draws what is left in the order of the list. A link to the complete description
 * closes it.
 */
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { PageBody, PageSection } from '../common/SitePage.tsx';
import { HAS_PHONE_APP } from '../common/site-map.ts';
import styles from './Highlights.module.css';
import {
  ChartQualityFigure,
  InterfaceFigure,
  PlatformsFigure,
  WidgetsFigure,
} from './highlight-figures.tsx';

/**
 * Titles are the React keys of the rows, so no two may be equal.
 */
const ALL_HIGHLIGHTS: readonly {
  title: string;
  /**
   * Each point is the key of its own list item, so a text may not occur twice within one
   * highlight.
   */
  points: readonly string[];
  /** Of the application for phones alone. */
  where?: string;
  /**
   * An element made once at module load and reused in each render, not a component to be called.
   */
  figure: ReactNode;
}[] = [
  {
    title: 'Cartographically beautiful, readable charts',
    points: [
      'Sharp at every zoom: vector data everywhere, drawn by your own device.',
      'The complete chart underneath, and as much of it on the screen as the day needs.',
    ],
    figure: <ChartQualityFigure />,
  },
  {
    title: 'All the widgets. Only when you need them.',
    points: [
      'While you navigate, record or lie at anchor, the figures stand on the Lock Screen. Nothing to unlock.',
      'Widgets for the Home Screen and the Lock Screen show the tide at a place you saved.',
    ],
    where: 'iPhone and iPad. Not something a browser can be made to do.',
    figure: <WidgetsFigure />,
  },
  {
    title: 'Clean, modern, for the novice and the expert',
    points: [
      'Swipe the panels away for the chart, and back for the detail. What goes are the controls, never a hazard.',
      'Every depth area, buoy and wreck is an object that you can tap and ask.',
    ],
    figure: <InterfaceFigure />,
  },
  {
    title: 'Truly cross-platform',
    points: ['Use whichever device suits the moment you are in.'],
    figure: <PlatformsFigure />,
  },
];

/**
 * Any text in where marks a highlight as belonging to the phone app, so the note is a switch as
 * well as a caption. Without that app, three of the four remain and the one on widgets goes.
 * Adding a where for another reason would hide that row, too.
 */
export const HIGHLIGHTS = ALL_HIGHLIGHTS.filter(({ where }) => HAS_PHONE_APP || !where);

/** What the application is good at, each with a drawing. */
export const HighlightsSection = () => (
  <div className={styles.ground}>
    <PageBody>
      <PageSection eyebrow="Try it now" heading="DUDAriva highlights">
        <div className={styles.rows}>
          {HIGHLIGHTS.map(({ title, points, where, figure }) => (
            <article key={title} className={styles.row}>
              <div>{figure}</div>
              <div className={styles.words}>
                <h3>{title}</h3>
                <ul>
                  {points.map((point) => (
                    <li key={point}>{point}</li>
                  ))}
                </ul>
                {where && <p className={styles.where}>{where}</p>}
              </div>
            </article>
          ))}
        </div>
        <p>
          <Link to="/mirl">
            DUDAriva in full — the decode, the refusals, and what it will not tell you
          </Link>
        </p>
      </PageSection>
    </PageBody>
  </div>
);
