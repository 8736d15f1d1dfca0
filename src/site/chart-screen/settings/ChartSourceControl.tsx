import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { LockedSegmentedField } from '../../ui/LockedSegmentedField.tsx';
import { SegmentedField } from '../../ui/SegmentedField.tsx';
import { LabelledField } from './SwitchField.tsx';
import { CHART_SOURCE_WORDS as WORDS } from './settings-words.ts';

export interface ChartSource {
  /** This device has a downloaded region that the chart can be drawn from. */
  packAboard: boolean;
  /** The offline chart was given up because nothing could be drawn from. */
  fellBack: boolean;
  /** Called after the user has chosen another source for the chart. */
  onChoose(): void;
}

export function ChartSourceControl({ packAboard, fellBack, onChoose }: ChartSource) {
  const [isOffline, setOffline] = usePreference(PREFERENCES.offlineRender);
  if (!packAboard) {
    return (
      <LabelledField label={WORDS.label} testId="settings.chartSourceLocked">
        <LockedSegmentedField
          label={WORDS.label}
          options={[WORDS.online, WORDS.offline]}
          lockedSelection={WORDS.online}
          caption={fellBack ? WORDS.fellBack : WORDS.needsRegion}
        />
      </LabelledField>
    );
  }
  const online = fellBack ? WORDS.fellBack : WORDS.drawsOnline;
  return (
    <LabelledField label={WORDS.label} testId="settings.chartSource">
      <SegmentedField
        label={WORDS.label}
        options={[
          { value: 'online', label: WORDS.online },
          { value: 'offline', label: WORDS.offline },
        ]}
        value={isOffline ? 'offline' : 'online'}
        onChange={(source) => {
          onChoose();
          setOffline(source === 'offline');
        }}
        caption={isOffline ? WORDS.drawsOffline : online}
      />
    </LabelledField>
  );
}
