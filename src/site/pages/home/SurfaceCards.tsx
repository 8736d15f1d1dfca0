/*
 * Builds the list of surface cards and draws each one: a band of framed devices, a name, a blurb,
 * a main control and a secondary line. The first device of a card picks both the control and the
 * secondary line through its kind, while the other devices are only drawn. No open state is kept
 * here: the parent passes in which device is open, hears of a press by the device's position, and
 * supplies the refs for the buttons. Cards for absent applications are dropped once, when the
 * module loads, so users of the exported list see the same set.
 */
import type { ReactNode, Ref } from 'react';
import { Link } from 'react-router';
import { ABSENT_APPLICATIONS, APP_STORE_URL, PLAY_STORE_URL } from '../../addresses/site-links.ts';
import { buttonClass } from '../../ui/Button.tsx';
import { Glyph } from '../../ui/glyphs.tsx';
import { RouteLink } from '../../ui/RouteLink.tsx';
import { AppleLogo } from '../sign-in/provider-logos.tsx';
import { DownloadButton, DownloadDetail } from './DesktopDownload.tsx';
import { DeviceFrame, ShotImage } from './device-frames.tsx';
import { HAS_DESKTOP_DOWNLOAD } from './download-choice.ts';
import { bandWidth, type FrameKind, MEDIA_BAND } from './frame-layout.ts';
import styles from './SurfaceCards.module.css';
import { type Screenshot, screenshotById } from './shots.ts';

/**
 * A kind may appear only once in a card, because it is also the React key inside the band.
 */
interface CardDevice {
  kind: FrameKind;
  /**
   * When the lookup finds no picture, the frame is drawn without one.
   */
  shot?: Screenshot['id'];
  /** Pressing it shows more of its surface. */
  opensPanel: boolean;
}

export interface SurfaceCard {
  /** The first decides what the card offers. */
  devices: readonly [CardDevice, ...CardDevice[]];
  /**
   * Used as the heading, as a data attribute on the band and inside the button's hidden text, so
   * it has to read well in "Show DUDAriva for tablet larger".
   */
  name: string;
  /**
   * The card's identity: it is the React key, the first half of the trigger key and the argument
   * for finding the panel's detail. Two cards must not share one.
   */
  path: string;
  /**
   * Shown on the card and again in the lightbox that opens from it.
   */
  blurb: string;
}

/**
 * The order here is the order on the page. The tuple type of the devices refuses an empty list,
 * which is why devices[0] can be read without a check.
 */
const ALL_CARDS: readonly SurfaceCard[] = [
  {
    devices: [
      { kind: 'iphone', shot: 'iphone', opensPanel: true },
      { kind: 'android', shot: 'android', opensPanel: false },
    ],
    name: 'mobile',
    path: '/mirl/iphone',
    blurb: 'A native app with GPS, live widgets, motion sensing and the barometer.',
  },
  {
    devices: [{ kind: 'ipad', shot: 'ipad', opensPanel: true }],
    name: 'tablet',
    path: '/mirl/ipad',
    blurb: 'A large, clear chart for planning on the move. GPS depends on the iPad.',
  },
  {
    devices: [{ kind: 'mac', shot: 'desktop', opensPanel: true }],
    name: 'desktop',
    path: '/mirl/desktop',
    blurb: 'A big screen for studying charts and reading passages back in detail.',
  },
  {
    devices: [{ kind: 'browser', shot: 'web', opensPanel: true }],
    name: 'web',
    path: '/mirl/web',
    blurb: 'Any device, any browser, any time. It is live, with nothing to install.',
  },
];

/**
 * The whole card goes when its path is absent. The mobile card stands under /mirl/iphone, so
 * listing that path as absent removes the Android phone with it.
 */
export const SURFACE_CARDS = ALL_CARDS.filter(({ path }) => !ABSENT_APPLICATIONS.includes(path));

/** One surface: its devices, what it is good for, and how to get it. */
export const SurfaceCardItem = ({
  card,
  openDevice,
  onPress,
  triggerRefFor,
}: {
  card: SurfaceCard;
  /**
   * Position in card.devices, or null when nothing of this card is open. Null equals no position,
   * so every button then reports aria-expanded as false.
   */
  openDevice: number | null;
  /**
   * Gets the position among all the card's devices, counting those that open nothing.
   */
  onPress: (device: number) => void;
  /**
   * Called on each render, so it should hand back the same ref for the same position; otherwise
   * React detaches and reattaches it every time.
   */
  triggerRefFor: (device: number) => Ref<HTMLButtonElement> | undefined;
}) => (
  <li className={styles.card}>
    <div
      data-media-band={card.name}
      className={styles.band}
      style={{
        maxWidth: MEDIA_BAND.width,
        aspectRatio: `${MEDIA_BAND.width} / ${MEDIA_BAND.height}`,
      }}
    >
      {card.devices.map((device, at) =>
        device.opensPanel ? (
          <button
            key={device.kind}
            ref={triggerRefFor(at)}
            type="button"
            aria-haspopup="dialog"
            aria-expanded={openDevice === at}
            data-surface-trigger={card.path}
            className={styles.trigger}
            style={{ width: bandWidth(device.kind) }}
            onClick={() => onPress(at)}
          >
            <FramedShot {...device} />
            <span className="mirl-hidden">Show DUDAriva for {card.name} larger</span>
            <span className={styles.larger}>
              <Glyph size={14}>
                <path d="M4 9V4h5M15 4h5v5M20 15v5h-5M9 20H4v-5" />
              </Glyph>
            </span>
          </button>
        ) : (
          <div key={device.kind} style={{ width: bandWidth(device.kind) }}>
            <FramedShot {...device} />
          </div>
        ),
      )}
    </div>
    <h3 className={styles.name}>{card.name}</h3>
    <p className={styles.blurb}>{card.blurb}</p>
    <div className={styles.control}>
      <CardControl kind={card.devices[0].kind} />
    </div>
    <div className={styles.secondary}>
      <CardSecondary kind={card.devices[0].kind} />
    </div>
  </li>
);

function FramedShot({ kind, shot }: CardDevice) {
  const picture = screenshotById(shot);
  // A missing picture leaves the children undefined, not an empty element, and that lets
  // DeviceFrame put its own placeholder into a browser frame.
  return <DeviceFrame kind={kind}>{picture && <ShotImage shot={picture} />}</DeviceFrame>;
}

/**
 * Desktop is the fall-through at the end, so a new kind that leads a card needs its own test above
 * it.
 */
function CardControl({ kind }: { kind: FrameKind }) {
  if (kind === 'iphone' || kind === 'ipad') return <StoreBadges />;
  if (kind === 'browser') {
    return (
      <Link to="/app/chart" data-card-control className={buttonClass('filled', true)}>
        Open in this browser
      </Link>
    );
  }
  // Fixed at module load and equal for every visitor; which build is offered is left to the
  // button.
  if (HAS_DESKTOP_DOWNLOAD) return <DownloadButton />;
  return (
    <p>
      No download configured —{' '}
      <RouteLink to="/mirl/desktop">what it does and does not do</RouteLink>.
    </p>
  );
}

/**
 * The phone card and the tablet card both show this same pair, so a change here reaches both.
 */
const StoreBadges = () => (
  <>
    <StoreBadge
      which="app-store"
      href={APP_STORE_URL}
      label="Download DUDAriva for iPhone and iPad on the App Store (opens in a new tab)"
      glyph={<AppleLogo />}
      caption="Download on the"
      name="App Store"
    />
    <StoreBadge
      which="play"
      href={PLAY_STORE_URL}
      label="Get DUDAriva for Android on Google Play (opens in a new tab)"
      glyph={
        <svg aria-hidden="true" viewBox="0 0 24 24" width="16" height="16" fill="currentColor">
          <path d="M5 2.5v19L21 12Z" />
        </svg>
      }
      caption="Get it on"
      name="Google Play"
    />
  </>
);

/** Without an address there is no listing yet: the badge stands dimmed. */
function StoreBadge({
  which,
  href,
  label,
  glyph,
  caption,
  name,
}: {
  which: string;
  href: string;
  /**
   * Rendered only in the linked form, where it replaces the visible words for screen readers.
   */
  label: string;
  glyph: ReactNode;
  caption: string;
  name: string;
}) {
  // With an address the hidden label already names the link, so the face is hidden from screen
  // readers to avoid a second reading. Without one, false || undefined gives undefined, React
  // leaves the attribute out, and the face is the only text there is.
  const face = (
    <span data-store-badge-box className={styles.badgeBox} aria-hidden={href !== '' || undefined}>
      {glyph}
      <span>
        <small data-badge-caption>{caption}</small>
        {name}
      </span>
    </span>
  );
  // Spread on both forms, so that styles and selectors find the badge whether or not it is a link.
  const look = { 'data-store-badge': which, className: styles.badge };
  return href === '' ? (
    <span {...look} aria-disabled="true">
      {face}
    </span>
  ) : (
    <a {...look} href={href} target="_blank" rel="noopener noreferrer">
      <span className="mirl-hidden">{label}</span>
      {face}
    </a>
  );
}

/**
 * Chosen by the same leading kind as the control above it. The last paragraph serves both phone
 * and tablet: 'iphone' reads "Android", 'ipad' reads "Android tablets".
 */
function CardSecondary({ kind }: { kind: FrameKind }) {
  // Without a download this is false, which React renders as nothing; the surrounding div stays.
  if (kind === 'mac') return HAS_DESKTOP_DOWNLOAD && <DownloadDetail />;
  if (kind === 'browser') return <BrowserIcons />;
  return (
    <p>
      E-ink colour and monochrome modes — coming to{' '}
      {kind === 'iphone' ? 'Android' : 'Android tablets'}.
    </p>
  );
}

/** A three-spoked circle, a compass, a swirl, a flame, a shield. */
const BROWSER_SHAPES = [
  'M12 3a9 9 0 1 0 0 18 9 9 0 0 0 0-18ZM12 8.5a3.5 3.5 0 1 0 0 7 3.5 3.5 0 0 0 0-7ZM12 8.5h8.2M9 13.7 4.9 6.6M15 13.7l-4.1 7.2',
  'M12 3a9 9 0 1 0 0 18 9 9 0 0 0 0-18ZM16 8l-2.6 5.4L8 16l2.6-5.4Z',
  'M20.5 14.5A9 9 0 1 1 21 12c0 2-1.3 3-3 3h-6c.5 2.5 3 4 6 3M12 15c-2-3 0-6 2.5-6',
  'M12 3c1 3 5 5 5 10a5.5 5.5 0 0 1-11 0c0-2 1-3.5 2-4.5 0 1.5.5 2.5 1.5 3C9.5 8 10 5 12 3Z',
  'M12 3l7 2.5V12c0 4-3 7-7 9-4-2-7-5-7-9V5.5Z',
];

/**
 * The path text serves as the key, so two shapes must differ. The browsers are named only in the
 * hidden sentence, which has to be kept in step with the shapes.
 */
const BrowserIcons = () => (
  <p className={styles.browsers}>
    {BROWSER_SHAPES.map((shape) => (
      <Glyph key={shape} size={19}>
        <path d={shape} />
      </Glyph>
    ))}
    <span className="mirl-hidden">Runs in Chrome, Safari, Edge, Firefox and Brave.</span>
  </p>
);
