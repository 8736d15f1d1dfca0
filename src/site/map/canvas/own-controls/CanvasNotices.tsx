import type { TileAccessError } from '../../../tiles/mirl-tile-token.ts';
import { Button } from '../../../ui/Button.tsx';
import { Card } from '../../../ui/Card.tsx';
import { WarningGlyph } from '../../../ui/glyphs.tsx';
import { LoaderGlyph, RefreshGlyph } from '../canvas-glyphs.tsx';
import styles from './CanvasNotices.module.css';

export const LoadingTiles = () => (
  <div className={styles.overlay}>
    <div className={styles.loading} role="status">
      <span className={styles.spinner}>
        <LoaderGlyph />
      </span>
      Loading tiles…
    </div>
  </div>
);

export const NoGraphics = () => (
  <div className={styles.overlay}>
    <Card isRaised className={styles.card} role="alert">
      <h2 className={styles.title}>
        <WarningGlyph size={22} />
        The chart can't be drawn now
      </h2>
      <p>
        The browser has stopped the graphics of this page. The chart comes back by itself as soon as
        it can.
      </p>
      <p className={styles.note}>If it takes long, close other pages or restart the browser.</p>
    </Card>
  </div>
);

/** Why there is no chart, and the way to ask again. */
export const MintErrorCard = ({
  error,
  region,
  onRetry,
}: {
  error: TileAccessError;
  region: string;
  onRetry(): void;
}) => (
  <div className={styles.refused}>
    <Card isRaised className={styles.card} role="alert">
      <h2 className={styles.title}>
        <WarningGlyph size={22} />
        Tile token mint failed
      </h2>
      <p>
        {error.code} — {error.message}
      </p>
      <p className={styles.note}>
        {error.code === 'network_error'
          ? 'The chart service is out of reach. Try again once this device is online.'
          : `Sign in again, and check that the chart service covers ${region}.`}
      </p>
      <Button onClick={onRetry}>
        <RefreshGlyph />
        Retry
      </Button>
    </Card>
  </div>
);
