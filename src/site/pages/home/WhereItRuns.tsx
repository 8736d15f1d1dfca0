/*
 * Lays out the surface cards and opens a lightbox for the device that was pressed. A single piece
 * of state holds the card's path and the device's position; it marks the pressed button as
 * expanded and decides which lightbox is mounted. A map of refs, made once, links each device to
 * its button, and the lightbox receives the matching ref as the place to return focus to.
 */
import { createRef, type RefObject, useState } from 'react';
import { RouteLink } from '../../ui/RouteLink.tsx';
import { ScreenshotLightbox } from './ScreenshotLightbox.tsx';
import { SURFACE_CARDS, SurfaceCardItem } from './SurfaceCards.tsx';
import { screenshotById } from './shots.ts';
import { surfaceDetailFor } from './surface-detail.ts';
import styles from './WhereItRuns.module.css';

type Triggers = ReadonlyMap<string, RefObject<HTMLButtonElement | null>>;

/**
 * The second device of the phone card gets "/mirl/iphone#1". Refs are stored and looked up through
 * this one function, so both sides agree.
 */
const triggerKey = (path: string, device: number) => `${path}#${device}`;

/**
 * Makes a ref for every device, even one without a button; such a ref just stays null. That keeps
 * positions equal to those in card.devices.
 */
const makeTriggers = (): Triggers =>
  new Map(
    SURFACE_CARDS.flatMap(({ path, devices }) =>
      devices.map((_, at) => [triggerKey(path, at), createRef<HTMLButtonElement>()] as const),
    ),
  );

/** Every device that it runs on, with a chart; a press shows more of one. */
export function WhereItRunsSection() {
  // One value for the whole section, so two lightboxes can't be open together.
  const [open, setOpen] = useState<{ path: string; device: number } | null>(null);
  // The function itself is passed, not its result, so React calls it for the initial state only
  // and the refs survive later renders.
  const [triggers] = useState(makeTriggers);
  return (
    <section aria-labelledby="where-it-runs" className={styles.section}>
      <h2 id="where-it-runs" className="mirl-hidden">
        Where DUDAriva runs
      </h2>
      <ul className={styles.cards}>
        {SURFACE_CARDS.map((card) => (
          <SurfaceCardItem
            key={card.path}
            card={card}
            openDevice={open?.path === card.path ? open.device : null}
            onPress={(device) => setOpen({ path: card.path, device })}
            triggerRefFor={(device) => triggers.get(triggerKey(card.path, device))}
          />
        ))}
      </ul>
      {SURFACE_CARDS.length > 1 && <SyncLine />}
      {open && (
        <OpenLightbox
          key={triggerKey(open.path, open.device)}
          {...open}
          onClose={() => setOpen(null)}
          trigger={triggers.get(triggerKey(open.path, open.device))}
        />
      )}
    </section>
  );
}

/**
 * Turns the stored path and position back into data. The parent keys it by both, so another device
 * mounts a fresh lightbox instead of reusing the old one's state.
 */
function OpenLightbox({
  path,
  device,
  onClose,
  trigger,
}: {
  path: string;
  device: number;
  onClose: () => void;
  trigger: RefObject<HTMLButtonElement | null> | undefined;
}) {
  const card = SURFACE_CARDS.find((each) => each.path === path);
  const shown = card?.devices[device];
  const detail = surfaceDetailFor(path);
  // Nothing is drawn unless all three are found, so each path with a device that opens a panel
  // needs its entry in surface-detail.
  if (!card || !shown || !detail) return null;
  return (
    <ScreenshotLightbox
      detail={detail}
      kind={shown.kind}
      shot={screenshotById(shown.shot)}
      blurb={card.blurb}
      onClose={onClose}
      returnFocusRef={trigger}
    />
  );
}

const SyncLine = () => (
  <p className={styles.sync}>
    One account — Routes and Waypoints seamlessly sync between them.{' '}
    <RouteLink to="/mirl">What else moves between devices</RouteLink>
  </p>
);
