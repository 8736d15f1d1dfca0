import type { LayerSpecification } from 'maplibre-gl';

/**
 * A chart's layers go from the page to its worker as text, which takes a fraction of the time that their
 * many parts take one by one. What the renderer lays layers out by is a text of its own: the worker tells
 * by it which belong together, and reads those that a tile has something for.
 */
export interface SentLayer {
  id: string;
  source: string;
  /** The kind of object in the source; null for a layer that isn't drawn from tiles. */
  kind: string | null;
  laidOutBy: string;
  rest: string;
}

/** What a layer may have in common with others: all but its id, its colours and its metadata. */
export type SharedSpec = Omit<LayerSpecification, 'id' | 'paint' | 'metadata'>;

export function sentLayer({ id, metadata: _, paint, ...shared }: LayerSpecification): SentLayer {
  const { source = '', 'source-layer': kind = null } = shared as {
    source?: string;
    'source-layer'?: string;
  };
  return {
    ...{ id, source, kind },
    laidOutBy: JSON.stringify(shared),
    rest: JSON.stringify({ id, paint }),
  };
}

export const readShared = ({ laidOutBy }: SentLayer): SharedSpec =>
  JSON.parse(laidOutBy) as SharedSpec;

export const readLayer = (layer: SentLayer): LayerSpecification =>
  ({ ...readShared(layer), ...(JSON.parse(layer.rest) as object) }) as LayerSpecification;

/** Three lines for each layer; text in JSON has no line breaks. */
export const layersAsText = (layers: readonly LayerSpecification[]): string =>
  layers
    .map(sentLayer)
    .map(({ id, source, kind, laidOutBy, rest }) =>
      [JSON.stringify([id, source, kind]), laidOutBy, rest].join('\n'),
    )
    .join('\n');

export function layersFromText(text: string): SentLayer[] {
  const lines = text.split('\n');
  return Array.from({ length: Math.floor(lines.length / 3) }, (_, index) => {
    const [head = '', laidOutBy = '', rest = ''] = lines.slice(index * 3, index * 3 + 3);
    const [id, source, kind] = JSON.parse(head) as [string, string, string | null];
    return { id, source, kind, laidOutBy, rest };
  });
}
