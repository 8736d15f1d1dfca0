import { registryClient } from '../../device/host-words.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { SegmentedField } from '../../ui/SegmentedField.tsx';
import { GROUND_WORDS } from './ground-words.ts';

const OFF_ON = [
  { value: 'off', label: 'Off' },
  { value: 'on', label: 'On' },
] as const;

/** What lies under the chart: the land as charted, or the maker's own. */
export function LandControl() {
  const [isOwn, setOwn] = usePreference(PREFERENCES.landLayers);
  const { label, chart, ownBase, ownBaseCaption, needsSignal } = GROUND_WORDS.land;
  const caption = registryClient === 'web' ? `${ownBaseCaption} ${needsSignal}` : ownBaseCaption;
  return (
    <SegmentedField
      label={label}
      options={[
        { value: 'enc', label: chart },
        { value: 'zerevore', label: ownBase },
      ]}
      value={isOwn ? 'zerevore' : 'enc'}
      onChange={(base) => setOwn(base === 'zerevore')}
      caption={isOwn && caption}
    />
  );
}

export function ReliefControl() {
  const [hasLand] = usePreference(PREFERENCES.landLayers);
  const [isOn, setOn] = usePreference(PREFERENCES.relief);
  const { label, caption, kept } = GROUND_WORDS.relief;
  return (
    <SegmentedField
      label={label}
      options={OFF_ON}
      value={isOn ? 'on' : 'off'}
      unavailableValues={hasLand ? [] : ['off', 'on']}
      onChange={(side) => setOn(side === 'on')}
      caption={hasLand ? caption : kept}
    />
  );
}

export function WorldBaseControl() {
  const [isOn, setOn] = usePreference(PREFERENCES.worldBase);
  const { label, caption } = GROUND_WORDS.worldBase;
  return (
    <SegmentedField
      label={label}
      options={OFF_ON}
      value={isOn ? 'on' : 'off'}
      onChange={(side) => setOn(side === 'on')}
      caption={caption}
    />
  );
}

/** `caption` tells how the marinas fare; without a source for them there is nothing to choose. */
export function MarinePoiControl({
  isAvailable,
  caption,
}: {
  isAvailable: boolean;
  caption: string;
}) {
  const [isOn, setOn] = usePreference(PREFERENCES.marinePoi);
  return (
    <SegmentedField
      label={GROUND_WORDS.marinePoi.label}
      options={OFF_ON}
      value={isOn ? 'on' : 'off'}
      unavailableValues={isAvailable ? [] : ['off', 'on']}
      onChange={(side) => setOn(side === 'on')}
      caption={caption}
    />
  );
}
