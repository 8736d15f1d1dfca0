/*
 * Shows three facts about the current chart at the foot of the settings, with a placeholder for
 * each one that is not known yet. It holds no state and prints the values as the caller formats
 * them.
 */
import { DrawerSection } from '../../chart-frame/panels/DrawerSection.tsx';
import './settings.css';
import { SETTINGS_COPY } from './settings-words.ts';

/** Which chart the settings are about. */
export function SettingsFooter({
  office = SETTINGS_COPY.officeUnknown,
  scaleBand = '—',
  soundings = '—',
}: {
  /**
   * Defaults step in for undefined alone, so a caller should leave an unknown fact out rather than
   * pass an empty text, which would be printed as it is.
   */
  office?: string;
  scaleBand?: string;
  soundings?: string;
}) {
  const { footerEyebrow, officeLabel, bandLabel, soundingsLabel } = SETTINGS_COPY;
  return (
    <div data-testid="settings.footer">
      <DrawerSection eyebrow={footerEyebrow} icon="info.circle">
        <dl className="mirl-drawer-facts">
          <Fact name={officeLabel} value={office} testId="settings.office" />
          <Fact name={bandLabel} value={scaleBand} testId="settings.band" />
          <Fact name={soundingsLabel} value={soundings} testId="settings.soundings" />
        </dl>
      </DrawerSection>
    </div>
  );
}

/**
 * The test id marks the value and not its name, so tests can read the text directly.
 */
const Fact = ({ name, value, testId }: { name: string; value: string; testId: string }) => (
  <div>
    <dt>{name}</dt>
    <dd data-testid={testId}>{value}</dd>
  </div>
);
