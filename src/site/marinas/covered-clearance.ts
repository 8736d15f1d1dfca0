import type { Map as RendererMap } from 'maplibre-gl';
import type { ScreenPoint } from '../../lib/map/screen-view.ts';
import { metadataOf, objectClassOf } from '../../portrayal/language/feature-layer.ts';

const OVERHEAD = /^(CBLOHD|PIPOHD)$/i;

/** From the middle of a marina's sign to its edge, in pixels. */
const SIGN_REACH = 14;

/** Tells whether a marina's sign lies over what fits under a bridge or a cable: half of "19.8 m" reads "9.8 m". */
export function clearanceTest(map: RendererMap): (sign: ScreenPoint) => boolean {
  const layers = map.getLayersOrder().filter((id) => {
    const layer = map.getLayer(id);
    if (!layer) return false;
    const { 'zavo:bridgeNote': isBridgeNote, 'zavo:part': part } = metadataOf(layer);
    return isBridgeNote || (part === 'label' && OVERHEAD.test(objectClassOf(layer) ?? ''));
  });
  return ({ x, y }) =>
    layers.length > 0 &&
    map.queryRenderedFeatures(
      [
        [x - SIGN_REACH, y - SIGN_REACH],
        [x + SIGN_REACH, y + SIGN_REACH],
      ],
      { layers },
    ).length > 0;
}
