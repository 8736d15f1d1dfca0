import { useEffect, useId, useRef, useState } from 'react';
import { RailPart } from '../../chart-frame/RailPart.tsx';
import type { RailClaim } from '../../chart-frame/rail-room.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { classes } from '../../ui/classes.ts';
import { IconButton } from '../../ui/IconButton.tsx';
import { useAis, useAisSight } from '../ais-context.tsx';
import type { AisLookout, AisSight } from '../ais-lookout.ts';
import {
  AIS_NOTES,
  aisHandleLabel,
  aisSourceLine,
  hiddenOwnLine,
  AIS_TAB_WORDS as WORDS,
} from '../ais-words.ts';
import { isSounding } from '../alarms/alerts.ts';
import { type AisWatch, isLiveDistress } from '../alarms/watch.ts';
import { AisDistressGlyph } from '../vessels/AisGlyphs.tsx';
import { AisAlertList } from './AisAlertList.tsx';
import styles from './AisTab.module.css';
import { AisTargetList } from './AisTargetList.tsx';
import { AisWatchState } from './AisWatchState.tsx';

/** An alarm is told whole, also where there is room for nothing else. */
const ALARM: RailClaim = [
  { rank: 'alarm', least: 132 },
  { rank: 'watch', least: 184 },
  { rank: 'room', least: 320 },
];
const CLOSED_ALARM: RailClaim = [{ rank: 'alarm', least: 44 }];
const CLOSED: RailClaim = [{ rank: 'watch', least: 44 }];
const OPEN: RailClaim = [...CLOSED, { rank: 'opened', least: 164 }];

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
  const isSoundingNow = alerts.some(isSounding);
  const steps = isSoundingNow ? (isOpen ? ALARM : CLOSED_ALARM) : isOpen ? OPEN : CLOSED;
  const handle = (isExpanded: boolean) => (
    <button
      type="button"
      className={classes(styles.handle, 'mirl-chrome-interactive mirl-focus')}
      aria-label={aisHandleLabel(watch.state, { vessels, beacons, alarms })}
      aria-expanded={isExpanded}
      aria-controls={isExpanded ? panelId : undefined}
      data-severity={isAlarm ? 'alarm' : watch.state === 'watching' ? 'calm' : 'caution'}
      data-testid="chart.ais"
      onClick={() => setOpen(!isOpen)}
    >
      {isCalling ? <AisDistressGlyph mode="active" /> : <span className={styles.lamp} />}
      {WORDS.handle} {isUncounted ? '—' : vessels}
    </button>
  );
  const told = { lookout, sight, watch, units };
  const state = <AisWatchState key="state" sight={sight} watch={watch} units={units} />;
  const isWatching = watch.state === 'watching';
  // What the watch can't do comes before what it sees.
  const rest = (
    <>
      {!isWatching && state}
      {watch.state !== 'layerHidden' && (
        <AisTargetList rows={watch.rows} alerts={alerts} units={units} />
      )}
      {!isSoundingNow && alerts.length > 0 && <AisAlertList {...told} />}
      {isWatching && state}
      {hiddenOwnMmsi !== null && <p>{hiddenOwnLine(hiddenOwnMmsi, ownMmsi)}</p>}
      <p className={styles.note}>{AIS_NOTES.standing}</p>
    </>
  );
  const panel = (isWhole: boolean) => (
    <section
      id={panelId}
      aria-label={WORDS.heading}
      className={classes(styles.panel, 'mirl-chrome-interactive')}
    >
      {isWhole && (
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
      )}
      {isSoundingNow && (
        <AisAlertList {...told} isShort={!isWhole}>
          {isWhole && rest}
        </AisAlertList>
      )}
      {!isSoundingNow && isWhole && <div className={styles.rest}>{rest}</div>}
    </section>
  );
  return (
    <RailPart steps={steps}>
      {(granted) => {
        const hasPanel = isOpen && (isSoundingNow || granted > 1);
        return (
          <>
            {hasPanel && panel(granted === steps.length)}
            {(!hasPanel || granted > 1) && handle(hasPanel)}
          </>
        );
      }}
    </RailPart>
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
