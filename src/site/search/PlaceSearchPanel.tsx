import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { formatDistanceNm } from '../../lib/units.ts';
import { type SearchResult, searchResultKey } from '../backend/transports/search-answer.ts';
import type { SearchTransport } from '../backend/transports/search-transport.ts';
import { useChartPicture, useChartScreen } from '../chart-frame/chart-screen.ts';
import { useReportActivity } from '../chart-frame/feature-reports.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { Button } from '../ui/Button.tsx';
import { bringIntoSight } from '../ui/bring-into-sight.ts';
import { SearchField } from '../ui/SearchField.tsx';
import styles from './PlaceSearchPanel.module.css';
import { isPoint, zoomOfResult } from './search-target.ts';
import { SEARCH_FAILURES, PLACE_SEARCH_WORDS as WORDS } from './search-words.ts';
import { usePlaceSearch } from './use-place-search.ts';

/** Finds a charted name and moves the chart to it. */
export function PlaceSearchPanel({
  transport,
  isOpen,
}: {
  transport: SearchTransport;
  isOpen: boolean;
}) {
  const { camera } = useChartScreen();
  const { center } = useChartPicture();
  const search = usePlaceSearch(transport);
  const { state, last, listed, withheld, repeated, canSubmit } = search;
  const [stepped, setStepped] = useState({ last, row: -1 });
  const active = stepped.last === last ? stepped.row : -1;
  const setActive = (row: number) => setStepped({ last, row });
  const [chosen, setChosen] = useState<string | null>(null);
  const field = useRef<HTMLInputElement>(null);
  const list = useId();
  useReportActivity('search', state.status);
  useEffect(() => {
    if (!isOpen) return;
    field.current?.focus({ preventScroll: true });
    // What is typed now takes the place of what was looked for last time.
    field.current?.select();
  }, [isOpen]);

  const submit = () => search.submit(center ? [center.lon, center.lat] : undefined);
  const choose = (result: SearchResult) => {
    setChosen(searchResultKey(result));
    const zoom = zoomOfResult(result);
    if (isPoint(result)) camera.flyTo(result, zoom);
    else camera.fitBounds([...result.bbox], zoom);
  };
  /** Past either end no row is active, and Return searches again. */
  const step = (by: 1 | -1) => {
    const rows = listed.length + 1;
    setActive(((active + 1 + by + rows) % rows) - 1);
  };
  const keys: Record<string, () => void> = {
    ArrowDown: () => step(1),
    ArrowUp: () => step(-1),
    Enter: () => {
      const result = listed[active];
      if (result) choose(result);
      else void submit();
    },
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const act = keys[event.key];
    if (!act || event.nativeEvent.isComposing) return;
    event.preventDefault();
    act();
  };
  const coverage = last?.answer.coverage;
  const total = (last?.answer.totalCount ?? 0) - repeated;
  return (
    <div className={styles.search} data-yields={chosen !== null}>
      <form
        className={styles.form}
        onSubmit={(event) => {
          event.preventDefault();
          void submit();
        }}
      >
        <SearchField
          ref={field}
          role="combobox"
          label={WORDS.title}
          clearLabel={WORDS.clear}
          placeholder={WORDS.placeholder}
          aria-expanded={listed.length > 0}
          aria-controls={list}
          aria-activedescendant={active >= 0 ? `${list}-${active}` : undefined}
          autoComplete="off"
          autoCorrect="off"
          autoCapitalize="none"
          spellCheck={false}
          text={search.query}
          onChange={(text) => {
            search.setQuery(text);
            // The list still answers the old text: Return must not go to a place of it.
            setActive(-1);
            setChosen(null);
          }}
          onKeyDown={onKeyDown}
        />
        <Button type="submit" disabled={!canSubmit}>
          {WORDS.submit}
        </Button>
      </form>
      {/* On a phone it would push what was found out of sight. */}
      {listed.length === 0 && <p className={styles.note}>{WORDS.scope}</p>}
      {coverage && (
        <div className={styles.warning} role="status">
          <strong>{WORDS.noCoverage}</strong>
          <p>{coverage.message}</p>
          {listed.length > 0 && <p>{WORDS.noRanges}</p>}
        </div>
      )}
      <h3 className={styles.heading}>{WORDS.results}</h3>
      <div role="status">
        {state.status === 'idle' && <p className={styles.note}>{WORDS.idle}</p>}
        {state.status === 'searching' && <p className={styles.note}>{WORDS.searching}</p>}
        {state.status === 'failed' && (
          <p className={styles.warning}>{SEARCH_FAILURES[state.code]}</p>
        )}
        {state.status === 'ready' && last && listed.length === 0 && (
          <p className={styles.note}>{WORDS.noMatch(last.query)}</p>
        )}
        {state.status === 'ready' && withheld > 0 && listed.length === 0 && (
          <p className={styles.note}>{WORDS.withheld}</p>
        )}
      </div>
      {listed.length > 0 && (
        <div
          id={list}
          role="listbox"
          aria-label={WORDS.results}
          className={styles.list}
          data-stale={search.isStale || undefined}
        >
          {listed.map((result, index) => (
            <ResultRow
              key={searchResultKey(result)}
              id={`${list}-${index}`}
              result={result}
              hasRange={!coverage}
              isActive={index === active}
              isChosen={searchResultKey(result) === chosen}
              onPoint={() => setActive(index)}
              onChoose={() => choose(result)}
            />
          ))}
        </div>
      )}
      {withheld === 0 && total > listed.length && (
        <p className={styles.note}>{WORDS.showing(listed.length, total)}</p>
      )}
      <p className={styles.note}>{WORDS.caveat}</p>
    </div>
  );
}

function ResultRow({
  id,
  result,
  hasRange,
  isActive,
  isChosen,
  onPoint,
  onChoose,
}: {
  id: string;
  result: SearchResult;
  /** Ranges are measured from a place that has charts. */
  hasRange: boolean;
  isActive: boolean;
  isChosen: boolean;
  onPoint(): void;
  onChoose(): void;
}) {
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (isActive) row.current?.scrollIntoView({ block: 'nearest' });
  }, [isActive]);
  useEffect(() => {
    // The panel became lower.
    if (isChosen && row.current) bringIntoSight(row.current);
  }, [isChosen]);
  const { klass, distanceM, bearingDeg, rank, name } = result;
  const isRanged = hasRange && distanceM !== null;
  const about = [
    klass.toUpperCase(),
    isRanged && formatDistanceNm(distanceM, units),
    isRanged && bearingDeg !== null && `${String(Math.round(bearingDeg)).padStart(3, '0')}°`,
  ];
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the field has the keys
    <div
      ref={row}
      id={id}
      role="option"
      tabIndex={-1}
      aria-selected={isActive}
      className={styles.result}
      data-rank={rank}
      data-chosen={isChosen || undefined}
      onPointerMove={onPoint}
      onClick={onChoose}
    >
      <strong>{name}</strong>
      <span className={styles.about}>{about.filter(Boolean).join(' · ')}</span>
      {isChosen && <span className={styles.chosen}>{WORDS.chosen}</span>}
    </div>
  );
}
