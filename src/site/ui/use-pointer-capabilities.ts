import { useMemo } from 'react';
import type { PointerRegime } from './pointer-tuning.ts';
import { useMediaQuery } from './use-media-query.ts';

export interface PointerCapabilities {
  canHover: boolean;
  hasCoarse: boolean;
  primary: PointerRegime;
}

/** What the device points with; a tablet may get a mouse at any time. */
export function usePointerCapabilities(): PointerCapabilities {
  const canHover = useMediaQuery('(hover: hover)');
  const hasCoarse = useMediaQuery('(any-pointer: coarse)', true);
  const primary = useMediaQuery('(pointer: fine)') ? 'fine' : 'coarse';
  return useMemo(() => ({ canHover, hasCoarse, primary }), [canHover, hasCoarse, primary]);
}
