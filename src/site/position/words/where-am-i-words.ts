/** The words of the panel that says where the boat is. */
export const WHERE_AM_I_WORDS = {
  title: 'WHERE AM I',
  positionHeading: 'POSITION',
  motionHeading: 'MOTION',
  sourceHeading: 'SOURCE',
  noHeadingBody:
    "A browser gives this page no device-heading channel. The only routes to one are Safari's own compass event on iOS, behind its own permission prompt, and absolute device orientation on Android — and a desktop browser has no magnetometer to expose at all. So no heading is drawn, and none is worked out from something else.",
  courseIsNotHeading:
    'COURSE is not that heading under another name. The browser reports a direction of travel, not where the bow points, and it reports one only while the device is moving — so it is blank when you are stopped, and blank on most desktop browsers whatever you do.',
  motionSource:
    "SPEED and COURSE are shown exactly as the browser supplies them. Neither is worked out from one position to the next: at a wide tolerance that arithmetic is dominated by the receiver's own scatter rather than by the boat, and it would put a figure on the screen for movement that never happened. A dash means the browser did not supply one.",
  turnOn: 'TURN ON POSITION',
  turnOff: 'TURN OFF POSITION',
  feedRuns:
    'A saved feed is read whenever the chart is open, and is kept trying until it answers. STOP USING A FEED, under POSITION FEED in SETTINGS, is how it stops.',
  feedRunsItself:
    "The boat's instruments are read whenever the chart is open. POSITION FEED, in SETTINGS, lists them: there you can choose one yourself, or leave one out.",
  serverRuns:
    'The saved server is read whenever the chart is open, and is kept trying until it answers. STOP USING A SERVER, under POSITION FEED in SETTINGS, is how it stops.',
  placeName:
    'The position bar names the water from the chart already drawn on this screen — read on this machine, never asked of a server. It names it only where the chart around the boat has been drawn: with the boat off screen, the chart still loading or zoomed far out, or a position too wide to tell one stretch of water from the next, it says POSITION and makes no claim. NO CHART NAME HERE means the chart has no coverage at the boat — uncharted, which is not the same as clear water. A name says nothing about depth or hazards.',
  shareHeading: 'SHARE THIS POSITION',
  shareAction: 'COPY A LINK TO HERE',
  shareBody:
    'This copies a link that opens the chart on the position above, with a point drawn on it. It is a snapshot and not a track: the link does not follow you, and it will still point at this spot tomorrow.',
  shareOutlives:
    'It says where you were when you pressed it, and it keeps saying so. Send it the way you would send anything you cannot take back.',
  shareNeedsAccount:
    'Whoever follows it needs a DUDAriva account — the chart asks them to sign in first and then opens on the point. It is not a public map link.',
};
