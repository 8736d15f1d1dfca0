import { ok } from '../../../src/desktop-bridge/bridge-result.ts';
import type { FullScreenView } from '../../../src/desktop-bridge/channel-values.ts';
import { FULL_SCREEN_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import type { ShellPage, ShellWindow } from '../../shell/shell.ts';
import { pushTo } from '../channels/broadcast.ts';
import type { HandlersOf } from '../channels/page-handlers.ts';

export interface FullScreenState {
  /** Who took the window into its present full screen. */
  owner: 'night' | 'person' | null;
  /** Asked for, but not yet made by the window. */
  pending: 'enter' | 'leave' | null;
  redNight: boolean;
  /** The reader wants full screen together with red night. */
  follow: boolean;
  /** The window was maximised when red night took it. */
  restoreMaximized: boolean;
}

export const INITIAL_FULL_SCREEN: FullScreenState = {
  owner: null,
  pending: null,
  redNight: false,
  follow: false,
  restoreMaximized: false,
};

export interface WindowFacts {
  fullScreen: boolean;
  maximized: boolean;
  shown: boolean;
}

export type FullScreenInput =
  { kind: 'night'; redNight: boolean; follow: boolean } | { kind: 'exit' | 'entered' | 'left' };

export type FullScreenEffect = { kind: 'set'; on: boolean } | { kind: 'maximize' };

type Step = readonly [FullScreenState, readonly FullScreenEffect[]];

/** Red night may take a window into full screen, and out of it again if it was red night that did. */
export function stepFullScreen(
  state: FullScreenState,
  input: FullScreenInput,
  facts: WindowFacts,
): Step {
  switch (input.kind) {
    case 'night':
      return night(state, input, facts);
    case 'exit':
      return [{ ...state, pending: null }, facts.fullScreen ? [{ kind: 'set', on: false }] : []];
    case 'entered': {
      const owner = state.owner ?? (state.pending === 'enter' ? 'night' : 'person');
      const restoreMaximized = owner === 'night' && state.restoreMaximized;
      return [{ ...state, owner, pending: null, restoreMaximized }, []];
    }
    case 'left': {
      const back = state.owner === 'night' && state.restoreMaximized;
      return [
        { ...state, owner: null, pending: null, restoreMaximized: false },
        back && facts.shown && !facts.maximized ? [{ kind: 'maximize' }] : [],
      ];
    }
  }
}

function night(
  state: FullScreenState,
  { redNight, follow }: { redNight: boolean; follow: boolean },
  facts: WindowFacts,
): Step {
  const wanted = state.redNight && state.follow;
  const wants = redNight && follow;
  const next = { ...state, redNight, follow };
  if (wants && !wanted && !facts.fullScreen && facts.shown)
    return [
      { ...next, pending: 'enter', restoreMaximized: facts.maximized },
      [{ kind: 'set', on: true }],
    ];
  if (!wants && wanted && (state.owner === 'night' || state.pending === 'enter'))
    return [{ ...next, pending: 'leave' }, [{ kind: 'set', on: false }]];
  return [next, []];
}

/** The full screen of every chart window. */
export class FullScreens {
  readonly #byPage = new WeakMap<ShellPage, WindowFullScreen>();

  get handlers(): HandlersOf<typeof FULL_SCREEN_CHANNELS> {
    const none = { fullScreen: false };
    return {
      [FULL_SCREEN_CHANNELS.state]: ({ page }) => ok(this.#byPage.get(page)?.view ?? none),
      [FULL_SCREEN_CHANNELS.exit]: ({ page }) => {
        const window = this.#byPage.get(page);
        window?.run({ kind: 'exit' });
        return ok(window?.view ?? none);
      },
      [FULL_SCREEN_CHANNELS.night]: ({ page }, report) =>
        this.#byPage.get(page)?.run({ kind: 'night', ...report }),
    };
  }

  attach(window: ShellWindow): void {
    this.#byPage.set(window.page, new WindowFullScreen(window));
  }
}

class WindowFullScreen {
  readonly #window: ShellWindow;
  #state = INITIAL_FULL_SCREEN;
  /** Whether the menu bar hid itself before the window went full screen. */
  #menuHidItself: boolean | null = null;

  constructor(window: ShellWindow) {
    this.#window = window;
    window.on('enter-full-screen', () => {
      const bar = window.menuBar;
      this.#menuHidItself ??= bar?.hidesItself ?? false;
      if (bar) bar.hidesItself = true;
      this.#changed('entered');
    });
    window.on('leave-full-screen', () => {
      const bar = window.menuBar;
      if (bar && this.#menuHidItself !== null) {
        bar.hidesItself = this.#menuHidItself;
        if (!this.#menuHidItself) bar.visible = true;
      }
      this.#menuHidItself = null;
      this.#changed('left');
    });
  }

  get view(): FullScreenView {
    return { fullScreen: !this.#window.destroyed && this.#window.fullScreen };
  }

  run(input: FullScreenInput): void {
    const window = this.#window;
    if (window.destroyed) return;
    const [state, effects] = stepFullScreen(this.#state, input, {
      fullScreen: window.fullScreen,
      maximized: window.maximised,
      shown: window.visible && !window.minimised,
    });
    this.#state = state;
    for (const effect of effects) {
      if (effect.kind === 'maximize') window.maximise();
      else window.setFullScreen(effect.on);
    }
  }

  #changed(kind: 'entered' | 'left'): void {
    this.run({ kind });
    if (!this.#window.page.destroyed)
      pushTo(this.#window.page, FULL_SCREEN_CHANNELS.changed, this.view);
  }
}
