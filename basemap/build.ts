/*
 * Cuts the ground of the world into tiles and writes them, with the metadata that names their
 * schema and layers, as one archive. It works as a function for importers and as a script with an
 * optional output path.
 */
import { readFileSync } from 'node:fs';
import { pathToFileURL } from 'node:url';
import {
  BASEMAP_BUNDLE_CREDIT,
  BASEMAP_BUNDLE_LAYERS,
  BASEMAP_BUNDLE_MAX_ZOOM,
  BASEMAP_BUNDLE_SCHEMA,
} from '../src/portrayal/catalogue/basemap-bundle.ts';
import { writeArchive } from '../tiling/archive.ts';
import { TileCutter } from '../tiling/cut.ts';
import { WORLD_SET } from '../tiling/tile-sets.ts';
import { worldGround } from './natural-earth.ts';

/** Writes the world basemap that the desktop application carries inside its own files. */
export async function buildWorldBasemap(outFile: string): Promise<void> {
  const zooms = { maxZoom: BASEMAP_BUNDLE_MAX_ZOOM, archiveZoom: BASEMAP_BUNDLE_MAX_ZOOM };
  const cutter = new TileCutter(worldGround(), { ...WORLD_SET, ...zooms });
  // A PMTiles directory runs by rising tile id, so the tiles are gathered and sorted before the
  // first is written.
  const tiles = [...cutter.all()].sort((a, b) => a.id - b.id);
  await writeArchive(outFile, tiles, {
    minZoom: 0,
    maxZoom: BASEMAP_BUNDLE_MAX_ZOOM,
    bounds: [-180, -85.0511, 180, 85.0511],
    metadata: {
      name: 'World basemap',
      format: 'pbf',
      attribution: BASEMAP_BUNDLE_CREDIT,
      vector_layers: BASEMAP_BUNDLE_LAYERS.map((id) => ({ id, fields: {} })),
      'zavo:schema': BASEMAP_BUNDLE_SCHEMA,
      'zavo:build_tag': `natural-earth-${atlasVersion()}`,
    },
  });
}

function atlasVersion(): string {
  const about = new URL('../node_modules/world-atlas/package.json', import.meta.url);
  return (JSON.parse(readFileSync(about, 'utf8')) as { version: string }).version;
}

const [, script, outFile = 'basemap/ZAVO_BASE.pmtiles'] = process.argv;
// The two addresses are equal only when Node was started with this module, so importing it builds
// nothing.
if (script && import.meta.url === pathToFileURL(script).href) await buildWorldBasemap(outFile);
