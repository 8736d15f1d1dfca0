import type { SourceVoice } from './source-voice.ts';

/** How the position of a phone speaks that the captain picked as the boat's GPS. */
export const hostPhoneVoice = (label: string): SourceVoice => ({
  stater: label,
  statesItself: "the phone's own figure for itself, relayed by the Host",
  cause: "A phone's position is less certain below deck, under a cockpit roof, or in a pocket.",
  sourceBody: [
    `IN USE: ${label.toUpperCase()} — PICKED ON THE HOST`,
    "The captain picked this phone on the Host as the boat's GPS. The Host uses it only while no instrument has a usable fix, and the devices connected to the Host get this same position.",
  ],
  panel: {
    motionSource:
      'SPEED and COURSE are shown exactly as the phone sent them to the Host. Neither is worked out from one position to the next.',
    noHeadingBody:
      'No heading is drawn. A phone sends the Host no heading, and none is worked out from something else.',
    courseIsNotHeading:
      'COURSE is not a heading under another name. It is the direction the boat is moving over the ground, as the phone reports it — not where the bow points.',
  },
});
