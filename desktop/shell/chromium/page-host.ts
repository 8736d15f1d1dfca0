import type { ProcessEnd, ShellOptions, ShellPage, ShellWindow, WindowOptions } from '../shell.ts';
import type { DocumentLanes, LaneOwner } from './document-lanes.ts';
import type { ColourScheme } from './system-scheme.ts';

/** What a page tells the window that shows it. */
export interface PageHost extends ShellWindow {
  readonly options: WindowOptions;
  drawMenu(): void;
  /** The user chose an entry of the menu; the path comes from the window's own script. */
  choose(path: readonly number[]): void;
  /** The window's place, size or focus may be another one now. */
  changed(focused: boolean): void;
  /** The first page has painted. */
  painted(): void;
}

export interface PageSurroundings {
  /** A position in place of the system's own, for tests. */
  position: ShellOptions['position'];
  /** The system's choice, which pages follow. */
  scheme: Promise<ColourScheme>;
  lanes: DocumentLanes;
  owner(page: ShellPage): LaneOwner;
  gone(page: ShellPage, end: ProcessEnd): void;
}
