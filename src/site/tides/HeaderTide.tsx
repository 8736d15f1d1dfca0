import { Link } from 'react-router';
import type { LatLon } from '../../lib/geodesy.ts';
import { useHasScreen } from '../ui/has-screen.ts';
import styles from './HeaderTide.module.css';
import { formatTideHeight } from './tide-formats.ts';
import type { TideDirection } from './tide-sample.ts';
import { useTide } from './use-tide.ts';

const MARKS: Readonly<Record<TideDirection, string>> = { Rising: '▲', Falling: '▼', Turning: '—' };
const WEB_CLIENT = '/mirl/web';

/** The tide at the nearest station in a line of the site's header. */
export function HeaderTide({ lat, lon }: LatLon) {
  const { state, sample, bundle } = useTide(lat, lon, true);
  const hasScreen = useHasScreen();
  if (state !== 'reading' || !sample || !bundle || !hasScreen(WEB_CLIENT)) return null;
  const { name } = bundle.station;
  const tide = formatTideHeight(sample.heightMeters, 'FT');
  const direction = sample.direction.toLowerCase();
  return (
    <Link
      to={WEB_CLIENT}
      className={styles.chip}
      aria-label={`Tide at ${name}: ${tide}, ${direction}`}
    >
      <span aria-hidden="true">{MARKS[sample.direction]}</span>
      <span className={styles.name}>{name}</span>
      <span className={styles.tide}>
        {tide} {direction}
      </span>
    </Link>
  );
}
