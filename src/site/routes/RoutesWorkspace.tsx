import { useEffect, useMemo, useRef, useState } from 'react';
import type { LatLon } from '../../lib/geodesy.ts';
import { searchQueryOf } from '../marks/mark-list.ts';
import panels from '../marks/panels.module.css';
import { SyncSection } from '../marks/SyncSection.tsx';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { Button } from '../ui/Button.tsx';
import { bringIntoSight } from '../ui/bring-into-sight.ts';
import { useEscapeHandler } from '../ui/escape-stack.tsx';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import { SearchField } from '../ui/SearchField.tsx';
import { useStoreValue } from '../ui/use-store-value.ts';
import { IMPORT_PRIVACY, IMPORT_TITLE } from './gpx/gpx-words.ts';
import { OpenRoute } from './OpenRoute.tsx';
import { RouteNameForm } from './RouteNameForm.tsx';
import { RouteRow, type RouteRowActions } from './RouteRow.tsx';
import styles from './Routes.module.css';
import { routeSearchMatch } from './route-builder.ts';
import { ROUTE_SYNC_SENTENCES, ROUTES_WORDS as WORDS } from './routes-words.ts';
import {
  useChartVisibility,
  useRoutes,
  useSavedItems,
  useWaypoints,
} from './saved-items-context.tsx';

export interface RoutesWorkspaceProps {
  /** A closed panel keeps its search, and has no part in the Escape key. */
  isOpen: boolean;
  /** Has to stay the same function, or every row is drawn anew. */
  onOpen(routeId: string): void;
  onShowOnChart(point: LatLon): void;
}

/** The saved routes, and the legs of the one that is open. */
export function RoutesWorkspace({ isOpen, onOpen, onShowOnChart }: RoutesWorkspaceProps) {
  const items = useSavedItems();
  const { gpx, building, shown, routeChanges: changes } = items;
  const saved = useRoutes();
  const { records: marks } = useWaypoints();
  const planned = useStoreValue(items.planned);
  const visibility = useChartVisibility();
  const { open, announcement } = useStoreValue(building);
  const [text, setText] = useState('');
  const [isNaming, setNaming] = useState(false);
  const [isExpanded, setExpanded] = useState(false);
  const [units] = usePreference(PREFERENCES.distanceUnits);
  useEscapeHandler(isOpen && text !== '', () => setText(''));

  const notice = useStoreValue(gpx);
  // What came of a file has been read once its panel closes.
  useEffect(() => (isOpen ? gpx.forgetNotice : undefined), [isOpen, gpx]);
  const openId = open?.route.id ?? null;
  const isCollapsed = open !== null && !isExpanded;
  const legs = useRef<HTMLElement>(null);
  useEffect(() => {
    if (openId !== null && legs.current) bringIntoSight(legs.current);
  }, [openId]);
  const actions = useMemo<RouteRowActions>(
    () => ({
      open(id) {
        if (isCollapsed) return setExpanded(true);
        setExpanded(false);
        onOpen(id);
      },
      toggleShown: (id) => shown.toggle(id, 'route'),
      rename: changes.rename,
      remove: changes.remove,
      saveAsFile: (id) => void gpx.save(id),
    }),
    [isCollapsed, onOpen, shown, changes, gpx],
  );
  const found = useMemo(
    () =>
      planned.flatMap((one) => {
        const names = one.plan.marks.map(({ name }) => name);
        const match = routeSearchMatch(one.route.name, names, text);
        return match ? [{ one, matched: match.kind === 'mark-name' ? match.markName : null }] : [];
      }),
    [planned, text],
  );
  const listed = isCollapsed ? [{ one: open, matched: null }] : found;
  const query = searchQueryOf(text);
  return (
    <div className={panels.workspace} data-yields={open !== null && !isExpanded}>
      <section className={panels.section} aria-label={WORDS.title}>
        <div className={panels.actions}>
          <Button aria-expanded={isNaming} onClick={() => setNaming(!isNaming)}>
            <SfIcon name="plus" size={16} />
            {WORDS.newRoute}
          </Button>
          <Button look="outline" onClick={gpx.choose}>
            {IMPORT_TITLE}
          </Button>
        </div>
        <ul role="status" className={styles.notice}>
          {notice.map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
        {isNaming && (
          <RouteNameForm
            heading={WORDS.newRoute}
            initial=""
            onCancel={() => setNaming(false)}
            onSubmit={async (name) => {
              const answer = await changes.create(name);
              if (answer.ok) {
                setNaming(false);
                setExpanded(false);
                onOpen(answer.id);
              }
              return answer;
            }}
          />
        )}
        {open && (
          <Button
            look="plain"
            className={styles.fold}
            aria-expanded={isExpanded}
            onClick={() => setExpanded(!isExpanded)}
          >
            {WORDS.allRoutes(planned.length)}
            <SfIcon name={isExpanded ? 'chevron.up' : 'chevron.down'} size={12} />
          </Button>
        )}
        {!isCollapsed && planned.length > 0 && (
          <>
            <SearchField
              label={WORDS.search}
              clearLabel={WORDS.searchClear}
              text={text}
              onChange={setText}
            />
            <p role="status" className={panels.note}>
              {query !== null && WORDS.searchCount(found.length, planned.length)}
            </p>
          </>
        )}
        {planned.length === 0 && <p>{WORDS.noRoutes}</p>}
        {planned.length > 0 && listed.length === 0 && <p>{WORDS.noMatches(query ?? '')}</p>}
        <ul className={panels.list}>
          {listed.map(({ one, matched }) => (
            <RouteRow
              key={one.route.id}
              planned={one}
              isOpen={one.route.id === openId}
              isShown={visibility.isVisible(one.route.id, 'route')}
              isHeld={saved.heldConflictIds.includes(one.route.id)}
              matchedMark={matched}
              units={units}
              actions={actions}
            />
          ))}
        </ul>
      </section>
      <section ref={legs} className={panels.section} aria-label={WORDS.legs}>
        {open ? (
          <OpenRoute
            key={openId}
            names={planned.map(({ route }) => route.name)}
            open={open}
            marks={marks}
            building={building}
            changes={changes}
            units={units}
            onOpen={onOpen}
            onShowOnChart={onShowOnChart}
          />
        ) : (
          <p>{WORDS.noRouteOpen}</p>
        )}
      </section>
      <SyncSection
        saved={saved}
        sentences={ROUTE_SYNC_SENTENCES}
        switchId="route-sync"
        onCheck={items.routes.sync}
      />
      <p className={panels.note}>{IMPORT_PRIVACY}</p>
      <p className="mirl-hidden" role="status">
        {announcement}
      </p>
    </div>
  );
}
