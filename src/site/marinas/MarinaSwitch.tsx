import { MarinePoiControl } from '../chart-frame/controls/GroundControls.tsx';
import { marinaLayerCaption } from './marina-caption.ts';
import { HAS_MARINAS, useMarinas } from './marinas-context.tsx';

/** Shows the charted marinas or leaves them away, and tells how they fare. */
export const MarinaSwitch = () => (
  <MarinePoiControl
    isAvailable={HAS_MARINAS}
    caption={marinaLayerCaption(useMarinas(), HAS_MARINAS)}
  />
);
