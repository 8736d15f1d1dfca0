import type { ReactNode } from 'react';
import type { DistanceUnits } from '../../../lib/units.ts';
import { Button } from '../../ui/Button.tsx';
import type { AisLookout, AisSight } from '../ais-lookout.ts';
import {
  AIS_ALERT_WORDS,
  AIS_NOTES,
  alertText,
  silencedText,
  AIS_TAB_WORDS as WORDS,
} from '../ais-words.ts';
import {
  type AisAlert,
  alertKey,
  awaitsAnswer,
  isSounding,
  soundingFirst,
} from '../alarms/alerts.ts';
import type { AisWatch } from '../alarms/watch.ts';
import { AisDistressGlyph } from '../vessels/AisGlyphs.tsx';
import styles from './AisTab.module.css';

/** What has raised the alarm, and what can be done about the noise. */
export function AisAlertList({
  lookout,
  sight,
  watch,
  units,
  isShort = false,
  children,
}: {
  lookout: Pick<AisLookout, 'acknowledge' | 'acknowledgeAll' | 'silence'>;
  sight: AisSight;
  watch: AisWatch;
  units: DistanceUnits;
  /** There is no room for every alert, nor for a button beside each. */
  isShort?: boolean;
  /** What is scrolled together with the alerts, below them. */
  children?: ReactNode;
}) {
  const { alerts, silence } = sight.alerts;
  const calls = alerts.filter(({ kind }) => kind === 'distress');
  const others = alerts.filter(({ kind }) => kind !== 'distress');
  const acknowledge = (alert: AisAlert) =>
    awaitsAnswer(alert) && (
      <Button
        look="outline"
        className={styles.act}
        onClick={() => lookout.acknowledge(alertKey(alert))}
      >
        {WORDS.acknowledge}
      </Button>
    );
  // With one alert, both of its buttons stand side by side.
  const only = alerts.length === 1 ? alerts[0] : undefined;
  const list = (shown: readonly AisAlert[]) =>
    shown.length > 0 && (
      <ul className={styles.raised}>
        {shown.map((alert) => (
          <li key={alertKey(alert)} data-kind={alert.kind} data-sounding={isSounding(alert)}>
            <p>
              <strong>
                {alert.kind === 'distress' && <AisDistressGlyph mode="active" />}
                {AIS_ALERT_WORDS[alert.kind]}
              </strong>
              {alertText(alert, rowOf(watch, alert), watch, units)}
            </p>
            {!only && !(isShort && alert.kind !== 'distress') && acknowledge(alert)}
          </li>
        ))}
      </ul>
    );
  return (
    <div className={styles.alarm}>
      <div className={styles.alerts}>
        {list(calls)}
        {calls.length > 0 && <p>{AIS_NOTES.notAlerted}</p>}
        {list(isShort ? soundingFirst(others) : others)}
        {children}
      </div>
      <div className={styles.actions}>
        {only && acknowledge(only)}
        {(others.length > 1 || (isShort && !only)) && others.some(awaitsAnswer) && (
          <Button look="outline" className={styles.act} onClick={lookout.acknowledgeAll}>
            {WORDS.acknowledgeAll}
          </Button>
        )}
        <Button look="outline" className={styles.act} onClick={lookout.silence}>
          {silence ? silencedText(silence.until - sight.now) : WORDS.silence}
        </Button>
      </div>
    </div>
  );
}

const rowOf = ({ rows }: AisWatch, alert: AisAlert) =>
  rows.find(({ target }) => alert.kind !== 'watchLost' && target.mmsi === alert.mmsi);
