/*
 * Lays out the settings drawer from top to bottom: the sections about the chart, a divider, then
 * those that apply everywhere, with the position feed last. Controls read and write their own
 * preferences, so the props carry just what the caller must decide, such as which tile sets are on
 * offer and where the links lead. Small helpers at the end give switches, notes and links one
 * common shape. Sections that do not suit the device or the chart are left out whole.
 */
import type { ReactNode } from 'react';
import { DISTANCE_UNITS } from '../../../lib/units.ts';
import { LandControl, ReliefControl } from '../../chart-frame/controls/GroundControls.tsx';
import { NOT_ON_THIS_CLIENT, offersOfflineRegions } from '../../chart-frame/menu/menu-words.ts';
import { DrawerSection } from '../../chart-frame/panels/DrawerSection.tsx';
import { NAV_LIGHTS_WORDS } from '../../daylight/nav-lights-words.ts';
import { registryClient } from '../../device/host-words.ts';
import { useDisplay } from '../../display/display-context.ts';
import { BOAT_COLOURS, PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { SegmentedField } from '../../ui/SegmentedField.tsx';
import { ChartDetailControl, SafetyDepthControl, SymbolFamilyControl } from './ChartControls.tsx';
import { type ChartSource, ChartSourceControl } from './ChartSourceControl.tsx';
import { EinkModeControl } from './EinkModeControl.tsx';
import type { OfferedGround } from './LayersCard.tsx';
import { NavLightsControl } from './NavLightsControl.tsx';
import { NightWatchControl } from './NightWatchControl.tsx';
import { PreferenceSwitch } from './SwitchField.tsx';
import { SymbolSizeControl } from './SymbolSizeControl.tsx';
import {
  AUTO_THEME_WORDS,
  BOAT_COLOUR_WORDS,
  EINK_WORDS,
  NIGHT_WATCH_WORDS,
  READOUT_WORDS,
  RED_NIGHT_WORDS,
  SETTINGS_COPY,
  SYMBOL_SIZE_WORDS,
  UNITS_WORDS,
  DRAWER_WORDS as WORDS,
} from './settings-words.ts';
import { SYMBOL_SIZES } from './symbol-sizes.ts';
import {
  AutoThemeControl,
  RedNightControl,
  RedNightFullScreenControl,
  ThemePicker,
} from './ThemeControls.tsx';

/**
 * Optional members remove their part of the drawer when missing, whereas the way to the boats must
 * be given because the safety depth section has a link to it.
 */
export interface SettingsDrawerProps {
  /**
   * The drawer looks at land and relief here; each one that is false takes its section away.
   */
  offered: OfferedGround;
  /** Missing until regions can be kept on this device. */
  chartSource?: ChartSource;
  /**
   * Both of these links sit in the charts section, so they appear only when that section does,
   * which needs chartSource as well.
   */
  onManageOfflineCharts?(): void;
  onShowRegionsOnChart?(): void;
  onBoats(): void;
  /**
   * Drawn last and without a section around it, so the caller supplies any heading it needs.
   */
  positionFeed?: ReactNode;
}

/** Every setting of this device: first the chart's own, then those that count everywhere. */
export function SettingsDrawer(props: SettingsDrawerProps) {
  // The charts section needs two things at once: a chart source from the caller and a client that
  // offers offline regions. The theme picker comes before the automatic theme further down, and
  // the captions of that control count on it when they send the user to the palette above.
  return (
    <>
      {props.chartSource && offersOfflineRegions(registryClient) && <ChartsSection {...props} />}
      <DrawerSection eyebrow={WORDS.detail}>
        <ChartDetailControl />
      </DrawerSection>
      <DrawerSection eyebrow={WORDS.theme}>
        <ThemePicker />
      </DrawerSection>
      <RedNightSection />
      <DrawerSection eyebrow={WORDS.symbols}>
        <SymbolFamilyControl />
      </DrawerSection>
      <DrawerSection eyebrow={SYMBOL_SIZE_WORDS.heading}>
        <Note>{SYMBOL_SIZE_WORDS.reset}</Note>
        {SYMBOL_SIZES.map((size) => (
          <SymbolSizeControl key={size.name} size={size} />
        ))}
        <Note>{SYMBOL_SIZE_WORDS.sizes}</Note>
        <Note>{SYMBOL_SIZE_WORDS.limits}</Note>
      </DrawerSection>
      <DrawerSection eyebrow={WORDS.tabPanels}>
        <Note>{WORDS.tabPanelsNote}</Note>
        {readoutSwitch('tideReadout', 'settings.tidePanel')}
      </DrawerSection>
      <DrawerSection eyebrow={WORDS.instruments}>
        <Note>{WORDS.instrumentsNote}</Note>
        {readoutSwitch('instrumentPills', 'settings.instrumentPills')}
        {readoutSwitch('positionBar', 'settings.positionBar')}
        {readoutSwitch('scaleBandChip', 'settings.scaleBandChip')}
        {readoutSwitch('scaleBar', 'settings.scaleBar')}
      </DrawerSection>
      {props.offered.land && (
        <DrawerSection eyebrow={WORDS.land}>
          <LandControl />
        </DrawerSection>
      )}
      {props.offered.relief && (
        <DrawerSection eyebrow={WORDS.relief}>
          <ReliefControl />
        </DrawerSection>
      )}
      <DrawerSection eyebrow={WORDS.safetyDepth}>
        <SafetyDepthControl />
        <Route
          note={WORDS.safetyDepthNote}
          label={WORDS.boats}
          testId="settings.safetyDepth.route"
          onClick={props.onBoats}
        />
      </DrawerSection>
      <p className="mirl-drawer-divider" data-testid="settings.globalsDivider">
        {WORDS.everywhere}
      </p>
      <EverywhereSections />
      {props.positionFeed}
    </>
  );
}

/**
 * Takes the whole props of the drawer and picks out what it needs. The order runs from choosing a
 * source, through managing downloads, to showing regions on the chart.
 */
function ChartsSection({
  chartSource,
  onManageOfflineCharts,
  onShowRegionsOnChart,
}: SettingsDrawerProps) {
  // The source is tested again because its type is still optional here; the check made by the
  // drawer does not carry over to this component. Each link stands or falls with its own callback.
  return (
    <DrawerSection eyebrow={WORDS.charts}>
      {chartSource && <ChartSourceControl {...chartSource} />}
      {onManageOfflineCharts && (
        <Route
          note={WORDS.manageNote}
          label={WORDS.manage}
          testId="settings.charts.manage"
          onClick={onManageOfflineCharts}
        />
      )}
      {onShowRegionsOnChart && (
        <Route
          note={WORDS.regionsNote}
          label={WORDS.regions}
          testId="settings.charts.regionsOnChart"
          onClick={onShowRegionsOnChart}
        />
      )}
    </DrawerSection>
  );
}

/**
 * On e-ink the section keeps its heading and RedNightControl, which then explains why there is no
 * switch. The note and the full screen choice go, since both speak of a mode that cannot be turned
 * on there.
 */
function RedNightSection() {
  const { eink } = useDisplay().look;
  return (
    <DrawerSection eyebrow={WORDS.redNight}>
      <RedNightControl />
      {!eink && (
        <>
          <Note>{RED_NIGHT_WORDS.note}</Note>
          <RedNightFullScreenControl />
        </>
      )}
    </DrawerSection>
  );
}

/**
 * Holds the sections below the divider, from the e-ink mode to the list of features this client
 * lacks. That list is looked up by registryClient, and names are its React keys, so a name may
 * occur once per client.
 */
function EverywhereSections() {
  return (
    <>
      <DrawerSection eyebrow={EINK_WORDS.label}>
        <EinkModeControl />
      </DrawerSection>
      <DrawerSection eyebrow={AUTO_THEME_WORDS.label}>
        <AutoThemeControl />
        <Note>{AUTO_THEME_WORDS.note}</Note>
      </DrawerSection>
      <DrawerSection eyebrow={NIGHT_WATCH_WORDS.watch.label}>
        <NightWatchControl />
      </DrawerSection>
      <DrawerSection eyebrow={NAV_LIGHTS_WORDS.label}>
        <NavLightsControl />
      </DrawerSection>
      <BoatColourSection />
      <UnitsSection />
      <DrawerSection eyebrow={SETTINGS_COPY.absentEyebrow}>
        <ul data-testid="settings.absent">
          {NOT_ON_THIS_CLIENT[registryClient].map(({ name, reason }) => (
            <li key={name} className="mirl-drawer-absent">
              <strong>{name}</strong>
              <p>{reason}</p>
            </li>
          ))}
        </ul>
      </DrawerSection>
    </>
  );
}

/**
 * The options follow the order of BOAT_COLOURS and take their labels by value, so a new colour
 * needs an entry in BOAT_COLOUR_WORDS.colours too. The wrapper is there to carry the test id.
 */
function BoatColourSection() {
  const [colour, setColour] = usePreference(PREFERENCES.boatColour);
  const { label, colours, caption } = BOAT_COLOUR_WORDS;
  return (
    <DrawerSection eyebrow={label}>
      <div data-testid="settings.boatColour">
        <SegmentedField
          label={label}
          options={BOAT_COLOURS.map((value) => ({ value, label: colours[value] }))}
          value={colour}
          onChange={setColour}
          caption={caption}
        />
      </div>
    </DrawerSection>
  );
}

/**
 * Built like the boat colour: DISTANCE_UNITS sets the order and UNITS_WORDS.units gives the
 * labels, so the keys of both must agree. The caption stays the same for either choice.
 */
function UnitsSection() {
  const [chosen, setUnits] = usePreference(PREFERENCES.distanceUnits);
  const { label, units, caption } = UNITS_WORDS;
  return (
    <DrawerSection eyebrow={label}>
      <div data-testid="settings.units">
        <SegmentedField
          label={label}
          options={DISTANCE_UNITS.map((value) => ({ value, label: units[value] }))}
          value={chosen}
          onChange={setUnits}
          caption={caption}
        />
      </div>
    </DrawerSection>
  );
}

/**
 * A readout's name is the key to both its preference and its words, so adding one means an entry
 * in each table. The label is printed because several of these switches can share one section
 * heading. The sides read Off and Shown, in line with captions that speak of removing the readout.
 */
const readoutSwitch = (readout: keyof typeof READOUT_WORDS, testId: string) => (
  <PreferenceSwitch
    hasLabel
    sides="removed"
    preference={PREFERENCES[readout]}
    words={READOUT_WORDS[readout]}
    testId={testId}
  />
);

/**
 * Takes plain text only, which lets it sit in a paragraph without other blocks inside it.
 */
const Note = ({ children }: { children: string }) => (
  <p className="mirl-drawer-readout-note">{children}</p>
);

/** A row that leads to the page or panel where something is set up. */
function Route(props: { note: string; label: string; testId: string; onClick(): void }) {
  // The test id is on the wrapper, so a test that wants to press the link must look for the button
  // inside it.
  return (
    <div data-testid={props.testId}>
      <Note>{props.note}</Note>
      <button type="button" className="mirl-drawer-link mirl-focus" onClick={props.onClick}>
        {props.label}
      </button>
    </div>
  );
}
