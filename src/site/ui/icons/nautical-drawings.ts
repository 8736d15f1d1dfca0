/*
 * Holds icon shapes as plain data: each name maps to a list of pairs, a tag and its attributes.
 * Two small helpers build the pairs for paths and circles, and the single rect is written out.
 * Nothing is drawn here. `satisfies` checks the entries against Drawing and still keeps the names
 * as literal keys, so a misspelt key is a type error where the object is used.
 */
import type { Drawing } from './drawing.ts';

/**
 * The return type makes the literal a pair of tag and attributes; left to inference it would be a
 * loose array of strings and objects.
 */
const path = (d: string): Drawing[number] => ['path', { d }];
/**
 * circle(5, 18.5, 2.5) gives ['circle', { cx: 5, cy: 18.5, r: 2.5 }].
 */
const circle = (cx: number, cy: number, r: number): Drawing[number] => ['circle', { cx, cy, r }];

/** What no common set of icons has. */
export const NAUTICAL_DRAWINGS = {
  'zavo-measure': [
    circle(5, 18.5, 2.5),
    circle(19, 5.5, 2.5),
    path('M6.6 16.6A9 9 0 0 1 17.4 7.4'),
  ],
  'zavo-dividers': [path('M4.8 20.2 12 4.4l7.2 15.8'), circle(12, 4.4, 1.6)],
  'zavo-fog-bell': [
    path('M7 16v-5a5 5 0 0 1 10 0v5'),
    path('M5 16h14'),
    path('M12 6V4'),
    path('M12 16v2.5'),
    circle(12, 19.5, 1.25),
  ],
  'zavo-fog-signal': [
    circle(6, 12, 2.25),
    path('M9.83 8.79a5 5 0 0 1 0 6.42'),
    path('M13.28 5.9a9.5 9.5 0 0 1 0 12.2'),
    path('M16.72 3a14 14 0 0 1 0 18'),
  ],
  'zavo-swing-circle': [
    path('M9.37 3.39A9 9 0 0 1 14.63 3.39'),
    path('M17.09 4.58A9 9 0 0 1 20.37 8.69'),
    path('M20.98 11.35A9 9 0 0 1 19.81 16.48'),
    path('M18.11 18.61A9 9 0 0 1 13.36 20.9'),
    path('M10.64 20.9A9 9 0 0 1 5.89 18.61'),
    path('M4.19 16.48A9 9 0 0 1 3.02 11.35'),
    path('M3.63 8.69A9 9 0 0 1 6.91 4.58'),
    path('M12 12h.01'),
  ],
  'zavo-compass': [path('M12 2 16.8 21 12 17 7.2 21Z')],
  'zavo-mob': [
    circle(12.5, 4.6, 2.1),
    path('M12.2 8.6 11.4 13.4'),
    path('M12.2 8.9 7.4 10.6'),
    path('M12.2 8.9 17.6 5.6'),
    path('M11.4 13.4 8.6 18.2'),
    path('M11.4 13.4 14.8 17.8'),
    path('M2 21.2q1.7-1.6 3.3 0t3.4 0 3.3 0 3.3 0 3.4 0 3.3 0'),
  ],
  'zavo-wifi-alert': [
    path('M2 8.82a15 15 0 0 1 20 0'),
    path('M5 12.86a10 10 0 0 1 14 0'),
    path('M12 16.5v3'),
    path('M12 22h.01'),
  ],
  'zavo-lock-alert': [
    ['rect', { x: 3, y: 11, width: 18, height: 11, rx: 2 }],
    path('M7 11V7a5 5 0 0 1 9.9-1'),
    path('M12 14.5v3'),
    path('M12 19.5h.01'),
  ],
} satisfies Record<string, Drawing>;
