/*
 * Draws the page on which regions are chosen for this device, as a list or beside the chart.
 * OfflineRegions settles the cases without a service or a user, so that Regions and its hook run
 * with both at hand. The hook supplies the catalogue state, the device, the choices and the
 * selection; Regions lays them out as producers, groups of areas and ungrouped areas, all drawn as
 * ChoiceRows through Rows. The basket and the group buttons belong to the map view. The view
 * itself is held by the parent, which hears of changes through onViewChange.
 */
import { type ReactNode, useRef } from 'react';
import { Button } from '../../ui/Button.tsx';
import { Progress } from '../../ui/Progress.tsx';
import { SegmentedField } from '../../ui/SegmentedField.tsx';
import { Switch } from '../../ui/Switch.tsx';
import { useListWindow } from '../../ui/use-list-window.ts';
import type { ChoiceGroup, OfflineChoice } from '../choices/choices.ts';
import { packsApart } from '../choices/packs-apart.ts';
import { isDownloadable } from '../choices/readiness.ts';
import { basketTotals, groupSelectionState, spansAreas } from '../choices/selection.ts';
import { OFFLINE_CHARTS as WORDS } from '../offline-words.ts';
import { storeOvernightResult } from '../overnight/overnight-snapshots.ts';
import type { OfflineEndpoints } from '../service/endpoints.ts';
import { Basket } from './Basket.tsx';
import { ChoiceRow } from './ChoiceRow.tsx';
import { overnightBridge } from './choice-actions.ts';
import styles from './offline-regions.module.css';
import { PacksApart } from './PacksApart.tsx';
import {
  type RegionPickerOptions,
  type RegionsView,
  useRegionPicker,
} from './use-region-picker.ts';

/**
 * Takes the picker's options but lets the user and the endpoints be null; Regions gets them back
 * in their strict form once both have been tested.
 */
export interface OfflineRegionsProps extends Omit<RegionPickerOptions, 'userId' | 'endpoints'> {
  /** Null when nobody is signed in. */
  userId: string | null;
  /** Null in a build without an offline service. */
  endpoints: OfflineEndpoints | null;
  onViewChange(view: RegionsView): void;
}

/**
 * Minutes of the day: 22 * 60 = 1320 and 6 * 60 = 360, so from 22:00 to 06:00. The end is smaller
 * than the start because the window runs across midnight.
 */
const NIGHT = { startMinute: 22 * 60, endMinute: 6 * 60 };

/** The regions that can be kept on this device, as a list or on the chart. */
export function OfflineRegions(props: OfflineRegionsProps) {
  const { userId, endpoints, view, onViewChange } = props;
  // Comes before the test for a user: without a service there is no point in asking anybody to
  // sign in, and the choice of view is left out too.
  if (!endpoints) {
    return (
      <div className={styles.screen}>
        <h3>{WORDS.title}</h3>
        <p>{WORDS.unavailable}</p>
      </div>
    );
  }
  return (
    <div className={styles.screen} data-view={view}>
      <h3>{view === 'map' ? WORDS.outline.mapTitle : WORDS.title}</h3>
      <SegmentedField
        label={WORDS.outline.viewLabel}
        options={[
          { value: 'map', label: WORDS.outline.viewMap },
          { value: 'list', label: WORDS.outline.viewList },
        ]}
        value={view}
        onChange={onViewChange}
      />
      {userId === null ? (
        <p>{WORDS.signedOut}</p>
      ) : (
        <Regions {...props} userId={userId} endpoints={endpoints} />
      )}
    </div>
  );
}

/**
 * A component of its own because hooks can't be called conditionally: useRegionPicker needs a user
 * and endpoints, and here both are certain.
 */
function Regions(props: RegionPickerOptions) {
  const { endpoints, view } = props;
  const picker = useRegionPicker(props);
  const { state, device, choices, selection, standing } = picker;
  const isOnMap = view === 'map';
  // One way to draw a row for all three kinds of section. The key is the choice's id, so an open
  // question stays with its choice when the list around it shifts.
  const rows = (list: readonly OfflineChoice[]) => (
    <Rows choices={list}>
      {(choice) => (
        <ChoiceRow
          key={choice.id}
          label={labelOf(choice, choices)}
          onMap={picker.onMapOf(choice)}
          onStart={picker.askStanding}
          choice={choice}
          device={device}
          endpoints={endpoints}
        />
      )}
    </Rows>
  );
  const { producers, groups: areaGroups, ungrouped } = picker.groups;
  // Without areas there is nothing to set the producers apart from, so their section loses its
  // heading and the map its hint about picking areas.
  const hasAreas = areaGroups.length + ungrouped.length > 0;
  // Shown as soon as loading is over, whether or not the catalogue could be read, so that charts
  // on the device can be removed even when the service doesn't answer.
  const apart = packsApart(device.packs, choices);
  // True when at least one download runs in this page. Those that run elsewhere don't count: with
  // one here and one elsewhere it is true, with two elsewhere false.
  const isBusy = [...device.underWay.values()].some(({ isElsewhere }) => !isElsewhere);
  /** The application downloads by itself, and has said so. */
  const night = device.overnight && overnightBridge;
  // Built once and placed in one of two spots: inside the folded details while nothing runs, in
  // plain sight while this page downloads. It is left out when there is neither an overnight
  // bridge with a snapshot nor wording on durability.
  const background = (night || WORDS.durability) && <p>{WORDS.background}</p>;
  return (
    <>
      <details className={styles.about}>
        <summary>{WORDS.intro}</summary>
        {isOnMap && <p>{WORDS.outline.mapIntro}</p>}
        {isOnMap && hasAreas && <p>{WORDS.picker.intro}</p>}
        <p>{WORDS.drawsOffline}</p>
        <p>{WORDS.freshnessRule}</p>
        <p>{WORDS.storage}</p>
        {!isBusy && background}
      </details>
      {/* Whoever waits for a download must know what ends it. */}
      {isBusy && <div className={styles.note}>{background}</div>}
      {night && (
        <Switch
          label={WORDS.overnight.windowLabel}
          checked={device.overnight?.window !== null}
          onChange={(isNightly) =>
            void night.setWindow(isNightly ? NIGHT : null).then(storeOvernightResult)
          }
        />
      )}
      {WORDS.durability && standing?.known && (
        <p className={styles.note}>
          {standing.persisted ? WORDS.durability.granted : WORDS.durability.bestEffort}
        </p>
      )}
      {state.kind === 'loading' && <Progress label={WORDS.title} />}
      {state.kind === 'unreadable' && <p role="alert">{WORDS.unreadable}</p>}
      {state.kind === 'endpointMissing' && <p role="alert">{WORDS.unavailable}</p>}
      {state.kind !== 'loading' && apart.length > 0 && (
        <PacksApart regions={apart} device={device} isListed={state.kind === 'ready'} />
      )}
      {state.kind === 'ready' && choices.length === 0 && <p>{WORDS.noRegions}</p>}
      {state.kind === 'ready' && choices.length > 0 && (
        <>
          {isOnMap && (
            <Basket
              names={choices
                .filter(({ id }) => selection.has(id))
                .map((choice) => labelOf(choice, choices))}
              totals={basketTotals(selection, choices)}
              budget={state.catalogue.byteBudget}
              onDownload={picker.downloadSelected}
            />
          )}
          {producers.length > 0 && (
            <Section heading={hasAreas ? WORDS.picker.wholeHeading : null}>
              {isOnMap && producers.some((choice) => spansAreas(choice, choices)) && (
                <p className={styles.note}>{WORDS.picker.wholeExcludesAreas}</p>
              )}
              {rows(producers)}
            </Section>
          )}
          {areaGroups.map((group) => (
            <Section
              key={group.id}
              heading={group.label}
              action={
                isOnMap &&
                group.areas.some((area) => isDownloadable(area, device)) && (
                  <GroupToggle
                    group={group}
                    isWhole={groupSelectionState(group, selection) === 'all'}
                    onToggle={() => picker.toggleAll(group)}
                  />
                )
              }
            >
              {rows(group.areas)}
            </Section>
          ))}
          {ungrouped.length > 0 && (
            <Section heading={WORDS.picker.ungroupedHeading}>{rows(ungrouped)}</Section>
          )}
        </>
      )}
    </>
  );
}

/**
 * A producer that areas are cut from is called all of its id, as in All of ENC, to tell it from
 * its parts. Others go by name, or by id when the name is missing. It needs the full list of
 * choices, since a section's own list wouldn't show whether areas exist.
 */
const labelOf = (choice: OfflineChoice, choices: readonly OfflineChoice[]): string =>
  choice.kind === 'producer' && spansAreas(choice, choices)
    ? WORDS.picker.allOf(choice.id)
    : (choice.name ?? choice.id);

/**
 * Draws just the rows between first and last, as told by useListWindow, so a long catalogue
 * doesn't fill the page with elements.
 */
function Rows({
  choices,
  children,
}: {
  choices: readonly OfflineChoice[];
  children(choice: OfflineChoice): ReactNode;
}) {
  const list = useRef<HTMLUListElement>(null);
  // The spacers stand in for the rows left out, which keeps the scroll height. With first 20 and
  // last 40, rows 20 to 39 are drawn, as slice leaves out its end; the rest is empty height above
  // and below, hidden from screen readers.
  const { first, last, spacers } = useListWindow(choices.length, list);
  return (
    <ul ref={list} className={styles.list}>
      {spacers.above > 0 && <li aria-hidden="true" style={{ height: spacers.above }} />}
      {choices.slice(first, last).map(children)}
      {spacers.below > 0 && <li aria-hidden="true" style={{ height: spacers.below }} />}
    </ul>
  );
}

/**
 * The action sits in the bar with the heading, so a section whose heading is null shows no action
 * either.
 */
function Section({
  heading,
  action,
  children,
}: {
  heading: string | null;
  action?: ReactNode;
  children: ReactNode;
}) {
  return (
    <section className={styles.section}>
      {heading && (
        <div className={styles.bar}>
          <h4>{heading}</h4>
          {action}
        </div>
      )}
      {children}
    </section>
  );
}

function GroupToggle({
  group,
  isWhole,
  onToggle,
}: {
  group: ChoiceGroup;
  /**
   * True when the whole group is selected. A partly selected group counts as not whole, and its
   * button still offers to select.
   */
  isWhole: boolean;
  onToggle(): void;
}) {
  const { selectGroupAction, deselectGroupAction } = WORDS.picker;
  return (
    <Button look="plain" aria-pressed={isWhole} onClick={onToggle}>
      {(isWhole ? deselectGroupAction : selectGroupAction)(group.label)}
    </Button>
  );
}
