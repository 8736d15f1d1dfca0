import styles from './TideStationMarker.module.css';
import { TIDE_WORDS } from './tide-words.ts';

/** The sign of a tide station. */
export const TideStationMarker = ({ size = 18, name }: { size?: number; name: string }) => (
  <svg
    role="img"
    aria-label={TIDE_WORDS.marker(name)}
    className={styles.marker}
    width={size}
    height={size}
    viewBox="0 0 18 18"
  >
    <path className={styles.diamond} d="M9 1.5 16.5 9 9 16.5 1.5 9Z" />
    <path className={styles.bar} d="M4.5 9h9" />
  </svg>
);
