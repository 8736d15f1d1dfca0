import type {
  GeoJSONFeature,
  MapGeoJSONFeature,
  MapMouseEvent,
  PointLike,
  Popup,
  Map as RendererMap,
} from 'maplibre-gl';
import { type ReactNode, type ReactPortal, useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { Popup as RendererPopup } from '../../../../lib/map/renderer.ts';
import type { ScreenPoint } from '../../../../lib/map/screen-view.ts';
import { AID_CLASS_NAMES } from '../../../../portrayal/aids/aid-classes.ts';
import { describeNavAid } from '../../../../portrayal/aids/aid-description.ts';
import { buildFlashPattern } from '../../../../portrayal/aids/flash-pattern.ts';
import { collectLightSectors, type LonLat } from '../../../../portrayal/aids/light-sectors.ts';
import { metadataOf } from '../../../../portrayal/language/feature-layer.ts';
import { describeChartObject } from '../../../../portrayal/words/charted-objects.ts';
import { objectClassName } from '../../../../portrayal/words/class-names.ts';
import { readPreference } from '../../../preferences/preference-store.ts';
import { PREFERENCES } from '../../../preferences/table.ts';
import { FeaturePopup, NavAidPopup } from './AidPopup.tsx';
import { type ChartedFeature, completeAid } from './complete-aid.ts';
import { popupPlace, popupRoom } from './popup-place.ts';

const SEARCH_PX = 16;

/** A click on the chart tells what is charted there. */
export function useChartPopup(map: RendererMap | null, region: string): ReactPortal | null {
  const [open, setOpen] = useState<{ content: ReactNode; element: HTMLElement } | null>(null);
  useEffect(() => {
    if (!map) return;
    let popup: Popup | null = null;
    const close = () => {
      popup?.remove();
      popup = null;
      setOpen(null);
    };
    const show = (event: MapMouseEvent) => {
      close();
      const feature = chartFeatureAt(map, region, event.point);
      if (!feature) return;
      const element = document.createElement('div');
      const { clientWidth, clientHeight } = map.getCanvas();
      const place = popupPlace(event.point, clientWidth);
      popup = new RendererPopup({
        ...place,
        closeButton: true,
        closeOnClick: false,
        className: 'nav-aid-popup',
        maxWidth: '340px',
      })
        .setLngLat(event.lngLat)
        .setDOMContent(element)
        .addTo(map);
      const room = `${popupRoom(event.point.y, clientHeight)}px`;
      popup.getElement().style.setProperty('--popup-room', room);
      popup.once('close', () =>
        setOpen((current) => (current?.element === element ? null : current)),
      );
      setOpen({ content: describe(map, region, feature, event), element });
    };
    const closeOnEscape = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') close();
    };
    map.on('click', show);
    window.addEventListener('keydown', closeOnEscape);
    return () => {
      map.off('click', show);
      window.removeEventListener('keydown', closeOnEscape);
      close();
    };
  }, [map, region]);
  return open && createPortal(open.content, open.element);
}

/**
 * What of the official chart is meant at a point of the screen. Symbols are drawn on wide empty
 * ground, so among several the one whose own place is nearest counts, not the uppermost.
 */
export function chartFeatureAt(
  map: RendererMap,
  region: string,
  at: ScreenPoint,
): MapGeoJSONFeature | undefined {
  const features = chartFeatures(map, region, [at.x, at.y]);
  const distanceOf = ({ geometry }: MapGeoJSONFeature) => {
    if (geometry.type !== 'Point') return Number.POSITIVE_INFINITY;
    const { x, y } = map.project(geometry.coordinates as [number, number]);
    return Math.hypot(x - at.x, y - at.y);
  };
  return features
    .map((feature) => ({ feature, distance: distanceOf(feature) }))
    .sort((a, b) => (a.distance === b.distance ? 0 : a.distance - b.distance))[0]?.feature;
}

function chartFeatures(map: RendererMap, region: string, at: PointLike | [PointLike, PointLike]) {
  return map
    .queryRenderedFeatures(at)
    .filter(({ source, layer }) => source === region && metadataOf(layer)['zavo:role'] !== 'room');
}

function describe(
  map: RendererMap,
  region: string,
  feature: MapGeoJSONFeature,
  { point: { x, y }, lngLat: { lng, lat } }: MapMouseEvent,
): ReactNode {
  const objectClass = feature.sourceLayer ?? '';
  const at: LonLat = [lng, lat];
  if (!Object.hasOwn(AID_CLASS_NAMES, objectClass)) {
    const { type, title, properties } = describeChartObject(objectClass, feature.properties);
    const isCode = type === objectClass;
    const name = isCode ? objectClassName(objectClass) : type;
    return (
      <FeaturePopup
        type={name}
        title={isCode && title === type ? name : title}
        properties={properties}
        coordinates={at}
        layerName={objectClass}
      />
    );
  }
  const query = (sourceLayer: string) => map.querySourceFeatures(region, { sourceLayer });
  const drawn = chartFeatures(map, region, [
    [x - SEARCH_PX, y - SEARCH_PX],
    [x + SEARCH_PX, y + SEARCH_PX],
  ]).map(({ sourceLayer = '', properties, geometry }) => ({
    objectClass: sourceLayer,
    properties,
    geometry,
  }));
  // Perhaps only one sector of a light has its label drawn, so the others are read as well.
  const around = [...drawn, ...lightsInPlaceOf(feature, query('LIGHTS'))];
  const aid = completeAid(objectClass, feature.properties, at, around, query);
  const units = readPreference(PREFERENCES.distanceUnits) === 'imperial' ? 'feet' : 'meters';
  const decoded = describeNavAid(objectClass, aid, at, { units });
  // Symbol, sectors and words of one light are drawn by layers of their own.
  const lights = new Map(
    around
      .filter((each) => each.objectClass === 'LIGHTS')
      .map(({ properties }) => [JSON.stringify(properties), properties]),
  );
  const sectors = collectLightSectors([...lights.values()]);
  const described = sectors.length > 0 ? { ...decoded, sectors, isSectorLight: true } : decoded;
  return <NavAidPopup decoded={described} flashPattern={buildFlashPattern(described)} />;
}

function lightsInPlaceOf(
  structure: MapGeoJSONFeature,
  lights: readonly GeoJSONFeature[],
): ChartedFeature[] {
  const place = ({ geometry, properties }: GeoJSONFeature) =>
    geometry.type === 'Point' && `${properties._cell_id} ${geometry.coordinates}`;
  return lights
    .filter((light) => place(light) === place(structure))
    .map(({ properties, geometry }) => ({ objectClass: 'LIGHTS', properties, geometry }));
}
