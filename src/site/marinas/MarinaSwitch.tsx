import { MarinePoiControl } from '../chart/frame/controls/GroundControls.tsx';
import { marinaCaption } from './marina-caption.ts';
import { HAS_MARINAS, useMarinas } from './marinas-context.tsx';

/** Shows the charted marinas or leaves them away, and tells how they fare. */
export const MarinaSwitch = () => (
  <MarinePoiControl isAvailable={HAS_MARINAS} caption={marinaCaption(useMarinas(), HAS_MARINAS)} />
);
