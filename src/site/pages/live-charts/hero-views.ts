import { BUILD_SETTINGS } from '../../build-settings.ts';

export interface HeroView {
  center: [number, number];
  zoom: number;
  bearing: number;
}

/** Reads "longitude,latitude,zoom,bearing", with a space between the views. */
export const readHeroViews = (text: string): HeroView[] =>
  text.split(/\s+/).flatMap((view) => {
    const [longitude, latitude, zoom, bearing] = view.split(',').map(Number);
    const isWhole = [longitude, latitude, zoom, bearing].every(Number.isFinite);
    return isWhole
      ? [{ center: [longitude!, latitude!], zoom: zoom!, bearing: bearing! } as HeroView]
      : [];
  });

/** The map starts at the first and drifts through them all. */
export const HERO_VIEWS: readonly HeroView[] = readHeroViews(BUILD_SETTINGS.heroViews);
