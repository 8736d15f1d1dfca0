import { formatDegreesMinutes } from '../../lib/degrees.ts';
import { createValueStore, derivedStore, type ReadStore } from '../../lib/value-store.ts';
import type { OpenPanel } from '../chart-frame/panels/use-open-panel.ts';
import type { DroppedMark } from '../marks/DropCard.tsx';
import { MarkSelectionController } from '../marks/mark-selection-controller.ts';
import { SavedList } from '../marks/saved-list.ts';
import { ShownItems } from '../marks/shown-items.ts';
import { type WaypointChanges, waypointChanges } from '../marks/waypoint-changes.ts';
import { visibleWaypoints, type WaypointRecord } from '../marks/waypoint-model.ts';
import { waypointStore } from '../marks/waypoint-store.ts';
import type { SavedPlaces } from '../navigation/saved-places.ts';
import type { ChangeAnswer } from '../records/change-answer.ts';
import { liveRecords } from '../records/live-records.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { routeSync, waypointSync } from '../sync/record-syncs.ts';
import { GpxExchange } from './gpx-exchange.ts';
import { pruneRoutesForDeletedMark, routesNaming } from './route-actions.ts';
import { RouteBuilding } from './route-building.ts';
import { type RouteChanges, routeChanges } from './route-changes.ts';
import { type RouteRecord, visibleRoutes } from './route-model.ts';
import { planRoutes, type ResolvedRoute } from './route-plans.ts';
import { routeStore } from './route-store.ts';

export interface SavedItemsDeps {
  userId: string;
  panels: Pick<OpenPanel, 'open'>;
  platform?: HostPlatform;
}

/** The user's marks and routes, and what the chart screen is doing with them. */
export class SavedItems {
  readonly marks: SavedList<WaypointRecord>;
  readonly routes: SavedList<RouteRecord>;
  readonly markChanges: WaypointChanges;
  readonly routeChanges: RouteChanges;
  readonly shown: ShownItems;
  readonly selection: MarkSelectionController;
  readonly building: RouteBuilding;
  readonly gpx: GpxExchange;
  /** The same records in the form that navigation needs. */
  readonly places: SavedPlaces;
  readonly #planned = createValueStore<readonly ResolvedRoute[]>([]);
  readonly #dropped = createValueStore<DroppedMark | null>(null);
  readonly #deps: Required<Pick<SavedItemsDeps, 'userId' | 'platform'>>;

  constructor({ userId, panels, platform = hostPlatform }: SavedItemsDeps) {
    this.#deps = { userId, platform };
    this.marks = new SavedList({
      userId,
      live: liveRecords(waypointStore(platform), userId),
      visible: visibleWaypoints,
      account: waypointSync,
    });
    this.routes = new SavedList({
      userId,
      live: liveRecords(routeStore(platform), userId),
      visible: visibleRoutes,
      account: routeSync,
    });
    this.shown = new ShownItems(platform, userId);
    this.markChanges = waypointChanges(platform, this.marks, this.shown, {
      routesWith: async (ids) =>
        (await routesNaming(platform, userId, ids)).map(({ name }) => name),
      leaveRoutes: (ids) => this.#takeFromRoutes(ids),
    });
    this.routeChanges = routeChanges(platform, this.routes, this.shown);
    this.selection = new MarkSelectionController({
      marks: this.marks,
      moveMark: (id, lat, lon) => this.markChanges.edit(id, { lat, lon }),
      dropMark: this.dropMark,
    });
    this.building = new RouteBuilding({
      planned: this.planned,
      marks: this.marks,
      appendMark: this.routeChanges.appendMark,
    });
    this.gpx = new GpxExchange({
      platform,
      userId,
      showNotice: () => panels.open('routes'),
      onImported: ({ markIds, routeIds }) => {
        this.shown.show(markIds, 'mark');
        this.shown.show(routeIds, 'route');
        void this.marks.sync();
        void this.routes.sync();
      },
    });
    this.places = {
      marks: onceRead(this.marks),
      routes: onceRead(this.routes),
      want: () => this.want(),
    };
  }

  /** The routes with what the marks on this device make of them. */
  get planned(): ReadStore<readonly ResolvedRoute[]> {
    return this.#planned;
  }

  /** The mark that was just dropped, while its card is open. */
  get dropped(): ReadStore<DroppedMark | null> {
    return this.#dropped;
  }

  /** Returns the function that ends it. */
  start(): () => void {
    const ends = [
      this.marks.subscribe(this.#plan),
      this.routes.subscribe(this.#plan),
      this.selection.start(),
      this.building.start(),
      this.marks.start(),
      this.routes.start(),
      this.shown.start(),
      this.gpx.start(),
    ];
    return () => {
      for (const end of ends) end();
    };
  }

  /** Has marks and routes read. */
  want(): void {
    this.marks.want();
    this.routes.want();
  }

  /** Has them read, and exchanged with the account from now on. */
  share(): void {
    this.marks.share();
    this.routes.share();
  }

  /** Takes up what other devices have changed since. */
  look(): void {
    const { isShared } = this.marks.get();
    void this.routes.look();
    void this.marks.look().then(() => {
      // Routes travel only while marks do.
      if (this.marks.get().isShared !== isShared) void this.routes.sync();
    });
  }

  /** Saves the place under the name of its position, and opens the card for it. */
  readonly dropMark = async (lat: number, lon: number): Promise<ChangeAnswer> => {
    const name = formatDegreesMinutes(lat, lon);
    const answer = await this.markChanges.create({ name, lat, lon });
    if (answer.ok) this.#dropped.set({ id: answer.id, name, lat, lon });
    return answer;
  };

  /** The card of the next mark may be open by now, and stays. */
  readonly dismissDropped = (id: string): void => {
    if (this.#dropped.get()?.id === id) this.#dropped.set(null);
  };

  #plannedOf: readonly unknown[] = [];

  readonly #plan = (): void => {
    const [marks, routes] = [this.marks.get(), this.routes.get()];
    const from = [marks.records, marks.goneIds, routes.records];
    if (from.every((list, index) => list === this.#plannedOf[index])) return;
    this.#plannedOf = from;
    this.#planned.set(planRoutes(routes.records, marks));
    const gone = routes.records.flatMap(({ waypointIds }) =>
      waypointIds.filter((id) => marks.goneIds.has(id)),
    );
    if (gone.length === 0) return;
    // Shared routes are mended by their exchange: another device may have changed them as well.
    if (routes.isShared) void this.routes.sync();
    else void this.#takeFromRoutes(gone);
  };

  async #takeFromRoutes(markIds: readonly string[]): Promise<void> {
    const { platform, userId } = this.#deps;
    // What the device refuses now is tried again with the next change.
    const mended = await pruneRoutesForDeletedMark(platform, userId, markIds).catch(() => []);
    if (mended.length > 0) void this.routes.sync();
  }
}

/** A list that can't be read any more is as it was. */
const onceRead = <Kept>(list: ReadStore<{ wasRead: boolean; records: readonly Kept[] }>) =>
  derivedStore(list, ({ wasRead, records }) => (wasRead ? records : null));
