import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import {
  type ChartView,
  chartQueryWithMark,
  chartViewQuery,
  LAST_VIEW_KEY,
  parseChartView,
  readDroppedMark,
  rewriteChartQuery,
  withoutMarkFlag,
} from '../../addresses/chart-address.ts';
import { durablePrefs } from '../../storage/durable-prefs.ts';
import { AddressFollower } from './address-follower.ts';

/** A pan writes the address once, after it has ended. */
const CAMERA_WRITE_DELAY_MS = 300;

export interface ChartUrlBinding {
  initialView: { center?: [longitude: number, latitude: number]; zoom?: number };
  /** Changes when the address has brought a new view, at which the chart starts anew. */
  viewEpoch: number;
  sharedPoint: ChartView | null;
  onViewChange(camera: { center: { lat: number; lng: number }; zoom: number }): void;
  /** Answers the path and query that show the view. */
  shareCenter(view: ChartView, options: { mark: boolean }): string;
  dismissSharedPoint(): void;
}

/** Ties the chart's view to the page's address, in both directions. */
export function useChartUrlBinding(): ChartUrlBinding {
  const location = useLocation();
  const navigate = useNavigate();
  const here = useRef(location);
  useLayoutEffect(() => {
    here.current = location;
  });
  const [start] = useState(
    () => parseChartView(location.search) ?? parseChartView(`?${durablePrefs.read(LAST_VIEW_KEY)}`),
  );
  const [follower] = useState(() => new AddressFollower(start, location.search));
  const [shown, setShown] = useState({ view: start, viewEpoch: 0 });
  const [sharedPoint, setSharedPoint] = useState(() => readDroppedMark(location.search));
  const writing = useRef<ReturnType<typeof setTimeout>>(undefined);

  const goTo = useCallback(
    (search: string, replace: boolean) => {
      const { pathname, search: current, hash } = here.current;
      follower.willWrite(search, current);
      void navigate({ pathname, search, hash }, { replace });
      return pathname + search;
    },
    [follower, navigate],
  );
  const noteView = useCallback(
    (view: ChartView) => {
      follower.moved(view);
      clearTimeout(writing.current);
    },
    [follower],
  );

  const onViewChange = useCallback<ChartUrlBinding['onViewChange']>(
    ({ center, zoom }) => {
      const view = { lat: center.lat, lon: center.lng, zoom };
      noteView(view);
      writing.current = setTimeout(() => {
        durablePrefs.write(LAST_VIEW_KEY, chartViewQuery(view));
        goTo(rewriteChartQuery(here.current.search, view), true);
      }, CAMERA_WRITE_DELAY_MS);
    },
    [noteView, goTo],
  );
  const shareCenter = useCallback<ChartUrlBinding['shareCenter']>(
    (view, options) => {
      noteView(view);
      durablePrefs.write(LAST_VIEW_KEY, chartViewQuery(view));
      if (options.mark) setSharedPoint(view);
      return goTo(chartQueryWithMark(here.current.search, view, options), false);
    },
    [noteView, goTo],
  );
  const dismissSharedPoint = useCallback(() => {
    setSharedPoint(null);
    const without = withoutMarkFlag(here.current.search);
    if (without !== here.current.search) goTo(without, true);
  }, [goTo]);

  useEffect(() => {
    const arrival = follower.observe(location.search);
    if (!arrival) return;
    clearTimeout(writing.current);
    setSharedPoint(arrival.sharedPoint);
    setShown(({ viewEpoch }) => ({ view: arrival.view, viewEpoch: viewEpoch + 1 }));
  }, [follower, location.search]);
  useEffect(() => () => clearTimeout(writing.current), []);

  return useMemo(() => {
    const { view, viewEpoch } = shown;
    const initialView: ChartUrlBinding['initialView'] = view
      ? { center: [view.lon, view.lat], zoom: view.zoom }
      : {};
    const actions = { onViewChange, shareCenter, dismissSharedPoint };
    return { initialView, viewEpoch, sharedPoint, ...actions };
  }, [shown, sharedPoint, onViewChange, shareCenter, dismissSharedPoint]);
}
