import type { SourceVoice } from './source-voice.ts';

/** The location of the device that the page runs on. */
export const browserVoice: SourceVoice = {
  stater: 'The browser',
  statesItself: "the browser's own figure for itself",
  cause:
    'A position widens below decks, under a steel deckhouse, or when the only thing in range to place you is a distant network. Moving to a clear view of the sky often narrows it. VEVErer cannot tell which of those it is, or whether it is any of them.',
  sourceBody: [],
};
