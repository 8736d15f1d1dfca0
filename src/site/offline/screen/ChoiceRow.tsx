/*
 * Draws one choice as a list item: label and size, notes on cells and land, then ChoiceState with
 * the actions. Whether the row stands beside the map is told by onMap alone: null leaves out the
 * outline notes and the map buttons, and React drops the two data attributes. OutlineNotes and
 * MapControls get the fields of onMap by spreading, so both follow the shape of RowOnMap. The map
 * buttons travel into ChoiceState as children, which sets them beside its own buttons.
 */
import { formatBytes } from '../../../lib/format-bytes.ts';
import { Button } from '../../ui/Button.tsx';
import type { DownloadState } from '../choices/choice-status.ts';
import type { OfflineChoice } from '../choices/choices.ts';
import { isDownloadable } from '../choices/readiness.ts';
import { outlineSentence } from '../offline-sentences.ts';
import { OFFLINE_CHARTS as WORDS } from '../offline-words.ts';
import type { OutlineState } from '../outlines/outline-state.ts';
import type { OutlineBox } from '../service/catalogue-values.ts';
import type { OfflineEndpoints } from '../service/endpoints.ts';
import { ChoiceState } from './ChoiceState.tsx';
import styles from './offline-regions.module.css';

/** How a row works together with the map beside it. */
export interface RowOnMap {
  /** Null when the choice isn't drawn now. */
  outline: OutlineState | null;
  /** A whole producer that the areas below are cut from. */
  spansAreas: boolean;
  isSelected: boolean;
  isFocused: boolean;
  onSelect(): void;
  onShow(box: OutlineBox): void;
}

export function ChoiceRow({
  choice,
  label,
  device,
  endpoints,
  onMap,
  onStart,
}: {
  choice: OfflineChoice;
  label: string;
  device: DownloadState;
  endpoints: OfflineEndpoints;
  /** Null in the list. */
  onMap: RowOnMap | null;
  onStart(): void;
}) {
  // Sizes fall back with ??, so the MBTiles figure counts when the PMTiles one is null or
  // undefined, while a PMTiles size of 0 would be shown as it is.
  const { id, kind, cells, includesLand, pmtilesBytes, mbtilesBytes } = choice;
  return (
    <li
      className={styles.row}
      data-choice={id}
      data-selected={onMap?.isSelected}
      data-focused={onMap?.isFocused}
    >
      <div className={styles.head}>
        <strong>{label}</strong>
        <span className={styles.figures}>{formatBytes(pmtilesBytes ?? mbtilesBytes)}</span>
      </div>
      {label !== id && <small className={styles.id}>{id}</small>}
      {kind === 'area' && cells && (
        <p className={styles.note}>{WORDS.picker.cellsLine(cells.total, cells.partial)}</p>
      )}
      {includesLand && (
        <p className={styles.note}>
          {WORDS.land.included} {WORDS.land.attribution}
        </p>
      )}
      {onMap && <OutlineNotes {...onMap} />}
      <ChoiceState
        choice={choice}
        label={label}
        device={device}
        endpoints={endpoints}
        onStart={onStart}
      >
        {onMap && <MapControls picks={isDownloadable(choice, device)} {...onMap} />}
      </ChoiceState>
    </li>
  );
}

/**
 * A producer that spans areas gets its own note whatever its outline does, and never the one for a
 * missing outline, so the two notes can't stand together.
 */
function OutlineNotes({ outline, spansAreas }: RowOnMap) {
  // Settled means that no drawing is to be expected: the outline has a state, and it is neither
  // loading nor drawn. Null isn't settled, so a choice without an outline state says nothing here.
  const isSettled = outline !== null && outline.kind !== 'loading' && outline.kind !== 'drawn';
  return (
    <>
      {outline && <p className={styles.note}>{outlineSentence(outline)}</p>}
      {!spansAreas && isSettled && <p className={styles.note}>{WORDS.picker.notOnChart}</p>}
      {spansAreas && <p className={styles.note}>{WORDS.picker.wholeNotOnChart}</p>}
    </>
  );
}

function MapControls({
  picks,
  outline,
  isSelected,
  isFocused,
  onSelect,
  onShow,
}: RowOnMap & { picks: boolean }) {
  // The box exists for a drawn outline alone, so the show button can't call onShow without one. It
  // doesn't depend on picks: a choice that can't be picked can still be shown on the chart.
  const box = outline?.kind === 'drawn' ? outline.outline.bbox : null;
  return (
    <>
      {picks && (
        <Button
          look={isSelected ? 'filled' : 'outline'}
          aria-pressed={isSelected}
          onClick={onSelect}
        >
          {isSelected ? WORDS.picker.deselectAction : WORDS.picker.selectAction}
        </Button>
      )}
      {box && (
        <Button look="outline" aria-pressed={isFocused} onClick={() => onShow(box)}>
          {WORDS.outline.showOnChart}
        </Button>
      )}
    </>
  );
}
