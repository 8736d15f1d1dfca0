import { useEffect } from 'react';
import { useLocation } from 'react-router';

const CHART_PATH = '/app/chart';

/** The chart colours its own page; every other one keeps its night. */
export function KeptColours() {
  const isChart = useLocation().pathname === CHART_PATH;
  useEffect(() => {
    if (isChart) return;
    let end: (() => void) | null = null;
    let isGone = false;
    const keep = async () => {
      const { keepChartColours } = await import('../display/kept-colours.ts');
      if (!isGone) end = keepChartColours();
    };
    // If that fails, the page keeps the colours that it was first painted in.
    keep().catch(() => undefined);
    return () => {
      isGone = true;
      end?.();
    };
  }, [isChart]);
  return null;
}
