import { hostWords } from '../../device/host-words.ts';
import { MENU_COPY } from '../menu/menu-words.ts';

export interface ControlName {
  name: string;
  description: string;
}

/** What each control over the chart is called, and what its tooltip says. */
export const CHROME_CONTROL_NAMES = {
  menu: {
    name: MENU_COPY.buttonLabel,
    description:
      'Switch view — search, waypoints, routes, weather, boats, maintenance and your account.',
  },
  settings: {
    name: 'Settings',
    description:
      'Chart detail, theme, red night, symbol family, labels & symbols, tab panels, instruments, land, relief, safety-depth shading, e-ink screen, auto theme, night watch, nav lights reminder, boat colour and units.',
  },
  search: { name: 'Find a place', description: 'Find a place and show it on the chart.' },
  whereAmI: {
    name: 'WHERE AM I',
    description: 'Your position, how it was fixed, and how good that fix is.',
  },
  layers: {
    name: 'Layers',
    description:
      'Tint water shallower than your safety depth. Chart detail and symbols are in SETTINGS.',
  },
  measure: {
    name: 'Measure',
    description:
      'Lay a ruler on the chart: two points you can drag, and the range and true bearing between them.',
  },
  measureOn: {
    name: 'Remove measurement',
    description: 'Take the line off the chart. The two points and the figures all go.',
  },
  measureNoChart: {
    name: 'Measure',
    description: 'There is no chart to measure on yet. This comes back as soon as the chart draws.',
  },
  locate: {
    name: 'Go to my position',
    description:
      'Center the chart on the boat and follow it. A chart zoomed further out than approach scale is brought in to it; a closer view is kept. Dragging, turning or tilting the chart stops following; zooming in or out on the boat does not.',
  },
  locateStart: {
    name: 'Turn on position and go to it',
    description: `Ask ${hostWords.thisHost} for your position, then center the chart on the boat and follow it. Nothing is sent anywhere.`,
  },
  locateNoFix: {
    name: 'Go to my position',
    description:
      'There is no current position yet — none has arrived, it has stopped arriving, or it is too uncertain to show. Press to go to the boat as soon as there is one.',
  },
  locateOn: {
    name: 'Stop following',
    description:
      'Following the boat — press to stop following and leave the chart where it is. Dragging the chart stops it too.',
  },
  locatePaused: {
    name: 'Stop following',
    description:
      'Following is paused: the position has stopped arriving or is too uncertain to show, so the chart stays where it is. It follows again with the next usable position. Press to stop following.',
  },
  locatePending: {
    name: 'Stop waiting to follow',
    description:
      'Waiting for a position — the chart goes to the boat when the first one arrives, and follows it. Press, or drag the chart, to cancel.',
  },
  locateUnavailable: {
    name: 'Go to my position',
    description: `${hostWords.ThisHost} cannot give this page a position, so there is nothing to go to. The position bar says why.`,
  },
  orientationNorthUp: {
    name: 'Chart orientation: north-up',
    description: 'North is up. Press for course-up.',
  },
  orientationAstray: {
    name: 'Chart orientation: turned or tilted',
    description: 'You have turned or tilted the chart. Press for north-up.',
  },
  orientationCogUp: {
    name: 'Chart orientation: course-up',
    description: 'The chart turns so your course over ground is up. Press for north-up.',
  },
  view3dOff: {
    name: '3D chart: off',
    description:
      'The chart is flat, seen from above. Press to tilt the camera and raise the land into 3D — the horizon view.',
  },
  view3dOn: {
    name: '3D chart: on',
    description:
      'The camera is tilted and the land stands up in 3D, so what is behind a hill is hidden — as it is from the wheelhouse. Press for the flat chart, which shows everything.',
  },
  horizonOff: {
    name: 'Horizon mode: off',
    description:
      'Press to lay the chart down to eye height and look out across the water to the horizon, about 15 nautical miles away.',
  },
  horizonOn: {
    name: 'Horizon mode: on',
    description:
      'The camera sits at eye height looking out to the horizon: the chart near you is large and the far chart is small, as it is from the deck. Zoom is held at eye height. In the night palette, lighted aids show as lamps. Press for the 3D overview.',
  },
  exitFullScreen: {
    name: 'Exit full screen',
    description: 'Put the chart back in a window, with the menu bar.',
  },
} as const satisfies Record<string, ControlName>;

/** While the chart is to follow a course and there is none. */
export const NO_COURSE: ControlName = {
  name: 'no course',
  description: `There is no course over ground to turn the chart to. ${hostWords.ThisHost} reports one only while you are moving, and many desktop machines report none at all. The chart is holding the bearing it already has.`,
};
