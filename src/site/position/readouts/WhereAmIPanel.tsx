import type { ReactNode } from 'react';
import type { NmeaSource } from '../../../instruments/feeds/feed-records.ts';
import {
  formatCourse,
  formatKnots,
  NO_VALUE,
} from '../../../instruments/position-fix/position-formats.ts';
import { formatDegreesMinutes } from '../../../lib/degrees.ts';
import { useChartScreen } from '../../chart-frame/chart-screen.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { Button } from '../../ui/Button.tsx';
import { SfIcon } from '../../ui/icons/SfIcon.tsx';
import { useCopyNote } from '../../ui/use-copy-note.ts';
import { currentFix, usableFix } from '../position-reading.ts';
import {
  useBoatPosition,
  useOwnSwitch,
  usePositionReading,
  useSourceInForce,
} from '../use-boat-position.ts';
import { toleranceNote } from '../words/accuracy-words.ts';
import { marksUncertain, positionNoticeBody, positionSourceText } from '../words/position-words.ts';
import { AUTOMATIC_SWITCH_WORDS } from '../words/source-change-words.ts';
import { voicePanelText } from '../words/source-voice.ts';
import { WHERE_AM_I_WORDS as WORDS } from '../words/where-am-i-words.ts';
import { MOTION_WORDS } from './readout-words.ts';
import styles from './WhereAmIPanel.module.css';

/** The boat's position, its motion and its source at length. */
export function WhereAmIPanel() {
  const reading = usePositionReading();
  const { turnOn, turnOff } = useBoatPosition();
  const ownSwitch = useOwnSwitch();
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const { signal, chosen } = useSourceInForce();
  const { state, quality, stale, voice } = reading;
  const isOn = ownSwitch === 'on';
  const fix = usableFix(reading);
  const motion = currentFix(reading);
  const { speed, speedUnit, course, courseUnit } = MOTION_WORDS;
  return (
    <div className={styles.panel}>
      <Section title={WORDS.positionHeading}>
        <strong
          className={styles.position}
          data-degraded={(quality && marksUncertain(quality.tier)) || undefined}
          data-testid="whereAmI.position"
        >
          {fix ? formatDegreesMinutes(fix.latitude, fix.longitude) : NO_VALUE}
        </strong>
        {quality && <p>{toleranceNote(quality, units)}</p>}
        <p>{positionNoticeBody(state, quality, stale, units, null, voice)}</p>
        {ownSwitch ? (
          <Button look="outline" wide aria-pressed={isOn} onClick={isOn ? turnOff : turnOn}>
            <SfIcon name={isOn ? 'location.slash' : 'location.circle'} size={18} />
            {isOn ? WORDS.turnOff : WORDS.turnOn}
          </Button>
        ) : (
          <p>{runsWords(chosen)}</p>
        )}
      </Section>
      <Section title={WORDS.motionHeading}>
        <dl className={styles.motion}>
          <dt>{speed}</dt>
          <dd>{motion ? `${formatKnots(motion.speedMps)} ${speedUnit}` : NO_VALUE}</dd>
          <dt>{course}</dt>
          <dd>{motion ? `${formatCourse(motion.courseDegreesTrue)} ${courseUnit}` : NO_VALUE}</dd>
        </dl>
        <p>{voicePanelText(voice, 'motionSource')}</p>
      </Section>
      {fix && <ShareSection />}
      <Section title={WORDS.sourceHeading}>
        <p className={styles.source}>{positionSourceText(reading, units)}</p>
        {signal && (
          <p className={styles.source}>{AUTOMATIC_SWITCH_WORDS.inUse(signal.source.label)}</p>
        )}
        {voice.sourceBody.map((paragraph) => (
          <p key={paragraph}>{paragraph}</p>
        ))}
        <p>{voicePanelText(voice, 'noHeadingBody')}</p>
        <p>{voicePanelText(voice, 'courseIsNotHeading')}</p>
        <p>{WORDS.placeName}</p>
      </Section>
    </div>
  );
}

/** Why the position can't be switched off here, and where it can be changed. */
function runsWords(chosen: NmeaSource | null): string {
  if (!chosen) return WORDS.feedRunsItself;
  return chosen.kind === 'signalk' ? WORDS.serverRuns : WORDS.feedRuns;
}

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className={styles.section}>
    <h3>{title}</h3>
    {children}
  </section>
);

/** A link to where the boat is now; it shows on the chart what it will show to others. */
function ShareSection() {
  const { map, shareLink } = useChartScreen();
  const position = useBoatPosition();
  const { note, copy } = useCopyNote();
  if (!map) return null;
  const share = () => {
    const fix = usableFix(position.get());
    if (!fix) return;
    const { latitude: lat, longitude: lon } = fix;
    map.flyTo({ center: [lon, lat], essential: true });
    void copy(shareLink({ lat, lon, zoom: map.getZoom() }));
  };
  return (
    <Section title={WORDS.shareHeading}>
      <p>{WORDS.shareBody}</p>
      <p>{WORDS.shareOutlives}</p>
      <p>{WORDS.shareNeedsAccount}</p>
      <Button look="outline" wide onClick={share}>
        <SfIcon name="square.and.arrow.up" size={18} />
        {note ?? WORDS.shareAction}
      </Button>
    </Section>
  );
}
