import {
  type CSSProperties,
  lazy,
  Suspense,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { siteUrl } from '../addresses/site-links.ts';
import type { ChartContext } from '../chart-frame/chart-context.ts';
import { DisplayProvider } from '../display/display-context.ts';
import { useCanvasLook } from '../display/use-canvas-look.ts';
import { useChartDisplay } from '../display/use-chart-display.ts';
import { MobMarkLayer } from '../man-overboard/MobMarkLayer.tsx';
import type { ChartCanvasState } from '../map/canvas/ChartCanvas.tsx';
import { preloadChartGlyphs } from '../map/loading/preload-chart-glyphs.ts';
import { useIdleReady } from '../map/loading/use-idle-ready.ts';
import { MeasureProvider } from '../measure/measure-context.tsx';
import {
  BoatFollowerProvider,
  useFollowBoat,
  useFollowState,
} from '../own-ship/follow/use-follow-boat.ts';
import {
  BoatPositionProvider,
  useBoatPositionSource,
  usePositionFact,
  useRoughPlace,
} from '../position/use-boat-position.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import type { TileAccessError } from '../tiles/tile-access-error.ts';
import { TileAccessErrorCard } from './access/TileAccessErrorCard.tsx';
import { useChartAccess } from './access/use-chart-access.ts';
import { useChartOrigin } from './access/use-chart-origin.ts';
import { useCutOff } from './access/use-cut-off.ts';
import { useNewPacks } from './access/use-new-packs.ts';
import { useTileJson } from './access/use-tile-json.ts';
import { MintRetryOnReconnect, useTileRecovery } from './access/use-tile-recovery.ts';
import type { ChartUrlBinding } from './address/use-chart-url-binding.ts';
import './chart-surface.css';
import {
  type ChartPicture,
  ChartPictureProvider,
  type ChartScreen,
  ChartScreenProvider,
} from '../chart-frame/chart-screen.ts';
import { haveTilesSettled, NO_TILES, starvedTiles } from '../chart-frame/chart-state.ts';
import { EnlargedPage } from '../chart-frame/EnlargedPage.tsx';
import { FramePlace } from '../chart-frame/FramePlace.tsx';
import { useDesktopMenu } from '../chart-frame/panels/use-desktop-menu.ts';
import { createOpenPanel } from '../chart-frame/panels/use-open-panel.ts';
import { SharedPointMarker } from '../map/overlays/SharedPointMarker.tsx';
import {
  useHorizonCamera,
  useOrientationCamera,
  useTerrain,
  useViewModeState,
  ViewModeProvider,
} from '../own-ship/view-mode.ts';
import { ChartFrame } from './ChartFrame.tsx';
import { ChartStateProbe, PresenceSignal } from './ChartStateProbe.tsx';
import { leaveChart } from './leaving/leave-chart.ts';
import { useChartView } from './use-chart-view.ts';
import { useSafetyWash, useSymbolScales, useUnderlays } from './use-drawing-choices.ts';

const ChartCanvas = lazy(() => import('../map/canvas/ChartCanvas.tsx'));

preloadChartGlyphs();

export interface ChartSurfaceProps {
  userId: string;
  region: string;
  urlBinding: ChartUrlBinding;
  redNightForcedByUrl: boolean;
  onSignIn(): void;
  onNavigate(path: string): void;
}

/** The chart screen: the chart, what lies over it, and the frame around both. */
export function ChartSurface({
  userId,
  region,
  urlBinding,
  redNightForcedByUrl,
  onSignIn,
  onNavigate,
}: ChartSurfaceProps) {
  const surface = useRef<HTMLDivElement>(null);
  const [panels] = useState(createOpenPanel);
  useDesktopMenu(panels.open);
  const position = useBoatPositionSource();
  const fix = useRoughPlace(position);
  const display = useChartDisplay({
    redNightForcedByUrl,
    openPanel: panels.openPanel,
    fix,
  });
  const origin = useChartOrigin(userId, region);
  const access = useChartAccess(userId, region, origin.drawsOffline);
  const notice = useTileJson(region, access.getToken, userId);
  const underlays = useUnderlays(access.getToken, access.hasBaseBundle);
  const { symbolScales, waypoints } = useSymbolScales();
  const safetyWash = useSafetyWash(userId);
  const [sectorLights] = usePreference(PREFERENCES.sectorLights);
  const view = useChartView(surface, urlBinding);
  useNewPacks(view.map, region, access.source);
  const [canvas, setCanvas] = useState<ChartCanvasState | null>(null);
  const [hasMintFailed, setMintFailed] = useState(false);
  const recovery = useTileRecovery(access, userId, region, view.map);

  const isCutOff = useCutOff(recovery.state, view.map, access);
  const ownTiles = canvas?.tiles ?? NO_TILES;
  const tiles = useMemo(() => (isCutOff ? starvedTiles(ownTiles) : ownTiles), [isCutOff, ownTiles]);
  const hasSettled = useSyncExternalStore(tiles.subscribe, () => haveTilesSettled(tiles.get()));
  const isDrawn = canvas?.ready === true && hasSettled;
  const isIdle = useIdleReady(isDrawn);

  const { map, center, camera, following } = view;
  const viewMode = useViewModeState(position);
  const canvasLook = useCanvasLook(display, viewMode.isHorizon);
  const { still: isStill, lamps } = canvasLook;
  const follower = useFollowBoat({ position, following, surface, map, viewMode, isStill });
  useOrientationCamera(map, viewMode, useFollowState(follower) === 'following', isStill);
  useHorizonCamera(map, viewMode);
  useTerrain(map, viewMode.is3d, canvas?.bootStep === 'layered');
  const observer = usePositionFact(position, ({ sample }) => (lamps ? sample : null));
  const [reportContext, setReportContext] = useState<ChartContext | null>(null);
  const { shareCenter } = urlBinding;
  const screen = useMemo<ChartScreen>(
    () => ({
      userId,
      region,
      map,
      isIdle,
      camera,
      following,
      panels,
      report(context) {
        setReportContext(context);
        panels.open('report');
      },
      goToPage: (path) => leaveChart(() => onNavigate(path)),
      shareLink: (shared) => siteUrl(shareCenter(shared, { mark: true })),
    }),
    [userId, region, map, isIdle, camera, following, panels, onNavigate, shareCenter],
  );
  const picture = useMemo<ChartPicture>(() => ({ canvas, center }), [canvas, center]);

  const surfaceProps = {
    ...display.rootProps,
    className: `mirl-chart-surface ${display.look.className}`,
  };
  if (access.loadError) {
    return (
      <div {...surfaceProps}>
        <TileAccessErrorCard error={access.loadError} onRetry={access.retry} onSignIn={onSignIn} />
      </div>
    );
  }
  const mintError = (error: TileAccessError, retry: () => void) => (
    <>
      <PresenceSignal onPresence={setMintFailed} />
      <MintRetryOnReconnect state={recovery.state} retry={retry} />
      <TileAccessErrorCard error={error} onRetry={retry} onSignIn={onSignIn} />
    </>
  );
  return (
    <ChartScreenProvider value={screen}>
      <div
        ref={surface}
        tabIndex={-1}
        {...surfaceProps}
        style={{ '--mirl-waypoint-scale': String(waypoints / 100) } as CSSProperties}
      >
        {access.provider && (
          <Suspense>
            <ChartCanvas
              key={`${access.provider.key}#${urlBinding.viewEpoch}`}
              tokenProvider={access.provider}
              region={region}
              chrome="bare"
              initialView={view.startAt}
              {...canvasLook}
              observer={observer}
              symbolScales={symbolScales}
              sectorLights={sectorLights}
              safetyWash={safetyWash}
              {...underlays.shown}
              {...view.canvasProps}
              rebuildEpoch={recovery.rebuildEpoch}
              footer={(state) => <ChartStateProbe state={state} onState={setCanvas} />}
              renderMintError={mintError}
            />
          </Suspense>
        )}
        {!hasMintFailed && <EnlargedPage />}
        <ChartPictureProvider value={picture}>
          <DisplayProvider value={display}>
            <ViewModeProvider value={viewMode}>
              <BoatPositionProvider value={position}>
                <BoatFollowerProvider value={follower}>
                  <MeasureProvider>
                    <FramePlace name="map" />
                    <MobMarkLayer />
                    <SharedPointMarker
                      map={map}
                      point={urlBinding.sharedPoint}
                      onDismiss={urlBinding.dismissSharedPoint}
                    />
                    <ChartFrame
                      tiles={tiles}
                      isDrawn={isDrawn}
                      hasProvider={access.provider !== null}
                      hasMintFailed={hasMintFailed}
                      drawsPack={access.drawsPack}
                      origin={origin}
                      notice={notice}
                      underlays={underlays}
                      recovery={recovery}
                      isCutOff={isCutOff}
                      reportContext={reportContext}
                    />
                  </MeasureProvider>
                </BoatFollowerProvider>
              </BoatPositionProvider>
            </ViewModeProvider>
          </DisplayProvider>
        </ChartPictureProvider>
      </div>
    </ChartScreenProvider>
  );
}

export default ChartSurface;
