/*
 * Opens a modal dialog over the page with a framed picture of one surface, what runs there and
 * what doesn't. The parent decides whether it exists: mounting shows it and unmounting closes it,
 * while the close button, Escape, a press outside and the link at the end merely call onClose.
 * Keyboard focus is kept within the dialog as long as it is open and goes back to the given
 * element afterwards.
 */
import {
  type KeyboardEvent,
  type MouseEvent,
  type RefObject,
  useId,
  useLayoutEffect,
  useRef,
} from 'react';
import { createPortal } from 'react-dom';
import { Link } from 'react-router';
import { Glyph } from '../../ui/glyphs.tsx';
import { DeviceFrame, LargeShot } from './device-frames.tsx';
import type { FrameKind } from './frame-layout.ts';
import styles from './ScreenshotLightbox.module.css';
import type { Screenshot } from './shots.ts';
import type { SurfaceDetail } from './surface-detail.ts';

/**
 * Matches come in document order, which keepFocusInside takes for the Tab order: the close button
 * is the first and the link to the surface's page the last.
 */
const FOCUSABLE =
  'a[href], button:not(:disabled), input, select, textarea, [tabindex]:not([tabindex="-1"])';

/** The large picture of a surface, with what runs there and what can't. */
export function ScreenshotLightbox({
  detail,
  kind,
  shot,
  blurb,
  onClose,
  returnFocusRef,
}: {
  detail: SurfaceDetail;
  kind: FrameKind;
  /**
   * Without a shot the device frame is drawn empty.
   */
  shot: Screenshot | undefined;
  blurb: string;
  onClose: () => void;
  returnFocusRef: RefObject<HTMLElement | null> | undefined;
}) {
  const id = useId();
  const dialog = useRef<HTMLDialogElement>(null);
  // showModal needs the element in the document, which a layout effect ensures, and running before
  // the paint avoids a frame without the dialog. On the way out, close comes before focus: while
  // the modal is open the page behind it is inert and can't take focus.
  useLayoutEffect(() => {
    const element = dialog.current!;
    element.showModal();
    return () => {
      element.close();
      // Not every browser gives a pressed button the focus that it could return.
      returnFocusRef?.current?.focus({ preventScroll: true });
    };
  }, [returnFocusRef]);
  const closeOutside = ({ target }: MouseEvent) => {
    // Presses inside have a child as their target; the dialog itself is hit only beside the panel
    // or on the backdrop. As this listens for the press and not the click, dragging from inside to
    // outside closes nothing.
    if (target === dialog.current) onClose();
  };
  return createPortal(
    <dialog
      ref={dialog}
      aria-labelledby={id}
      className={`theme-standard chart-dusk ${styles.dialog}`}
      onMouseDown={closeOutside}
      onKeyDown={keepFocusInside}
      onCancel={(event) => {
        // The browser would close the dialog by itself and the parent would still think it open.
        // Preventing that leaves onClose as the one way out.
        event.preventDefault();
        onClose();
      }}
    >
      <div className={styles.panel}>
        <header className={styles.head}>
          <div>
            <h2 id={id}>
              {detail.name} <small>{detail.short}</small>
            </h2>
            <p>{detail.status}</p>
          </div>
          <button type="button" className={styles.close} onClick={onClose}>
            <span className="mirl-hidden">Close {detail.name} details</span>
            <Glyph size={24}>
              <path d="M6 6l12 12M18 6 6 18" />
            </Glyph>
          </button>
        </header>
        <div className={styles.body}>
          <div className={styles.frame}>
            <DeviceFrame kind={kind} scale="popup">
              {shot && <LargeShot shot={shot} />}
            </DeviceFrame>
          </div>
          <div className={styles.side}>
            <p>{blurb}</p>
            <Runs {...detail} />
            <Limits {...detail} />
            <Link to={detail.path} onClick={onClose}>
              Everything about {detail.name} →
            </Link>
          </div>
        </div>
      </div>
    </dialog>,
    document.body,
  );
}

const Runs = ({ runsHeading, runsCount, runs }: SurfaceDetail) => (
  <section>
    <h3>{runsHeading}</h3>
    <p>{runsCount} of the capabilities DUDAriva publishes.</p>
    <dl>
      {runs.map(({ title, names }) => (
        <div key={title}>
          <dt>{title}</dt>
          <dd>{names.join(' · ')}</dd>
        </div>
      ))}
    </dl>
  </section>
);

/**
 * An empty list gives false, for which React draws nothing, so no heading stands without items.
 */
const Limits = ({ limitsHeading, limitsNote, limits }: SurfaceDetail) =>
  limits.length > 0 && (
    <section>
      <h3>{limitsHeading}</h3>
      {limitsNote && <p>{limitsNote}</p>}
      <ul>
        {limits.map(({ name, blurb }) => (
          <li key={name}>
            <strong>{name}</strong>
            {blurb}
          </li>
        ))}
      </ul>
    </section>
  );

/** The browser's own buttons would come between the last element and the first. */
function keepFocusInside(event: KeyboardEvent<HTMLDialogElement>): void {
  // What lies beneath listens for Escape, too.
  if (event.key === 'Escape') event.stopPropagation();
  if (event.key !== 'Tab') return;
  const inside = [...event.currentTarget.querySelectorAll<HTMLElement>(FOCUSABLE)];
  const [first, last] = [inside[0], inside.at(-1)];
  const { activeElement } = document;
  // Focus may lie on none of the listed elements, for example on the body; Tab then leads to the
  // first in either direction.
  const isInside = inside.some((element) => element === activeElement);
  const next = !isInside || (!event.shiftKey && activeElement === last) ? first : null;
  // Only the edges are handled: Tab on the last goes to the first, Shift+Tab on the first to the
  // last. In between, or with nothing focusable, there is no goal and the browser moves the focus
  // itself.
  const goal = next ?? (event.shiftKey && activeElement === first ? last : null);
  if (!goal) return;
  event.preventDefault();
  goal.focus();
}
