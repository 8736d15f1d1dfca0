import { type ReactNode, useState } from 'react';
import { METRES_PER_NM } from '../../../lib/geodesy.ts';
import { type DistanceUnits, formatDistanceNm } from '../../../lib/units.ts';
import {
  AIS_CPA_LIMITS_NM,
  AIS_OWN_MMSI_MAX,
  AIS_TCPA_LIMITS_MIN,
  PREFERENCES,
} from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { Button } from '../../ui/Button.tsx';
import { bringIntoSight } from '../../ui/bring-into-sight.ts';
import { Field, Select, TextInput } from '../../ui/Field.tsx';
import { useAis } from '../ais-context.tsx';
import { minutesText } from '../ais-formats.ts';
import type { AisSight } from '../ais-lookout.ts';
import {
  OWN_MMSI_WORDS,
  ownMmsiStatusLine,
  AIS_TAB_WORDS as WORDS,
  watchLines,
} from '../ais-words.ts';
import type { AisWatch } from '../alarms/watch.ts';
import styles from './AisTab.module.css';

/** How the watch stands, and what it goes by. */
export function AisWatchState({
  sight: { now, lastAisAt },
  watch,
  units,
}: {
  sight: AisSight;
  watch: AisWatch;
  units: DistanceUnits;
}) {
  const [, showLayer] = usePreference(PREFERENCES.aisTargets);
  const [cpaNm, setCpaNm] = usePreference(PREFERENCES.aisCpaLimitNm);
  const [tcpaMin, setTcpaMin] = usePreference(PREFERENCES.aisTcpaLimitMin);
  const [showsLimits, setShowsLimits] = useState(false);
  const [showsOwnMmsi, setShowsOwnMmsi] = useState(false);
  const limits = { cpaMetres: cpaNm * METRES_PER_NM, tcpaSeconds: tcpaMin * 60 };
  const lines = watchLines(watch, { silentMs: now - (lastAisAt ?? now), limits, units });
  return (
    <>
      <div
        className={styles.state}
        data-state={watch.state}
        data-severity={watch.state === 'watching' ? 'calm' : 'caution'}
      >
        {lines.map(({ lead, body }) => (
          <p key={body}>
            <strong>{lead}</strong> {body}
          </p>
        ))}
        <div className={styles.actions}>
          {watch.state === 'layerHidden' && (
            <Button look="outline" className={styles.act} onClick={() => showLayer(true)}>
              {WORDS.showLayer}
            </Button>
          )}
          <Disclosure isOpen={showsLimits} onChange={setShowsLimits}>
            {WORDS.limitsToggle}
          </Disclosure>
          <Disclosure isOpen={showsOwnMmsi} onChange={setShowsOwnMmsi}>
            {OWN_MMSI_WORDS.toggle}
          </Disclosure>
        </div>
      </div>
      {showsLimits && (
        <fieldset ref={showOpened} className={styles.settings}>
          <legend>{WORDS.limitsHeading}</legend>
          <div className={styles.limits}>
            <Choice
              label={WORDS.cpaLimit}
              choices={AIS_CPA_LIMITS_NM}
              value={cpaNm}
              text={(nm) => formatDistanceNm(nm * METRES_PER_NM, units)}
              onChange={setCpaNm}
            />
            <Choice
              label={WORDS.tcpaLimit}
              choices={AIS_TCPA_LIMITS_MIN}
              value={tcpaMin}
              text={(minutes) => minutesText(minutes * 60)}
              onChange={setTcpaMin}
            />
          </div>
        </fieldset>
      )}
      {showsOwnMmsi && <OwnMmsiField />}
    </>
  );
}

/** What a button opens may begin below the part of the tab that is seen. */
const showOpened = (settings: HTMLElement | null): void => {
  if (settings) bringIntoSight(settings);
};

const Disclosure = ({
  isOpen,
  onChange,
  children,
}: {
  isOpen: boolean;
  onChange(isOpen: boolean): void;
  children: ReactNode;
}) => (
  <Button
    look="outline"
    className={styles.act}
    aria-expanded={isOpen}
    onClick={() => onChange(!isOpen)}
  >
    {children}
  </Button>
);

function Choice<Value extends number>({
  label,
  choices,
  value,
  text,
  onChange,
}: {
  label: string;
  choices: readonly Value[];
  value: Value;
  text(value: Value): string;
  onChange(value: Value): void;
}) {
  return (
    <Field label={label}>
      {(id) => (
        <Select
          id={id}
          value={choices.indexOf(value)}
          onChange={({ target }) => onChange(choices[target.selectedIndex] ?? value)}
        >
          {choices.map((choice, index) => (
            <option key={choice} value={index}>
              {text(choice)}
            </option>
          ))}
        </Select>
      )}
    </Field>
  );
}

function OwnMmsiField() {
  const { ownMmsi } = useAis();
  const [typed, setTyped] = usePreference(PREFERENCES.aisOwnMmsi);
  const words = OWN_MMSI_WORDS;
  return (
    <fieldset ref={showOpened} className={styles.settings}>
      <legend>{words.heading}</legend>
      <Field label={words.field}>
        {(id) => (
          <>
            <TextInput
              id={id}
              value={typed}
              inputMode="numeric"
              autoComplete="off"
              spellCheck={false}
              maxLength={AIS_OWN_MMSI_MAX}
              placeholder={words.placeholder}
              aria-describedby={`${id}purpose ${id}status`}
              onChange={({ target }) => setTyped(target.value)}
            />
            <p id={`${id}purpose`} className={styles.note}>
              {words.purpose}
            </p>
            <p id={`${id}status`} aria-live="polite">
              {ownMmsiStatusLine(ownMmsi)}
            </p>
            <p className={styles.note}>{words.warning}</p>
          </>
        )}
      </Field>
    </fieldset>
  );
}
