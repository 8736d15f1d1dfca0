/*
 * Keeps the wording of the settings drawer, its footer and the layers card apart from the
 * components that show it. Components take a text by a fixed key or by the value of a preference,
 * so the keys of modes, colours and units are part of the program and cannot be renamed like the
 * texts. Switches share one shape, a label with a caption for each side, and tables checked
 * against it keep their exact keys for type-safe lookup. A few texts are functions that set a word
 * or a sentence into a frame. Some texts name buttons or headings defined elsewhere here, and
 * those must change together.
 */
import { MENU_COPY } from '../../chart-frame/menu/menu-words.ts';

/**
 * General texts, including those of the footer. officeUnknown is the default of the footer's
 * office, so it shows until the caller passes one. The heading for absent features is taken from
 * the menu's words, which keeps the two places alike.
 */
export const SETTINGS_COPY = {
  title: 'SETTINGS',
  buttonLabel: 'Settings',
  chartSourceFellBackBanner:
    'OFFLINE CHARTS UNAVAILABLE — NO DOWNLOADED REGION ON THIS DEVICE COULD BE DRAWN FROM. SWITCHED TO ONLINE CHARTS.',
  chartSourceFellBackDismiss: 'Dismiss the offline charts notice',
  footerEyebrow: 'THIS CHART',
  officeLabel: 'ISSUED BY',
  officeUnknown: 'Not yet reported',
  bandLabel: 'SCALE BAND',
  soundingsLabel: 'SOUNDINGS',
  absentEyebrow: MENU_COPY.absentEyebrow,
} as const;

/** A setting of two sides, each with what it means. */
export interface SwitchWords {
  /**
   * Names the field for assistive technology in any case; it is printed above the field only where
   * the switch asks for that with hasLabel.
   */
  label: string;
  /**
   * The caption while the switch is on. SwitchField may add a note after it with a space between,
   * so the text needs no space at its end.
   */
  on: string;
  /**
   * The caption while the switch is off. It is the place to say what remains or what is lost,
   * since the side itself reads just Off or Hidden.
   */
  off: string;
}

/** The switches of what is drawn on the chart. */
export const LAYER_WORDS = {
  sectorLights: {
    label: 'Sector lights',
    on: 'Coloured arcs around lights whose colour changes with bearing, as charted.',
    off: 'Hidden — the light stays. Inspect one to read its sectors.',
  },
  cogLine: {
    label: 'COG line',
    on: "Your position source's own course over ground, run from the boat to the edge of the chart while you are making way. A ruler along the course, not a forecast.",
    off: "Hidden — the boat's arrow still points along the course.",
  },
  rangeRings: {
    label: 'Range rings',
    on: 'Distance rings round the boat whenever there is a position, in nautical miles.',
    off: 'Hidden — stays off until you turn it back on.',
  },
  trackTrail: {
    label: 'Track trail',
    on: 'The track so far, while recording',
    off: 'Hidden — still recorded, just not drawn',
  },
  weather: {
    label: 'Weather',
    on: 'NWS marine warnings and the zone forecast for where you are.',
    off: 'Hidden — and nothing relays them meanwhile. VEVErer has no ALERTS feed: this panel is the only place it shows NWS marine warnings, and it only asks while the panel is open.',
  },
} as const satisfies Record<string, SwitchWords>;

/** The switches of the readouts beside the chart. */
export const READOUT_WORDS = {
  tideReadout: {
    label: 'Tide panel',
    on: "On the chart — nearest station's tide, from NOAA predictions",
    off: 'Off — removed from the chart entirely',
  },
  instrumentPills: {
    label: 'Speed & heading',
    on: 'Drawn while there is a position — SOG · COG',
    off: 'Off — readouts removed',
  },
  positionBar: {
    label: 'Position bar',
    on: 'On the chart — water area + coordinates, or what it is waiting for',
    off: 'Off — bar removed',
  },
  scaleBandChip: {
    label: 'Scale band chip',
    on: 'On the chart — band name + zoom',
    off: 'Off — the notice and attribution rows stay',
  },
  scaleBar: {
    label: 'Scale bar',
    on: 'On the chart — graduated rail down the right edge',
    off: 'Off — the chart keeps every pixel',
  },
} as const satisfies Record<string, SwitchWords>;

/**
 * The keys waypoints and routes are the kinds that SavedItemsVisibilityControl accepts, and it
 * uses the kind to find the entry. The label names the field, while items is the word set into the
 * sentences below; for waypoints the two differ.
 */
export const SAVED_ITEMS_WORDS = {
  waypoints: { label: 'Waypoints', items: 'marks' },
  routes: { label: 'Routes', items: 'routes' },
  // With "marks" this reads: Your saved marks, drawn on the chart. The word has to be a plural in
  // lower case to fit.
  shown: (items: string) => `Your saved ${items}, drawn on the chart.`,
  hidden: 'Hidden — still saved.',
  // With "routes" this begins: Sign in to save routes. It goes on the locked field, where the user
  // cannot change anything until signed in.
  signedOut: (items: string) =>
    `Sign in to save ${items}. There are none on this device to show or hide.`,
} as const;

/**
 * The label heads the detail section in the layers card; the settings drawer uses
 * DRAWER_WORDS.detail for the same control.
 */
export const DETAIL_WORDS = {
  label: 'ENC detail',
  thinned: 'Night watch: minor names and seabed notes off until morning.',
  tint: 'Tint shallow water',
} as const;

/**
 * One caption shows at a time. Without a downloaded region it is fellBack after a failed offline
 * chart, otherwise needsRegion. With a region it is drawsOffline while offline is chosen, and else
 * fellBack or drawsOnline. The text of needsRegion names the button from DRAWER_WORDS.manage, so a
 * new name there has to be repeated here.
 */
export const CHART_SOURCE_WORDS = {
  label: 'CHART SOURCE',
  online: 'Online',
  offline: 'Offline',
  drawsOffline:
    'Drawing from the downloaded region, signal or no signal. Everything that is not the chart — search, weather, sync — still needs one.',
  fellBack:
    'Offline charts were switched off: no downloaded region on this device could be drawn from, so the chart went back online.',
  drawsOnline: 'The chart draws online. A downloaded region is ready for offline use.',
  needsRegion:
    'The chart draws online. Download a region in MANAGE OFFLINE CHARTS for use without a network.',
} as const;

/**
 * heldByRedNight stands alone and displaces the others. The e-ink sentence can be followed by
 * either paused or following, so each must make sense by itself and after the other. Those last
 * two appear only in auto mode.
 */
export const THEME_WORDS = {
  label: 'Theme',
  heldByRedNight:
    'Red night is holding the chart at NIGHT. Your pick is kept — turn it off to choose.',
  eink: 'On e-ink, DAY and DUSK draw the paper chart, and NIGHT draws the e-ink night chart.',
  paused: 'Your pick holds until the light next changes; then Auto theme takes over again.',
  following: 'Auto theme is following the light. A pick here holds until the light next changes.',
} as const;

/**
 * The keys of modes and captions are the stored values of the theme automation, so both need the
 * same set. The captions and the note point to the theme picker as being above, which holds as
 * long as it is placed before this control. The layers card shows the captions but leaves out the
 * note.
 */
export const AUTO_THEME_WORDS = {
  label: 'AUTO THEME',
  modes: { auto: 'Auto', popupOnly: 'Prompt', off: 'Off' },
  captions: {
    auto: 'Switches the chart palette as the light changes, with a brief heads-up as it gets dark. Opens in the palette for the hour, and turns red night off in daylight.',
    popupOnly: 'Offers a one-tap switch as it gets dark — never repaints the chart on its own.',
    off: 'Automatic day/dusk/night is off. Set the chart palette yourself above.',
  },
  note: "Worked out from the sun's height at your position and the time — no camera, no light sensor. With no position fix it uses the last position this device saw, or failing that the clock. In Auto, a pick above holds until the light next changes, so it never fights your choice.",
} as const;

/**
 * The object as a whole is passed to the red night switch, which reads label, on and off; the
 * other keys serve the texts around it. On e-ink notOnEink takes the place of the switch. The
 * nested fullScreen has the same three-part shape because it feeds a switch of its own.
 */
export const RED_NIGHT_WORDS = {
  label: 'Red night mode',
  on: 'Red-on-black chrome, and the chart held at NIGHT.',
  off: 'Standard chrome. The chart follows THEME.',
  notOnEink:
    "Red night isn't offered on e-ink. The screen gives off no light of its own and no e-ink front light is red, so a red chart is only a dim one. At night the chart turns to ZAVO's e-ink night chart, a black page. Turn the front light to its lowest and warmest.",
  note: 'App chrome goes red-on-black. No teal, no white, no blue — those destroy dark adaptation.',
  fullScreen: {
    label: 'Go full screen with red night',
    on: 'Turning red night on fills the screen with the chart; turning it off puts the window back as it was.',
    off: 'Red night leaves the window as it is.',
  },
  // The hint lands between two finished sentences, so it should be a full sentence with its own
  // stop and no spaces around it.
  fullScreenNote: (hint: string) =>
    `Full screen hides the menu bar and the desktop's own bars, never the chart's: the not-for-navigation line and the chart's source stay at its foot. EXIT FULL SCREEN, at the top right, leaves at any time. ${hint} If you leave or enter full screen yourself while red night is on, red night leaves it as you set it. On this computer only.`,
} as const;

/**
 * Three entries, watch, redNight and labels, are word sets for switches. The pause and resume
 * buttons have a short printed text and a longer spoken one that replaces it for screen readers.
 * fullScreen is added after the caption of the redNight switch, and it quotes that other setting's
 * label and heading, so it must follow when they change. The closing note likewise quotes the
 * pause button as SHOW EVERYTHING.
 */
export const NIGHT_WATCH_WORDS = {
  watch: {
    label: 'NIGHT WATCH',
    on: 'Controls dim at dusk. At night they fade until you touch the screen, press a key or move the mouse — then they come back.',
    off: "Off on this device. On, the chart's controls dim at dusk and step out of the way at night until you touch the screen.",
  },
  resume: 'RESUME NIGHT WATCH',
  resumeSpoken: 'Resume night watch now',
  pause: 'SHOW EVERYTHING',
  pauseSpoken: 'Show everything until the light next changes',
  also: 'AT NIGHT, ALSO',
  redNight: {
    label: 'Red night at night',
    on: 'Comes on as each night begins and goes off as it ends. Change it yourself and it stays as you left it until the next night.',
    off: 'Off. On, red night comes on as each night begins and goes off as it ends.',
  },
  fullScreen:
    'With Go full screen with red night on (RED NIGHT, above), the window goes full screen with it.',
  labels: {
    label: 'Fewer labels at night',
    on: 'At night, the names of minor features and seabed notes are left off. Every area, mark, light, sounding and hazard stays.',
    off: 'Off. On, the names of minor features and seabed notes are left off at night.',
  },
  note: "Never dimmed or hidden: the line saying ZAVO is for situational awareness only and not for navigation, the chart office's credit, your position and where it comes from, every warning, MAN OVERBOARD, and EXIT FULL SCREEN. It follows the same reading of the sun as AUTO THEME, on this device only, and SHOW EVERYTHING lasts until the light next changes.",
} as const;

/**
 * Modes and captions are both looked up by the stored e-ink mode, so a new mode needs an entry in
 * each. The caption for off tells what the setting is for, because that is the text a user reads
 * before trying it. The label is both the section heading and the name of the field.
 */
export const EINK_WORDS = {
  label: 'E-INK SCREEN',
  modes: { off: 'Off', colour: 'Colour', mono: 'Mono' },
  captions: {
    off: 'For an e-ink tablet or monitor: paper colours, no animation, larger text and targets, and a chart that follows the boat in steps. This device only.',
    colour:
      "Paper and ink, with strong red, blue and amber only. ZAVO's e-ink colour chart by day and its e-ink night chart at night. No animation; the chart recentres when the boat nears the edge.",
    mono: "Four greys, no colour. ZAVO's e-ink mono chart by day and its e-ink night chart at night. No animation; the chart recentres when the boat nears the edge.",
  },
} as const;

/**
 * The single caption is shown whichever colour is chosen, so its wording has to be true for all
 * three. The colour keys are the stored values and must match BOAT_COLOURS.
 */
export const BOAT_COLOUR_WORDS = {
  label: 'BOAT COLOUR',
  colours: { red: 'Red', black: 'Black', blue: 'Blue' },
  caption:
    'Your boat and its track. Each steps lighter at night on a dark keyline, and red night draws one red boat whatever you pick. The boat is where your position source says you are — the ring around it is how far that could be off.',
} as const;

/**
 * The keys of units are the stored values and must match DISTANCE_UNITS; the words beside them are
 * free to change.
 */
export const UNITS_WORDS = {
  label: 'UNITS',
  units: { metric: 'Metric', imperial: 'Imperial' },
  caption: 'Depth units. Speed stays in KNOTS regardless (marine standard).',
} as const;

/**
 * The reset texts state 100 percent outright, while the control compares with the standard from
 * SYMBOL_SCALE_LIMITS, so a new standard means new wording here. atStandard and resets are the
 * hidden description of the percentage button: at 100 it gets the first, at 130 the second. The
 * long notes write the size names in capitals, which is how the control prints its labels.
 */
export const SYMBOL_SIZE_WORDS = {
  heading: 'CHART LABELS & SYMBOLS',
  reset: 'Tap a percentage to put it back to 100%.',
  atStandard: 'Already at 100 percent.',
  resets: 'Resets to 100 percent.',
  sizes:
    'LAND LABELS sizes town, landmark, building and land-area names. WATER LABELS sizes sea, channel, lake and river names and overhead clearances. DEPTH NUMBERS sizes the soundings, contour values and the depths beside rocks, wrecks and obstructions, and draws them heavier above 100%. CHART ICONS sizes buoys, beacons, lights, wrecks, rocks and obstructions, with the names printed beside them. WAYPOINTS sizes your marks and route marks, and how far a click or tap reaches them grows with them.',
  limits:
    'With LAND LABELS, WATER LABELS, DEPTH NUMBERS or CHART ICONS away from 100%, bigger or smaller, a sounding only ever gives way to a shallower sounding: place names and hazard notes may overlap it, and below zoom 14 buoy, beacon and fog-signal names give way to the soundings. A larger danger sounding, clearance or light characteristic is never dropped, so a size never takes a charted hazard off the chart. Never resized: your boat, the disclaimer and the chart attribution. A label ZAVO adds that this app has not classified stays at its normal size.',
} as const;

/**
 * Most of these are section headings of the drawer, with the notes and button texts that belong to
 * them. everywhere is different: it is printed on the divider between the chart's settings and the
 * general ones. Each link pairs a note with a button, such as manageNote with manage, and the note
 * is shown above the button.
 */
export const DRAWER_WORDS = {
  charts: 'CHARTS',
  manageNote:
    'Download a region and the chart draws from this device with no signal. Open the chart once while you still have one, so its symbols and labels are stored too.',
  manage: 'MANAGE OFFLINE CHARTS',
  regionsNote:
    "See each offline region's published coverage outline over the chart before you download it.",
  regions: 'REGIONS ON THE CHART',
  detail: 'CHART DETAIL',
  theme: 'CHART THEME',
  redNight: 'RED NIGHT MODE',
  symbols: 'SYMBOL FAMILY',
  tabPanels: 'TAB PANELS',
  tabPanelsNote:
    "The panels on the chart's edge. ON keeps a panel on the chart; OFF removes it entirely.",
  instruments: 'INSTRUMENTS',
  instrumentsNote:
    'Nothing here changes what is measured or recorded — only what is drawn over the chart.',
  land: 'LAND',
  relief: 'RELIEF',
  safetyDepth: 'SAFETY DEPTH SHADING',
  safetyDepthNote:
    "Your safety depth is a boat's draught plus the under-keel margin you set for her. Nothing here supplies one.",
  boats: 'BOATS',
  everywhere: 'EVERYWHERE',
} as const;

/**
 * Headings for sections of the layers card that have no label of their own in another table.
 * LayersCard also uses its headings as React keys, so a new text must differ from the others
 * there, including those taken from the layer, ground and saved item words.
 */
export const LAYERS_CARD_WORDS = {
  title: 'Layers',
  theme: 'Theme',
  autoTheme: 'Auto theme',
  redNight: 'Red night mode',
  symbols: 'ENC style',
  depthShading: 'Depth shading',
} as const;
