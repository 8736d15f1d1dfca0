import { NO_VALUE } from '../../../instruments/position-fix/position-formats.ts';
import { formatDegreesMinutes } from '../../../lib/degrees.ts';
import { useChartScreen } from '../../chart-frame/chart-screen.ts';
import { nightWatchAttribute } from '../../display/night-watch-visibility.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { useCopyNote } from '../../ui/use-copy-note.ts';
import { usePlaceName } from '../place/use-place-name.ts';
import type { PositionReading } from '../position-reading.ts';
import {
  useBoatPosition,
  useOwnSwitch,
  usePositionReading,
  useSourceInForce,
} from '../use-boat-position.ts';
import { spokenPlace } from '../words/place-words.ts';
import { POSITION_BAR_WORDS } from '../words/position-bar-words.ts';
import { CARD_WORDS as WORDS } from './readout-words.ts';
import styles from './WhereAmICard.module.css';
import { describeWhereAmI, placeNamingPoint, type WhereAmIModel } from './where-am-i.ts';

/** The boat's position, which one press copies, under the name of the water she is in. */
export function WhereAmICard() {
  const { map, region } = useChartScreen();
  const { turnOn } = useBoatPosition();
  const ownSwitch = useOwnSwitch();
  const reading = usePositionReading();
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const { chosen } = useSourceInForce();
  const place = usePlaceName(map, region, placeNamingPoint(reading));
  const model = describeWhereAmI({
    reading,
    units,
    place,
    ownSwitch,
    feed: chosen,
  });
  const { note, copy } = useCopyNote();
  const { label, coordinates, action, tone } = model;
  const position = coordinates && formatDegreesMinutes(coordinates.latitude, coordinates.longitude);
  const name = model.place?.kind === 'inside' ? `${model.place.place.name} — ` : '';
  const press = () => {
    if (action === 'turnOn') turnOn();
    else if (position) void copy(name + position);
  };
  const value = action === 'turnOn' ? POSITION_BAR_WORDS.turnOn : (note ?? position ?? NO_VALUE);
  return (
    <button
      type="button"
      className={`mirl-where-am-i mirl-chrome-interactive mirl-focus ${styles.card}`}
      aria-label={spokenCard(model, position, reading)}
      disabled={action === null}
      data-tone={note ? undefined : tone}
      data-testid="chart.whereAmI"
      onClick={press}
      {...nightWatchAttribute('whereAmI')}
    >
      <span className={styles.label}>{label}</span>
      <strong className={styles.value}>{value}</strong>
    </button>
  );
}

function spokenCard(
  { label, action, place }: WhereAmIModel,
  position: string | null,
  { state, stale }: PositionReading,
): string {
  if (action === 'turnOn') return `${WORDS.asks} ${label}. ${POSITION_BAR_WORDS.turnOnName}.`;
  const isWithheld = state.kind === 'fixed' && !stale;
  const offer = position
    ? `${position}. ${WORDS.copies}`
    : isWithheld
      ? WORDS.withheld
      : WORDS.nothingToCopy;
  return `${WORDS.asks} ${(place && spokenPlace(place)) ?? label}. ${offer}`;
}
