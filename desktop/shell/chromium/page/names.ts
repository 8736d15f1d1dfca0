/** What the scripts of a window and the core call each other. */
export const HANDSHAKE = 'dudariva-worlds-meet';
export const WINDOW_OFFER = ' window';

/** The isolated world in which the window's own script and its bridge script run. */
export const BRIDGE_WORLD = 'dudariva';
/** The function, known in that world alone, through which it speaks to the core before anything else. */
export const TO_WINDOW = 'dudarivaToWindow';
/** The record with which the core tells the script about its window. */
export const SETTINGS = 'dudarivaWindowSettings';
/** The function through which the core speaks to the window's own script. */
export const FROM_WINDOW = 'dudarivaFromWindow';

/** Path of the byte lane at the page's own origin. */
export const LANE_PATH = '/.window/lane';

export interface WindowSettings {
  system: string;
  windowArguments: readonly string[];
  menu: boolean;
  /** Only the core loads pages. */
  fixedPage: boolean;
  /** A title that the document can't change. */
  fixedTitle: string | null;
}

/** Notes of a window's own script to the core, beside the bridge's traffic. */
export type WindowNote =
  /** `again`: the same document connects once more, because its connection broke. */
  | { kind: 'document'; secret: string; again: boolean }
  | { kind: 'bridge-failed'; message: string }
  | { kind: 'input' }
  | { kind: 'changed'; focused: boolean }
  | { kind: 'window-wanted'; address: string }
  | { kind: 'menu'; path: readonly number[] };
