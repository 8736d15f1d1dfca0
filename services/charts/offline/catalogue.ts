/*
 * Puts the packs on offer into the JSON that clients read: the list of bundles and areas, the
 * outlines, and the ticket for one download. Sizes and build ids are asked of the shelf at each
 * call, so a changed delivery shows at once. Outlines are kept as finished text, because the list
 * publishes their length and digest and a client must later receive those same bytes.
 */
import { createHash } from 'node:crypto';
import { AREAS } from './areas.ts';
import { BUNDLES, type Bundle, bundlesOf, hasOutline, isLand, WHOLE_WORLD } from './bundles.ts';
import { type ChartedCell, outlineOf } from './outline.ts';
import type { PackShelf } from './pack-shelf.ts';

/** What is on offer, as the service words it. */
export class Catalogue {
  readonly #shelf: PackShelf;
  readonly #cells: readonly ChartedCell[];
  readonly #tagOf: (set: string) => string;
  /**
   * Keyed by bundle and build id. The build id is part of the text, so a new one needs a new text.
   */
  readonly #outlines = new Map<string, string>();

  constructor(shelf: PackShelf, cells: readonly ChartedCell[], tagOf: (set: string) => string) {
    this.#shelf = shelf;
    this.#cells = cells;
    this.#tagOf = tagOf;
  }

  /**
   * A build set on the pack's delivery goes before the tag of its tile set: with the tag "first"
   * and no such build, the id is "build-first".
   */
  buildIdOf({ id, source }: Bundle): string {
    return `build-${this.#shelf.pack(id).delivery.build ?? this.#tagOf(source)}`;
  }

  list() {
    const bundles = BUNDLES.map((bundle) => this.#entryOf(bundle));
    const areas = AREAS.map((area) => {
      const members = bundlesOf(area);
      // An area's size is the sum over its packs, so one cut from charts and land counts both.
      const bytes = members.reduce((sum, { id }) => sum + this.#shelf.pack(id).bytes, 0);
      return {
        area: area.id,
        name: area.name,
        group: area.group ?? null,
        area_rev: 1,
        members: members.map(({ id }) => id),
        sources: members.map(({ source }) => source),
        bytes: { mbtiles: bytes, pmtiles: area.lacks === 'browser-format' ? null : bytes },
        outlines: members.filter(hasOutline).map((member) => this.#outlineRef(member)),
      };
    });
    // Only whole tile sets are regions here; an area's packs stand among the bundles.
    const regions = bundles.filter(({ kind }) => kind === 'producer');
    return { regions, bundles, areas };
  }

  /** The text that the outline's digest was made of. */
  outline(bundle: Bundle): string {
    const buildId = this.buildIdOf(bundle);
    const key = `${bundle.id} ${buildId}`;
    const known = this.#outlines.get(key);
    if (known) return known;
    const box = bundle.area?.box ?? null;
    // Without an area the box is null, so a whole set isn't clipped to one.
    const text = JSON.stringify(outlineOf(this.#cells, { region: bundle.id, buildId, box }));
    this.#outlines.set(key, text);
    return text;
  }

  /** What a client needs to fetch and check a pack. */
  async ticket(bundle: Bundle, signedUrl: string) {
    // The id follows the delivery while the tag stays that of the tile set, so the two can differ.
    // The digest is null for an area published without one, and a client has to cope with that.
    const pack = this.#shelf.pack(bundle.id);
    return {
      signed_url: signedUrl,
      bytes: pack.bytes,
      sha256: bundle.area?.lacks === 'digest' ? null : await pack.sha256(),
      build_id: this.buildIdOf(bundle),
      build_tag: this.#tagOf(bundle.source),
      source: bundle.source,
    };
  }

  #entryOf(bundle: Bundle) {
    const { id, source, area } = bundle;
    const { bytes } = this.#shelf.pack(id);
    const mbtiles = { bytes };
    return {
      bundle: id,
      region: id,
      source,
      kind: area ? 'area' : 'producer',
      area: area?.id ?? null,
      group: area?.group ?? null,
      name: area?.name ?? (isLand(bundle) ? 'Sample land' : 'Sample charts'),
      data_class: isLand(bundle) ? 'derived-basemap' : 'chart',
      build_id: this.buildIdOf(bundle),
      build_tag: this.#tagOf(source),
      formats: area?.lacks === 'browser-format' ? { mbtiles } : { mbtiles, pmtiles: { bytes } },
      bbox: area?.box ?? WHOLE_WORLD,
      cells: isLand(bundle) ? null : this.#countCells(bundle),
      outline: hasOutline(bundle) ? this.#outlineRef(bundle) : null,
    };
  }

  /**
   * Length and digest come from the cached text itself. Building the JSON anew elsewhere could
   * change its bytes and break the client's check. The length is in bytes, which differs from the
   * string's length once a character isn't ASCII.
   */
  #outlineRef(bundle: Bundle) {
    const text = this.outline(bundle);
    const { bbox, properties } = JSON.parse(text);
    return {
      schema: properties.schema,
      href: `/v1/regions/${bundle.id}/outline`,
      bytes: Buffer.byteLength(text),
      sha256: createHash('sha256').update(text).digest('hex'),
      bbox,
      cell_count: properties.cells.length,
      cells_without_coverage: properties.cells_without_coverage.length,
    };
  }

  #countCells(bundle: Bundle) {
    const names: string[] = JSON.parse(this.outline(bundle)).properties.cells;
    const [west, south, east, north] = bundle.area?.box ?? WHOLE_WORLD;
    // A cell is partial when a box of its coverage reaches past the area on at least one side.
    // With the area's east edge at -70.95, a cell that ends at -70.9 is partial; one that ends
    // exactly on the edge isn't.
    const partial = this.#cells.filter(
      ({ name, coverage }) =>
        names.includes(name) &&
        coverage.some(
          ({ box }) => box[0] < west || box[1] < south || box[2] > east || box[3] > north,
        ),
    );
    return { total: names.length, partial: partial.length };
  }
}
