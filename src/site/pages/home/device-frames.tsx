/*
 * Draws a screen inside the picture of its device, at card or popup size. DeviceFrame sets the
 * outer box from frameGeometry, DeviceScreen places the content in it by percentages, and the
 * device drawing follows as an image. A browser has no drawing and gets a placeholder when it has
 * no content.
 */
import type { ReactNode } from 'react';
import { classes } from '../../ui/classes.ts';
import styles from './device-frames.module.css';
import {
  FRAME_ART,
  FRAME_LAYOUTS,
  type FrameKind,
  type FrameScale,
  frameGeometry,
} from './frame-layout.ts';
import type { Screenshot } from './shots.ts';

interface FrameProps {
  scale?: FrameScale;
  children?: ReactNode;
}

/** A screen in the drawing of its device. */
export const DeviceFrame = ({
  kind,
  scale = 'card',
  children,
}: FrameProps & { kind: FrameKind }) => (
  <div style={frameGeometry(kind, scale).style} data-frame-scale={scale}>
    <DeviceScreen kind={kind} scale={scale}>
      {children ?? (kind === 'browser' && <EmptyBrowser />)}
    </DeviceScreen>
    {kind !== 'browser' && <FrameDrawing kind={kind} />}
  </div>
);

/**
 * The percentages refer to the frame's box, so the slot keeps its place however wide the frame
 * becomes.
 */
function DeviceScreen({ kind, scale = 'card', children }: FrameProps & { kind: FrameKind }) {
  const { x, y, r } = frameGeometry(kind, scale);
  const { left, top, width, height, radius } = FRAME_LAYOUTS[kind].slot;
  return (
    <div
      data-screen-slot={kind}
      className={classes(styles.screen, kind === 'browser' && styles.browser)}
      style={{
        left: x(left),
        top: y(top),
        width: x(width),
        height: y(height),
        borderRadius: r(radius, width, height),
      }}
    >
      {children}
    </div>
  );
}

/**
 * The viewBox supplies the width and height attributes, so the browser knows the drawing's
 * proportions before it loads. The type shuts out 'browser', which has no art.
 */
const FrameDrawing = ({ kind }: { kind: keyof typeof FRAME_ART }) => (
  <img
    src={FRAME_ART[kind].src}
    {...FRAME_ART[kind].viewBox}
    alt=""
    aria-hidden="true"
    decoding="async"
    className={styles.drawing}
  />
);

const EmptyBrowser = () => (
  <span className={styles.empty}>
    <img src="/zavo-mark.svg" width={939} height={1266} alt="" aria-hidden="true" />
  </span>
);

/**
 * The width and height reserve the space before loading; the source set lets the browser choose by
 * pixel density.
 */
export const ShotImage = ({ shot }: { shot: Screenshot }) => (
  <img
    src={shot.src}
    srcSet={`${shot.src} 1x, ${shot.src15} 1.5x, ${shot.src3} 3x`}
    width={shot.width}
    height={shot.height}
    alt={shot.alt}
    loading={shot.loading}
    decoding="async"
    className={styles.shot}
  />
);

/**
 * The spread comes first, so the alt text, decoding and class given here win over equal names in
 * shot.large.
 */
export const LargeShot = ({ shot }: { shot: Screenshot }) => (
  <img {...shot.large} alt={shot.alt} decoding="async" className={styles.shot} />
);
