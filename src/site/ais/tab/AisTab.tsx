import { useEffect, useId, useRef, useState } from 'react';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { classes } from '../../ui/classes.ts';
import { IconButton } from '../../ui/IconButton.tsx';
import { isSounding } from '../../veverer/ais/alerts.ts';
import { type AisWatch, isLiveDistress } from '../../veverer/ais/watch.ts';
import { useAis, useAisSight } from '../ais-context.tsx';
import type { AisLookout, AisSight } from '../ais-lookout.ts';
import {
  AIS_NOTES,
  aisHandleLabel,
  aisSourceLine,
  hiddenOwnLine,
  AIS_TAB_WORDS as WORDS,
} from '../ais-words.ts';
import { AisDistressGlyph } from '../vessels/AisGlyphs.tsx';
import { AisAlertList } from './AisAlertList.tsx';
import styles from './AisTab.module.css';
import { AisTargetList } from './AisTargetList.tsx';
import { AisWatchState } from './AisWatchState.tsx';

/** The watch at the chart's edge: how it stands, and on demand all that it sees. */
export function AisTab() {
  const { lookout } = useAis();
  const sight = useAisSight((whole) => whole, null);
  return lookout && sight?.watch ? (
    <WatchTab lookout={lookout} sight={sight} watch={sight.watch} />
  ) : null;
}

function WatchTab({
  lookout,
  sight,
  watch,
}: {
  lookout: AisLookout;
  sight: AisSight;
  watch: AisWatch;
}) {
  const { ownMmsi } = useAis();
  const { alerts } = sight.alerts;
  const [isOpen, setOpen] = useOpenOnAlarm(alerts.filter(isSounding).length);
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const panelId = useId();
  const beacons = watch.rows.filter(isLiveDistress).length;
  const alarms = watch.rows.filter((row) => row.meetsAlarm).length;
  const isCalling = beacons > 0 || alerts.some(({ kind }) => kind === 'distress');
  const isAlarm = alerts.some(isSounding) || alarms + beacons > 0;
  const vessels = watch.rows.length;
  const isUncounted =
    watch.state === 'layerHidden' || (vessels === 0 && watch.state === 'feedLost');
  const { hiddenOwnMmsi } = sight.picture;
  return (
    <div className={styles.tab}>
      {isOpen && (
        <section
          id={panelId}
          aria-label={WORDS.heading}
          className={classes(styles.panel, 'mirl-chrome-interactive')}
        >
          <header className={styles.head}>
            <h2>{WORDS.heading}</h2>
            <IconButton
              icon="xmark"
              size={16}
              className={styles.close}
              label={WORDS.collapse}
              onClick={() => setOpen(false)}
            />
            <p className={styles.source}>{aisSourceLine(sight.sourceLabel)}</p>
          </header>
          <AisWatchState sight={sight} watch={watch} units={units} />
          {hiddenOwnMmsi !== null && <p>{hiddenOwnLine(hiddenOwnMmsi, ownMmsi)}</p>}
          {alerts.length > 0 && (
            <AisAlertList lookout={lookout} sight={sight} watch={watch} units={units} />
          )}
          {watch.state !== 'layerHidden' && (
            <AisTargetList rows={watch.rows} alerts={alerts} units={units} />
          )}
          <p className={styles.note}>{AIS_NOTES.standing}</p>
        </section>
      )}
      <button
        type="button"
        className={classes(styles.handle, 'mirl-chrome-interactive mirl-focus')}
        aria-label={aisHandleLabel(watch.state, { vessels, beacons, alarms })}
        aria-expanded={isOpen}
        aria-controls={isOpen ? panelId : undefined}
        data-severity={isAlarm ? 'alarm' : watch.state === 'watching' ? 'calm' : 'caution'}
        data-testid="chart.ais"
        onClick={() => setOpen(!isOpen)}
      >
        {isCalling ? <AisDistressGlyph mode="active" /> : <span className={styles.lamp} />}
        {WORDS.handle} {isUncounted ? '—' : vessels}
      </button>
    </div>
  );
}

/** Opens whenever more alerts sound than before; only the user closes it. */
function useOpenOnAlarm(sounding: number) {
  const [isOpen, setOpen] = useState(sounding > 0);
  const before = useRef(sounding);
  useEffect(() => {
    if (sounding > before.current) setOpen(true);
    before.current = sounding;
  }, [sounding]);
  return [isOpen, setOpen] as const;
}
