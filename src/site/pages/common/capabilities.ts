/** What the product does and where, in one place, so that no two pages say different things. */

/** In the phone's app and in the browser; in the app so far; and only ever in the app. */
export type CapabilityWhere = 'both' | 'app-for-now' | 'app-only';

/**
 * One thing the product does, said once. The same shape serves the grouped list and the list of
 * what belongs to the phone itself, so an entry can move from one to the other unchanged.
 */
export interface Capability {
  /**
   * The key by which `covers` refers to a capability, so it has to be unique across both lists. It
   * is a plain string: the type checker notices neither a misspelling nor a rename done in one
   * place only. The part before the dot is not the group: 'alert.pressureFall' stands under
   * weather, 'alert.grounding' under navigation.
   */
  id: string;
  /**
   * Wording for readers. Nothing in this module looks a capability up by it, so it can change
   * without touching other entries.
   */
  name: string;
  /**
   * Says what the capability does and, where a reader could expect too much, what it does not do.
   * Keep such limits when shortening: the bridge clearance never says whether you fit, and the
   * hazard fan never says that the water is clear.
   */
  blurb: string;
  /**
   * Picks the wording in `WHERE_LABELS` and `WHERE_SENTENCES`. For 'current.predictions' the value
   * 'app-for-now' gives the label 'app for now' and the sentence that begins 'On the app today'.
   */
  where: CapabilityWhere;
}

/**
 * Capabilities that are read together under one title. A group has no id and no `where` of its
 * own, so a single group may mix all three values, as navigation does.
 */
export interface CapabilityGroup {
  /**
   * With no id beside it, the title is all that tells one group from another, so keep titles
   * distinct.
   */
  title: string;
  /**
   * Has to stay true of every item below it: an entry from an unofficial source, for example,
   * would break what the weather group says of itself.
   */
  intro: string;
  /**
   * `readonly` binds at compile time only; the arrays are not frozen, and whoever imports them
   * shares the same objects.
   */
  items: readonly Capability[];
}

/**
 * Order here is the order in which groups and items are handed out. Some entries depend on each
 * other. 'route.plan' moves to the next leg by itself and is in the app so far, while
 * 'route.follow' leaves that step to the user and is in both, so merging them would claim too much
 * for the browser. 'sync.routes' needs waypoint sync, and its blurb says so. That nothing between
 * the marks is examined is also stated in the 'route-refusal' claim for agents; change the two
 * together. An item that becomes 'app-only' also needs its reason in `BROWSER_LIMITS`.
 */
export const CAPABILITY_GROUPS: readonly CapabilityGroup[] = [
  {
    title: 'The chart',
    intro: 'Official charts, and the controls over how much of them you see.',
    items: [
      {
        id: 'chart.view',
        name: 'Official cells, not a basemap',
        blurb:
          'Official ENC cells, drawn as vector tiles in the S-52 style. They are never edited, and the cell behind any spot can always be named.',
        where: 'both',
      },
      {
        id: 'chart.pointInspect',
        name: 'Tap a feature and read the feature',
        blurb:
          "The feature's own S-57 attributes, in plain words. What the cell leaves out is left out here too, not guessed.",
        where: 'both',
      },
      {
        id: 'chart.provenance',
        name: 'Which cell, which edition, how old',
        blurb: 'Source cell, edition, update number and issue date stand on the screen.',
        where: 'both',
      },
      {
        id: 'chart.complexity',
        name: 'How much chart to draw',
        blurb: 'Levels from simple to everything. Even the simplest keeps the wrecks.',
        where: 'both',
      },
      {
        id: 'chart.symbolFamily',
        name: 'More than one symbol set',
        blurb:
          'The same cells with different symbols, for people who learned on paper charts as well.',
        where: 'both',
      },
      {
        id: 'chart.theme',
        name: 'Day, dusk and night palettes',
        blurb: 'Three chart palettes for three kinds of light.',
        where: 'both',
      },
      {
        id: 'chart.nightMode',
        name: 'Red night mode',
        blurb:
          'Red on black, so that your eyes stay used to the dark. The chart keeps its night palette.',
        where: 'both',
      },
      {
        id: 'chart.safetyDepthWash',
        name: 'Water shallower than your own number',
        blurb:
          'Charted depths below your safety depth are tinted. Water without a tint has not been tested for anything else.',
        where: 'both',
      },
      {
        id: 'chart.fogSignalGate',
        name: 'A fog signal symbol you can trust',
        blurb:
          "A symbol for the kind of sound only where the data states it twice, in its code and in the buoy's name. Otherwise the word, and no symbol.",
        where: 'both',
      },
      {
        id: 'chart.offlineRegions',
        name: 'Charts that are still there without a signal',
        blurb:
          'Regions that you have downloaded draw without a signal, each checked against its published digest. Open the chart online once first, so that symbols and labels are stored.',
        where: 'both',
      },
    ],
  },
  {
    title: 'Navigation',
    intro: 'Where you are, and the alarms that keep watch.',
    items: [
      {
        id: 'position.fixQuality',
        name: 'A position that admits when it is poor',
        blurb: 'A degraded fix is called one, not drawn as the truth.',
        where: 'both',
      },
      {
        id: 'search.destination',
        name: 'Go to a place by name',
        blurb: 'Harbours, sounds and buoy numbers, by the names in the cells.',
        where: 'both',
      },
      {
        id: 'alert.grounding',
        name: 'Charted hazards ahead of you',
        blurb:
          'A fan ahead of the boat is tested against your safety depth. It never says that the water is clear.',
        where: 'app-for-now',
      },
      {
        id: 'anchor.alarm',
        name: 'An anchor watch that sounds',
        blurb:
          'It learns the circle that the boat swings in, and sounds when she drags, also in the background.',
        where: 'app-only',
      },
      {
        id: 'alert.wake',
        name: 'A wake-up alarm on the tide',
        blurb: 'At a time of day, or so long before or after the next tide.',
        where: 'app-only',
      },
      {
        id: 'mob.mark',
        name: 'Man overboard, in one control',
        blurb:
          'Keeps position, time and the quality of the fix, then gives bearing and range back. It is not a distress beacon.',
        where: 'both',
      },
    ],
  },
  {
    title: 'Routing',
    intro: 'Marks, legs, and the files that carry them to other devices.',
    items: [
      {
        id: 'waypoint.marks',
        name: 'Waypoints',
        blurb: 'Create, name and sort marks, and steer to them.',
        where: 'both',
      },
      {
        id: 'sync.waypoints',
        name: 'Your marks on every device',
        blurb:
          'Waypoints follow your account, and work offline first. Where two edits really conflict, both copies stay.',
        where: 'both',
      },
      {
        id: 'sync.routes',
        name: 'Your routes on every device',
        blurb:
          'Routes follow your account once route sync is on, which needs waypoint sync as well.',
        where: 'both',
      },
      {
        id: 'route.plan',
        name: 'Multi-leg routes',
        blurb: 'The next leg begins by itself at each mark. Nothing between the marks is examined.',
        where: 'app-for-now',
      },
      {
        id: 'route.follow',
        name: 'Follow a route',
        blurb:
          'Bearing, distance and cross-track error to one mark at a time; you say when the next leg begins. Time to the mark, when a speed is known.',
        where: 'both',
      },
      {
        id: 'route.share',
        name: 'Send a route to your crew',
        blurb: 'Share a plan with another account.',
        where: 'app-for-now',
      },
      {
        id: 'gpx.transfer',
        name: 'GPX in and out',
        blurb: 'Waypoints and routes from and to other programs, as GPX files.',
        where: 'both',
      },
    ],
  },
  {
    title: 'Weather and tides',
    intro:
      'What water and sky are doing, from named official sources, never blended into a verdict.',
    items: [
      {
        id: 'tide.predictions',
        name: 'Tides, and the station they came from',
        blurb: 'Heights from NOAA CO-OPS, with the station named.',
        where: 'both',
      },
      {
        id: 'current.predictions',
        name: 'Currents on the chart',
        blurb: 'Set and drift of the tidal stream, where they apply.',
        where: 'app-for-now',
      },
      {
        id: 'tide.airGap',
        name: 'Clearance under a fixed bridge',
        blurb:
          'The gap that the tide leaves, with its uncertainty and its datum. It never says whether you fit.',
        where: 'both',
      },
      {
        id: 'weather.observations',
        name: 'Live buoy observations',
        blurb: 'What nearby NOAA NDBC buoys measure now. Never a forecast.',
        where: 'both',
      },
      {
        id: 'weather.forecast',
        name: 'NWS marine forecasts',
        blurb: "Your marine zone's forecast, as the National Weather Service issues it.",
        where: 'both',
      },
      {
        id: 'weather.warnings',
        name: 'Warnings, watches and advisories',
        blurb: 'Passed on from the National Weather Service as issued.',
        where: 'both',
      },
      {
        id: 'alert.pressureFall',
        name: 'An alarm on a falling glass',
        blurb: 'It sounds when the pressure keeps falling.',
        where: 'app-only',
      },
      {
        id: 'sensor.barometer',
        name: 'The barometer in your pocket',
        blurb: "The phone's own pressure and its trend, from a sensor that no browser can reach.",
        where: 'app-only',
      },
    ],
  },
  {
    title: 'The log and the boat',
    intro: 'What you did, what the boat needs, and who was aboard.',
    items: [
      {
        id: 'logbook.passages',
        name: 'Passages, recorded and reviewed',
        blurb: 'Record a passage, then read it back with its distance, duration and notes.',
        where: 'both',
      },
      {
        id: 'maintenance.log',
        name: 'A maintenance log against the boat',
        blurb: 'What has to be done on the boat, how urgent it is, and what was done.',
        where: 'both',
      },
      {
        id: 'crew.roster',
        name: 'Crew',
        blurb: 'The people you sail with, and the invitations between you.',
        where: 'both',
      },
      {
        id: 'sync.crew',
        name: 'Your crew on every device',
        blurb:
          'Crew and invitations follow your account. Accepting works offline; making and claiming an invitation needs a connection.',
        where: 'both',
      },
      {
        id: 'account.profile',
        name: 'One account, either surface',
        blurb: 'One name and one sign-in, the same in the app and in a browser.',
        where: 'both',
      },
      {
        id: 'boat.garage',
        name: 'More than one boat',
        blurb: 'Every boat with her particulars, and which of them is in force.',
        where: 'both',
      },
    ],
  },
];

/**
 * Short tags in lower case, without a full stop. The Record type demands a text for each value of
 * `CapabilityWhere`, so adding a fourth value fails to compile until this table and the next have
 * one for it.
 */
export const WHERE_LABELS: Readonly<Record<CapabilityWhere, string>> = {
  both: 'app and web',
  'app-for-now': 'app for now',
  'app-only': 'app only',
};

/**
 * The same three cases as full sentences. The last two make different promises: 'app-for-now' says
 * that the browser is expected to catch up, 'app-only' that it never will. Changing an entry's
 * `where` therefore changes what readers are told to expect, not just a tag.
 */
export const WHERE_SENTENCES: Readonly<Record<CapabilityWhere, string>> = {
  both: 'On the iPhone and iPad app and in VEVErer.',
  'app-for-now':
    'On the app today. VEVErer is expected to catch up — tracked as a gap, not a decision.',
  'app-only':
    'On the app, and not something a browser can be made to do — a permanent difference, not a roadmap item.',
};

/** What belongs to the phone itself, apart from the groups. */
export const PLATFORM_ONLY_CAPABILITIES: readonly Capability[] = [
  {
    id: 'platform.homeScreenWidget',
    name: 'The next tide on your Home Screen',
    blurb: 'A widget, so that the tide is a glance away.',
    where: 'app-only',
  },
  {
    id: 'platform.liveActivities',
    name: 'Lock Screen and Dynamic Island',
    blurb:
      'A recording, the anchor watch, a person overboard and the way to a mark, as live cards.',
    where: 'app-only',
  },
];

/**
 * A reason why something stays out of the browser. One reason may account for several
 * capabilities, so these entries do not match the capabilities one to one.
 */
export interface BrowserLimit {
  /**
   * Worded apart from the capability's own name: 'An anchor alarm' here is 'An anchor watch that
   * sounds' there. Renaming one leaves the other as it was.
   */
  name: string;
  /**
   * Gives the cause, where the capability's own blurb describes the feature.
   */
  blurb: string;
  /** The capabilities that it stands for. */
  covers: readonly string[];
}

/**
 * The six 'app-only' capabilities, four from the groups and two from the phone's own list, each
 * stand in exactly one `covers` here. The barometer and its alarm share an entry because without a
 * sensor there is no reading to raise an alarm on. Nothing marked 'app-for-now' belongs here,
 * since these texts explain lasting limits and that value promises a change. When a capability
 * leaves 'app-only', take its id out of `covers`, and reword the blurb if it names the feature, as
 * the third one names the wake-up alarm.
 */
export const BROWSER_LIMITS: readonly BrowserLimit[] = [
  {
    name: 'An anchor alarm',
    blurb:
      'A browser may put a tab to sleep or close it without a word. An alarm that might not sound is worse than none, so there is none.',
    covers: ['anchor.alarm'],
  },
  {
    name: 'A barometer, and an alarm on it',
    blurb: 'A web page has no pressure sensor to read, so there is nothing to warn about.',
    covers: ['sensor.barometer', 'alert.pressureFall'],
  },
  {
    name: 'Alerts while you are elsewhere',
    blurb: 'Cards on the lock screen, widgets and the wake-up alarm need an app on the device.',
    covers: ['platform.liveActivities', 'platform.homeScreenWidget', 'alert.wake'],
  },
  {
    name: 'A map before the first connection',
    blurb:
      'Installed apps carry a map of the world and open on it without a signal. A web page has to arrive over the network first.',
    covers: ['chart.worldBase'],
  },
];
