import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { usePinnedElement } from '../map/overlays/use-pinned-element.ts';
import { usePreference } from '../preferences/use-preference.ts';
import styles from './MobMarkLayer.module.css';
import { MOB_MARK } from './mob-mark.ts';

const OUTLINE = 'M25,54L13.2,28.4A13,13 0 1 1 36.8,28.4Z';

/** A swimmer in a pin, whose tip is where the boat was when the mark was made. */
export function MobMarkLayer() {
  const { map } = useChartScreen();
  const [mark] = usePreference(MOB_MARK);
  const at = mark?.kind === 'positioned' ? mark : null;
  const pin = usePinnedElement<SVGSVGElement>(map, at?.latitude, at?.longitude);
  if (!map || !at) return null;
  return (
    <div className={styles.layer}>
      <svg
        ref={pin}
        className={styles.pin}
        viewBox="0 0 50 58"
        aria-hidden="true"
        data-above-figures
        data-testid="chart.mobPin"
      >
        <path className={styles.halo} d={OUTLINE} />
        <path className={styles.body} d={OUTLINE} />
        <circle className={styles.head} cx="29" cy="18.8" r="2.7" />
        <g className={styles.swimmer}>
          <path d="M18.4,24.6Q23.4,24.8 28.4,22.2" strokeWidth="2.9" />
          <path d="M25.6,23.2Q24.2,17.8 19.4,17.8" strokeWidth="2.5" />
          <path d="M18.6,28Q25,30.4 31.4,28" strokeWidth="1.8" />
        </g>
      </svg>
    </div>
  );
}
