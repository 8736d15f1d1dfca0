/** What each picture of the application shows. */
export interface CaptureView {
  id: string;
  /** Of the large picture, in CSS pixels. */
  screen: { width: number; height: number };
  /** Of the picture on a card. */
  card: { width: number; height: number };
  /** What the window's own bar takes of the screen; 0 where the client has all of it. */
  bar: number;
  title?: string;
  /** What the device's frame covers of the screen: its camera, its round corners. */
  covered?: { top: number; bottom: number };
  center: readonly [number, number];
  zoom: number;
  boat: { from: readonly [number, number]; courseTrue: number; knots: number };
  settings?: Record<string, string>;
}

export const VIEWS: readonly CaptureView[] = [
  {
    ...{ id: 'iphone', screen: { width: 408, height: 888 }, card: { width: 102, height: 222 } },
    ...{ bar: 0, center: [-80.675, 32.381], zoom: 13, covered: { top: 50, bottom: 22 } },
    boat: { from: [-80.6765, 32.3775], courseTrue: 14, knots: 6.2 },
  },
  {
    ...{ id: 'android', screen: { width: 408, height: 888 }, card: { width: 102, height: 222 } },
    ...{ bar: 0, center: [-76.438, 38.9], zoom: 13, covered: { top: 38, bottom: 12 } },
    boat: { from: [-76.4275, 38.8935], courseTrue: 335, knots: 5.4 },
  },
  {
    ...{ id: 'ipad', screen: { width: 1160, height: 870 }, card: { width: 232, height: 174 } },
    ...{ bar: 0, center: [-80.7, 32.342], zoom: 11.9 },
    boat: { from: [-80.6545, 32.335], courseTrue: 350, knots: 6.6 },
  },
  {
    ...{ id: 'web', screen: { width: 1224, height: 768 }, card: { width: 306, height: 192 } },
    ...{ bar: 44, title: 'dudariva.example/app/chart', center: [-76.44, 38.956], zoom: 12.5 },
    boat: { from: [-76.438, 38.9525], courseTrue: 305, knots: 5.8 },
  },
  {
    ...{ id: 'desktop', screen: { width: 1008, height: 656 }, card: { width: 252, height: 164 } },
    ...{ bar: 32, title: 'Chart — DUDAriva', center: [-80.66, 32.345], zoom: 12.5 },
    boat: { from: [-80.6555, 32.341], courseTrue: 345, knots: 6.4 },
  },
];

/** The chart alone, as wide as the home page. */
export const BAND = {
  ...{ center: [-80.625, 32.352] as [number, number], zoom: 12.4 },
  sizes: [
    { width: 1400, height: 606 },
    { width: 2000, height: 866 },
  ],
};

/** The cards that shared links show. */
export const CARDS = [
  {
    ...{ id: 'og-default', file: 'og-default.jpg', title: 'Better maritime navigation.' },
    line: 'DUDAriva · official charts on every device you sail with',
  },
  {
    ...{ id: 'og-mirl', file: 'og-mirl.png', title: 'DUDAriva' },
    line: 'The official chart, offline, in plain language',
  },
  {
    ...{ id: 'og-developers', file: 'og-developers.png', title: 'Official charts as an API' },
    line: 'ZAVO for developers and AI agents',
  },
] as const;
