import type { ChartFeature } from '../feature-files.ts';

const CARRIERS = /^(BOY|BCN|LITFLT|LITVES|LNDMRK|MORFAC|PILPNT|OFSPLF)/;
const FLOATING = /^(BOY|LIT)/;
/** The symbols of cardinal marks and isolated dangers are their topmarks. */
const SHOWS_TOPMARK = /^(BOY|BCN)(CAR|ISD)$/;

/** Tells of each topmark what it stands on: a chart knows that only by its place. */
export function placeTopmarks(features: readonly ChartFeature[]): ChartFeature[] {
  const carriers = new Map<string, string>();
  for (const feature of features) {
    const { class: name, geometry } = feature;
    if (geometry.type === 'Point' && CARRIERS.test(name)) carriers.set(placeOf(feature), name);
  }
  return features.map((feature) => {
    const carrier = feature.class === 'TOPMAR' && carriers.get(placeOf(feature));
    if (!carrier) return feature;
    const marks = {
      ...(!FLOATING.test(carrier) && { _topmark_on: 'rigid' }),
      ...(SHOWS_TOPMARK.test(carrier) && { _topmark_in_symbol: true }),
    };
    return { ...feature, properties: { ...feature.properties, ...marks } };
  });
}

export const placeOf = ({ geometry, properties }: ChartFeature): string =>
  `${properties._cell_id} ${geometry.coordinates.join()}`;
