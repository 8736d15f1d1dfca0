import { useEffect, useState } from 'react';
import { queryGeolocationPermission } from '../position/sources/geolocation-source.ts';
import { loadedQuietly } from '../ui/loaded-later.tsx';
import { isInTideCoverage } from './tide-places.ts';

// Without a connection, the page must not fail for it.
const HeaderTide = loadedQuietly(() =>
  import('./HeaderTide.tsx').then((module) => module.HeaderTide),
);

const CURSORY: PositionOptions = {
  enableHighAccuracy: false,
  timeout: 8_000,
  maximumAge: 600_000,
};

interface Place {
  lat: number;
  lon: number;
}

/** The tide where the visitor is, if the browser already tells where that is: it never asks. */
export function HeaderTideChip() {
  const [place, setPlace] = useState<Place | null>(null);
  useEffect(() => {
    let isWanted = true;
    void readGrantedPlace().then((found) => {
      if (isWanted) setPlace(found);
    });
    return () => {
      isWanted = false;
    };
  }, []);
  return place && <HeaderTide {...place} />;
}

/** Null without leave to know, without a position, and where no tide station is near. */
async function readGrantedPlace(): Promise<Place | null> {
  const { geolocation } = navigator;
  if (!geolocation || (await queryGeolocationPermission()) !== 'granted') return null;
  return new Promise((resolve) => {
    geolocation.getCurrentPosition(
      ({ coords: { latitude: lat, longitude: lon } }) =>
        resolve(isInTideCoverage(lat, lon) ? { lat, lon } : null),
      () => resolve(null),
      CURSORY,
    );
  });
}
