/*
 * Presents the product in four numbered steps, each with an honest status. The texts live in
 * constants, with some entries depending on whether the phone app and the platform exist, and the
 * components only lay them out. The first step is kept apart from the rest because it is drawn
 * over a wide chart picture and ends in links, while the others are rows with a figure. Both kinds
 * share one heading component, so number, name and status look alike throughout.
 */
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { HAS_PLATFORM } from '../../addresses/site-links.ts';
import { PageBody, PageSection } from '../common/SitePage.tsx';
import { HAS_PHONE_APP } from '../common/site-map.ts';
import styles from './Roadmap.module.css';
import { EcosystemFigure, RouteFigure, WeatherFigure } from './roadmap-figures.tsx';

interface Step {
  /**
   * A string, so that '01' keeps its zero. In the list of later steps it is the React key as well
   * and must not repeat.
   */
  step: string;
  name: string;
  /**
   * Free text that the introduction depends on: it says that two of the four ship and two do not,
   * which holds with 'Shipping' on steps 01 and 02. Changing a status may make that sentence
   * wrong.
   */
  status: string;
  /**
   * One string for each paragraph. The text itself is the key, so a step can't hold the same
   * paragraph twice.
   */
  says: readonly string[];
}

interface Ask {
  /**
   * Has to read well before the word HERE, which is all that the link shows. A space is added
   * after it when drawn.
   */
  lead: string;
  /**
   * Also the key of its list item. Two asks lead to the same page and differ only by '#coverage',
   * which is what keeps their keys apart.
   */
  to: string;
  /** What the link is called for those who hear it. */
  label: string;
  /**
   * Follows the link without a space, which suits a full stop. Left out, nothing is drawn.
   */
  tail?: string;
}

/**
 * Asks exist on this step alone. The one for developers is spread in from an array of one or none,
 * so there are three asks with the platform and two without it, and never an empty item.
 */
export const ROADMAP_FIRST_STEP: Step & { asks: readonly Ask[] } = {
  step: '01',
  name: 'Better charts',
  status: 'Shipping · coverage expanding',
  says: [
    'Official charts as vector data, not scanned paper. You decide how much detail is drawn and with which symbols: as a chartplotter or an ECDIS shows them, or as the paper charts did.',
  ],
  asks: [
    {
      lead: 'Coverage is growing. See where the charts are',
      to: '/navigational-charts#coverage',
      label: "Where ZAVO's chart coverage is today",
      tail: '.',
    },
    {
      lead: 'See what makes these charts different',
      to: '/navigational-charts',
      label: "What makes ZAVO's charts different",
    },
    ...(HAS_PLATFORM
      ? [
          {
            lead: 'Want charts like these in your own app? There is an API',
            to: '/developers',
            label: 'The ZAVO platform API for developers',
            tail: '.',
          },
        ]
      : []),
  ],
};

/**
 * Numbering goes on at 02, as the first step is a constant of its own. The three optional or added
 * fields decide which blocks a row gets; the figures are elements made at module load.
 */
export const ROADMAP_STEPS: readonly (Step & {
  /**
   * Plans go here rather than into says, so that they are set apart under a heading of their own
   * and aren't read as something that already works.
   */
  next?: { heading: string; says: readonly string[] };
  /**
   * Each target is the key of its paragraph, so a step can't link to the same one twice.
   */
  links?: readonly { to: string; label: string }[];
  figure: ReactNode;
})[] = [
  {
    step: '02',
    name: 'Better software',
    status: 'Shipping',
    says: [
      'One system, not one app ported three times. At some moment each of your devices is the right one to hold.',
      'It works offline at its core. Days out, without a signal, the chart goes on drawing with the same symbols.',
      ...(HAS_PHONE_APP
        ? [
            'On iPhone and iPad it uses what only they have: widgets, the Lock Screen and the Dynamic Island, the barometer, an alarm when the anchor drags, routes sent to your crew.',
          ]
        : []),
      'Everywhere you know where you are, can hand that to your family or to the authorities, and log a day without ceremony. All in one place.',
    ],
    links: [{ to: '/mirl', label: 'What it does, and where each part runs' }],
    figure: <EcosystemFigure />,
  },
  {
    step: '03',
    name: 'Better weather',
    status: 'Part built',
    says: [
      'What happened, what is happening and what is forecast: most decisions at sea come down to these three.',
      'Today there are live observations from weather buoys, tides worked out on your device, and the marine forecasts and warnings of the National Weather Service for where you are.',
    ],
    next: {
      heading: 'What is coming',
      says: [
        'Gridded weather from several models, drawn in and around the charts, with everything a buoy knows one tap away.',
        'It is not built. This paragraph is a plan; the one above is the product.',
      ],
    },
    figure: <WeatherFigure />,
  },
  {
    step: '04',
    name: 'Better routing',
    status: 'Not built',
    says: [
      'We claim nothing about automatic routing or weather routing until it is complete and feels simple.',
      'What there is today is a route as a line that you drew. Nobody has looked at the water under it. A leg may cross land or shoal water, and every leg says so.',
    ],
    figure: <RouteFigure />,
  },
];

/**
 * Renditions run from small to large, and the band takes the last as the largest, so a new one has
 * to be put in by width. The heights keep one proportion: 1400 × 866 / 2000 is 606.2, rounded to
 * 606.
 */
const BAND_PICTURE = {
  renditions: [
    { src: '/shots/zavo-penobscot-band-1400.webp', width: 1400, height: 606 },
    { src: '/shots/zavo-penobscot-band-2000.webp', width: 2000, height: 866 },
  ],
  alt: 'An official chart of the Beaufort River in South Carolina, drawn as vector objects: depth areas in graded blue, contours and soundings, red and green buoys, and lights with their characters beside them.',
} as const;

/**
 * Most of these texts are used twice, once drawn in the strip and once in its spoken label, so
 * keeping them here stops the two from drifting apart.
 */
const WINDOW = {
  title: 'Chart — DUDAriva',
  soundings: 'Soundings in feet',
  awareness: 'SITUATIONAL AWARENESS ONLY',
  navigation: 'NOT FOR NAVIGATION',
  source: 'Chart data © NOAA Office of Coast Survey',
} as const;

/** The four steps of the product, and how far each of them is. */
export const RoadmapSection = () => (
  <>
    <PageBody>
      <PageSection eyebrow="At its core" heading="Built on better charts.">
        <p>
          Everything stands on electronic charts that are accurate, complete, current and crisp. We
          rebuilt the whole way from the hydrographic office to your screen, so that people and
          machines can both read them, and a day on the water gets safer and easier.{' '}
          <em>A day out there beats one on land.</em>
        </p>
        <p>
          Better software, weather and routing follow, in that order, and the order matters. Two of
          the four ship today, and two do not.
        </p>
      </PageSection>
    </PageBody>
    <ChartPictureBand>
      <FirstRoadmapStep />
    </ChartPictureBand>
    <PageBody>
      <div className={styles.steps}>
        {ROADMAP_STEPS.map((step) => (
          <RoadmapStep key={step.step} {...step} />
        ))}
      </div>
    </PageBody>
  </>
);

/** A chart as wide as the page, dressed as the window that draws it. */
function ChartPictureBand({ children }: { children: ReactNode }) {
  const { renditions, alt } = BAND_PICTURE;
  // Its src, width and height are spread onto the image: the source for browsers that ignore
  // srcSet, and the proportions with which a browser can reserve the space before the lazy picture
  // arrives. The list is a constant with two entries, so the assertion holds.
  const largest = renditions[renditions.length - 1]!;
  return (
    <div className={`theme-standard chart-dusk ${styles.band}`}>
      <img
        {...largest}
        srcSet={renditions.map(({ src, width }) => `${src} ${width}w`).join(', ')}
        sizes="(min-width: 48rem) 100vw, 36rem"
        alt={alt}
        loading="lazy"
        decoding="async"
      />
      <div className={styles.title}>
        <span aria-hidden="true" />
        <span aria-hidden="true" />
        <span aria-hidden="true" />
        <strong>{WINDOW.title}</strong>
      </div>
      <div className={styles.middle}>{children}</div>
      <div
        role="note"
        aria-label={`${WINDOW.awareness} — ${WINDOW.navigation}. ${WINDOW.source}.`}
        className={styles.strip}
      >
        <span aria-hidden="true">{WINDOW.soundings}</span>
        <strong aria-hidden="true">
          {WINDOW.awareness} — {WINDOW.navigation}
        </strong>
        <span aria-hidden="true">{WINDOW.source}</span>
      </div>
    </div>
  );
}

function FirstRoadmapStep() {
  // Taking out says and asks leaves step, name and status, just what StepHead accepts.
  const { says, asks, ...step } = ROADMAP_FIRST_STEP;
  return (
    <div className={styles.first}>
      <StepHead {...step} />
      {says.map((paragraph) => (
        <p key={paragraph}>{paragraph}</p>
      ))}
      <ul>
        {asks.map(({ lead, to, label, tail }) => (
          <li key={to}>
            {lead}{' '}
            <Link to={to}>
              <span className="mirl-hidden">{label}</span>
              <span aria-hidden="true">HERE</span>
            </Link>
            {tail}
          </li>
        ))}
      </ul>
    </div>
  );
}

/**
 * The props are typed from the list itself, so a field added there is known here at once. It would
 * also land in the rest object and be passed on to StepHead unless it is taken out by name like
 * the others.
 */
const RoadmapStep = ({ says, next, links, figure, ...step }: (typeof ROADMAP_STEPS)[number]) => (
  <section className={styles.step}>
    <div className={styles.words}>
      <StepHead {...step} />
      {says.map((paragraph) => (
        <p key={paragraph}>{paragraph}</p>
      ))}
      {next && (
        <div className={styles.next}>
          <h4>{next.heading}</h4>
          {next.says.map((paragraph) => (
            <p key={paragraph}>{paragraph}</p>
          ))}
        </div>
      )}
      {links?.map(({ to, label }) => (
        <p key={to}>
          <Link to={to}>{label}</Link>
        </p>
      ))}
    </div>
    <div>{figure}</div>
  </section>
);

/**
 * Uses an h3, under which the h4 of a step's plans falls into place; changing one level means
 * changing the other.
 */
const StepHead = ({ step, name, status }: Pick<Step, 'step' | 'name' | 'status'>) => (
  <div className={styles.head}>
    <h3>
      {step} — {name}
    </h3>
    <span className={styles.status}>{status}</span>
  </div>
);
