import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { requestStorageStanding, type StorageStanding } from '../../storage/opfs-files.ts';
import { Button } from '../../ui/Button.tsx';
import { Progress } from '../../ui/Progress.tsx';
import { SegmentedField } from '../../ui/SegmentedField.tsx';
import { Switch } from '../../ui/Switch.tsx';
import { useListWindow } from '../../ui/use-list-window.ts';
import {
  buildOfflineChoices,
  type ChoiceGroup,
  groupChoices,
  type OfflineChoice,
} from '../choices/choices.ts';
import { isDownloadable } from '../choices/readiness.ts';
import {
  basketTotals,
  groupSelectionState,
  pickableOnChart,
  type Selection,
  spansAreas,
  toggleChoice,
  toggleGroup,
} from '../choices/selection.ts';
import { OFFLINE_CHARTS as WORDS } from '../offline-words.ts';
import { drawingsOf, isSameDrawings } from '../outlines/drawings-of.ts';
import type { OutlineDrawing } from '../outlines/outline-drawing.ts';
import { mergeOutlines } from '../outlines/outline-state.ts';
import { type OutlineFetcher, useRegionOutlines } from '../outlines/use-region-outlines.ts';
import { storeOvernightResult } from '../overnight/overnight-snapshots.ts';
import type { OutlineBox } from '../service/catalogue-values.ts';
import type { OfflineEndpoints } from '../service/endpoints.ts';
import { Basket } from './Basket.tsx';
import { ChoiceRow, type RowOnMap } from './ChoiceRow.tsx';
import { downloadChoices, overnightBridge } from './choice-actions.ts';
import styles from './offline-regions.module.css';
import { useCatalogue } from './use-catalogue.ts';
import { useOfflineDevice } from './use-offline-device.ts';

export type RegionsView = 'list' | 'map';

/** An outline that was pressed on the chart; every press has a number of its own. */
export interface RegionPick {
  region: string;
  nonce: number;
}

export interface OfflineRegionsProps {
  /** Null when nobody is signed in. */
  userId: string | null;
  /** Null in a build without an offline service. */
  endpoints: OfflineEndpoints | null;
  view: RegionsView;
  onViewChange(view: RegionsView): void;
  /** Gets every new list of what the chart is to draw. */
  onOutlines(drawings: readonly OutlineDrawing[]): void;
  onShowOnChart(box: OutlineBox): void;
  lastPick: RegionPick | null;
  outlineFetcher?: OutlineFetcher;
}

const NIGHT = { startMinute: 22 * 60, endMinute: 6 * 60 };
const NOTHING: Selection = new Set();

/** The regions that can be kept on this device, as a list or on the chart. */
export function OfflineRegions(props: OfflineRegionsProps) {
  const { userId, endpoints, view, onViewChange } = props;
  if (!endpoints) {
    return (
      <div className={styles.screen}>
        <h3>{WORDS.title}</h3>
        <p>{WORDS.unconfigured}</p>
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

function Regions({
  userId,
  endpoints,
  view,
  onOutlines,
  onShowOnChart,
  lastPick,
  outlineFetcher,
}: OfflineRegionsProps & { userId: string; endpoints: OfflineEndpoints }) {
  const state = useCatalogue(userId, endpoints);
  const device = useOfflineDevice(userId);
  const catalogue = state.kind === 'ready' ? state.catalogue : null;
  const choices = useMemo(() => (catalogue ? buildOfflineChoices(catalogue) : []), [catalogue]);
  const groups = useMemo(() => groupChoices(choices), [choices]);
  const isOnMap = view === 'map';
  const [selection, setSelection] = useState(NOTHING);
  const [focusedId, setFocusedId] = useState<string | null>(null);
  const [standing, setStanding] = useState<StorageStanding | null>(null);
  useEffect(() => {
    if (!isOnMap) setSelection(NOTHING);
  }, [isOnMap]);

  const shown = useMemo(
    () =>
      choices.filter(
        (choice) =>
          pickableOnChart(choice, choices) || selection.has(choice.id) || choice.id === focusedId,
      ),
    [choices, selection, focusedId],
  );
  const regions = useMemo(
    () => (catalogue ? shown.flatMap(({ outlineMembers }) => outlineMembers) : null),
    [catalogue, shown],
  );
  const states = useRegionOutlines({
    endpoints,
    regions,
    enabled: isOnMap,
    fetcher: outlineFetcher,
  });
  const drawings = useMemo(
    () => (isOnMap ? drawingsOf({ shown, choices, states, device, selection, focusedId }) : []),
    [isOnMap, shown, choices, states, device, selection, focusedId],
  );
  useHandOver(drawings, onOutlines);

  const select = (choice: OfflineChoice) => {
    setFocusedId(choice.id);
    setSelection((before) => toggleChoice(before, choice, choices));
  };
  usePicks(lastPick, (region) => {
    const picked =
      choices.find(({ id }) => id === region) ??
      choices.find(
        ({ kind, members }) => kind === 'area' && members.some((each) => each.region === region),
      );
    if (picked && isDownloadable(picked, device)) select(picked);
  });
  // Only a browser may throw away what it keeps.
  const askStanding = () => {
    if (WORDS.durability) void requestStorageStanding().then(setStanding);
  };
  const downloadSelected = () => {
    const picked = choices.filter(
      (choice) => selection.has(choice.id) && isDownloadable(choice, device),
    );
    if (!downloadChoices(picked, device, endpoints)) return;
    askStanding();
    setSelection(NOTHING);
  };

  const onMapOf = (choice: OfflineChoice): RowOnMap | null => {
    if (!isOnMap) return null;
    const members = choice.outlineMembers.map(({ region }) => states.get(region) ?? null);
    return {
      outline: shown.includes(choice) ? mergeOutlines(choice.id, members) : null,
      spansAreas: spansAreas(choice, choices),
      isSelected: selection.has(choice.id),
      isFocused: choice.id === focusedId,
      onSelect: () => select(choice),
      onShow(box) {
        setFocusedId(choice.id);
        onShowOnChart(box);
      },
    };
  };
  const rows = (list: readonly OfflineChoice[]) => (
    <Rows choices={list}>
      {(choice) => (
        <ChoiceRow
          key={choice.id}
          label={labelOf(choice, choices)}
          onMap={onMapOf(choice)}
          onStart={askStanding}
          choice={choice}
          device={device}
          endpoints={endpoints}
        />
      )}
    </Rows>
  );
  const { producers, groups: areaGroups, ungrouped } = groups;
  const hasAreas = areaGroups.length + ungrouped.length > 0;
  const isBusy = [...device.underWay.values()].some(({ isElsewhere }) => !isElsewhere);
  /** The application downloads by itself, and has said so. */
  const night = device.overnight && overnightBridge;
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
      {state.kind === 'endpointMissing' && <p role="alert">{WORDS.endpointMissing}</p>}
      {catalogue && choices.length === 0 && <p>{WORDS.noRegions}</p>}
      {catalogue && choices.length > 0 && (
        <>
          {isOnMap && (
            <Basket
              names={choices
                .filter(({ id }) => selection.has(id))
                .map((choice) => labelOf(choice, choices))}
              totals={basketTotals(selection, choices)}
              budget={catalogue.byteBudget}
              onDownload={downloadSelected}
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
                    onToggle={() => setSelection((before) => toggleGroup(before, group, choices))}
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

const labelOf = (choice: OfflineChoice, choices: readonly OfflineChoice[]): string =>
  choice.kind === 'producer' && spansAreas(choice, choices)
    ? WORDS.picker.allOf(choice.id)
    : (choice.name ?? choice.id);

function Rows({
  choices,
  children,
}: {
  choices: readonly OfflineChoice[];
  children(choice: OfflineChoice): ReactNode;
}) {
  const list = useRef<HTMLUListElement>(null);
  const { first, last, spacers } = useListWindow(choices.length, list);
  return (
    <ul ref={list} className={styles.list}>
      {spacers.above > 0 && <li aria-hidden="true" style={{ height: spacers.above }} />}
      {choices.slice(first, last).map(children)}
      {spacers.below > 0 && <li aria-hidden="true" style={{ height: spacers.below }} />}
    </ul>
  );
}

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

/** Hands over what the chart is to draw whenever it has changed, and nothing in the end. */
function useHandOver(
  drawings: readonly OutlineDrawing[],
  onOutlines: OfflineRegionsProps['onOutlines'],
): void {
  const last = useRef<readonly OutlineDrawing[]>([]);
  useEffect(() => {
    if (isSameDrawings(last.current, drawings)) return;
    last.current = drawings;
    onOutlines(drawings);
  }, [drawings, onOutlines]);
  useEffect(
    () => () => {
      if (last.current.length > 0) onOutlines([]);
      last.current = [];
    },
    [onOutlines],
  );
}

/** Takes up each press on the chart once. */
function usePicks(lastPick: RegionPick | null, onPick: (region: string) => void): void {
  const handled = useRef<number | null>(null);
  useEffect(() => {
    if (!lastPick || lastPick.nonce === handled.current) return;
    handled.current = lastPick.nonce;
    onPick(lastPick.region);
  });
}
