/*
 * Draws the update band from views that arrive as unknown values, and hands clicks on its buttons
 * to `onAction`. A view is narrowed first; then the parts are found or built, and texts, buttons
 * and bar are set. While the bar sweeps, a new view waits in a single slot until the interval's
 * next step draws it. Building the strip also starts observers for the page's palette and the
 * strip's height, and `remove` ends them together with the timer, so a later view can build
 * everything afresh.
 */
import {
  narrowStripView,
  type StripAction,
  type StripActionId,
  type StripBar,
} from '../updates/strip-view.ts';
import { STRIP_STYLE } from './update-strip-style.ts';

export const STRIP_ID = 'zavo-desktop-update-banner';
/**
 * These actions take the strip away at once, before `onAction` hears of them.
 */
const CLOSES: readonly StripActionId[] = ['later', 'close', 'install-on-quit'];
/**
 * Ten steps of 334 ms make one sweep last 3.34 seconds.
 */
const STEP_MS = 334;
const STEPS = 10;
const PALETTE = /^(theme|chart)-(rednight|standard|day|dusk|night)$/;
/** What the page keeps clear of at its top. */
const PAGE_TOP = '--mirl-inset-top';

export interface StripOptions {
  onAction(id: StripActionId): void;
  /** Whether a person made the click, and no script of the page. */
  trusted?(event: Event): boolean;
}

/**
 * The band over the page in which the application speaks of its updates. It is no part of the page, so
 * it shows whatever state that is in; the page begins below it.
 */
export function createUpdateStrip(document: Document, options: StripOptions) {
  const strip = new UpdateStrip(document, options);
  return { render: (view: unknown) => strip.render(view), remove: () => strip.remove() };
}

type Parts = ReturnType<typeof buildParts>;

class UpdateStrip {
  readonly #document: Document;
  readonly #options: StripOptions;
  /**
   * Null while no strip is in place. Parts that are set may still have left the document, hence
   * the checks of `isConnected`.
   */
  #parts: Parts | null = null;
  /**
   * The drawn actions as JSON. It must be emptied together with the parts, or a rebuilt strip with
   * the same actions would get no buttons.
   */
  #drawnActions = '';
  #stepping: ReturnType<typeof setInterval> | undefined;
  #step = 0;
  /** A view that the moving bar draws with its next step. */
  #aside: unknown = null;
  /**
   * What ends the observers of the strip now in place.
   */
  #ends: (() => void)[] = [];

  constructor(document: Document, options: StripOptions) {
    this.#document = document;
    this.#options = options;
  }

  render(view: unknown): void {
    // A newer view replaces the waiting one. If the host has left the document, the view is drawn
    // at once, which rebuilds the strip.
    if (this.#stepping !== undefined && this.#parts?.host.isConnected) this.#aside = view;
    else this.#draw(view);
  }

  remove(): void {
    this.#stopMoving();
    // `splice(0)` empties the list as it hands it over, so a second `remove` ends nothing twice.
    for (const end of this.#ends.splice(0)) end();
    this.#parts?.host.remove();
    this.#parts = null;
    this.#drawnActions = '';
    this.#aside = null;
    this.#document.documentElement.style.removeProperty(PAGE_TOP);
  }

  #draw(sent: unknown): void {
    const view = narrowStripView(sent);
    // A view that can't be narrowed leaves the strip as it was and doesn't close it.
    if (!view) return;
    const { host, headline, detail, track } = this.#place();
    host.dataset.phase = view.phase;
    host.dataset.tone = view.tone;
    // The headline is a live region (role "status"), so the same text isn't written again, which
    // could have it announced anew.
    if (headline.textContent !== view.headline) headline.textContent = view.headline;
    if (detail.textContent !== view.detail) detail.textContent = view.detail;
    this.#drawActions(view.actions);
    if (view.valueText === '') track.removeAttribute('aria-valuetext');
    else track.setAttribute('aria-valuetext', view.valueText);
    this.#drawBar(view.bar);
  }

  /** A page may have thrown the strip away together with its body. */
  #place(): Parts {
    if (this.#parts?.host.isConnected) return this.#parts;
    // Ends the timer and observers of the lost strip and forgets its actions before new parts take
    // their place.
    this.remove();
    const parts = buildParts(this.#document);
    this.#parts = parts;
    this.#document.body.append(parts.host);
    this.#followPalette(parts.host);
    // Comes after the append, since an element outside the document measures zero.
    this.#keepPageClear(parts.host);
    return parts;
  }

  #followPalette(host: HTMLElement): void {
    const follow = () => {
      // Red night wins over the standard theme. The host wears the same class names, so it is left
      // out, or it could end up copying itself.
      const [red, usual] = ['theme-rednight', 'theme-standard'].map((name) =>
        Array.from(this.#document.getElementsByClassName(name)).find((each) => each !== host),
      );
      const worn = Array.from((red ?? usual)?.classList ?? []).filter((name) => PALETTE.test(name));
      // "theme-standard chart-dusk other" becomes "theme-standard chart-dusk"; a page with neither
      // theme gives "theme-standard".
      const wanted = worn.join(' ') || 'theme-standard';
      // The observer sees the host's own class too, and even an equal value counts as a change, so
      // writing each time would call `follow` without end.
      if (host.className !== wanted) host.className = wanted;
    };
    follow();
    const watch = new MutationObserver(follow);
    watch.observe(this.#document, {
      subtree: true,
      childList: true,
      attributes: true,
      attributeFilter: ['class'],
    });
    this.#ends.push(() => watch.disconnect());
  }

  /** No alarm and no button of the chart may lie under the strip. */
  #keepPageClear(host: HTMLElement): void {
    const { style } = this.#document.documentElement;
    const keep = () =>
      style.setProperty(
        PAGE_TOP,
        `calc(env(safe-area-inset-top, 0px) + ${host.getBoundingClientRect().height}px)`,
      );
    keep();
    // The height changes when texts wrap or the window narrows, so the inset is set again whenever
    // the host's size does.
    const watch = new ResizeObserver(keep);
    watch.observe(host);
    this.#ends.push(() => watch.disconnect());
  }

  #drawActions(actions: readonly StripAction[]): void {
    const text = JSON.stringify(actions);
    // With equal actions the buttons stay the same elements, so a progress view doesn't take the
    // focus from one.
    if (text === this.#drawnActions) return;
    this.#drawnActions = text;
    this.#parts?.actions.replaceChildren(
      ...actions.map(({ id, label, primary }) => {
        const button = this.#document.createElement('button');
        button.type = 'button';
        button.textContent = label;
        button.dataset.action = id;
        button.className = primary ? 'primary' : '';
        button.addEventListener('click', (event) => this.#pressed(id, event));
        return button;
      }),
    );
  }

  #pressed(id: StripActionId, event: Event): void {
    // Unless the options say otherwise, the browser's `isTrusted` decides, which is false for
    // clicks that a script dispatches.
    const { trusted = ({ isTrusted }) => isTrusted, onAction } = this.#options;
    if (!trusted(event)) return;
    // Removal goes first, so a view that `onAction` renders in turn builds a new strip and isn't
    // swept away.
    if (CLOSES.includes(id)) this.remove();
    onAction(id);
  }

  #drawBar(bar: StripBar): void {
    const parts = this.#parts;
    if (!parts) return;
    const { track, fill } = parts;
    track.hidden = bar.kind === 'none';
    // Only a determinate bar has a value; without the attribute, assistive technology takes the
    // progress as indeterminate.
    track.removeAttribute('aria-valuenow');
    const isMoving = bar.kind === 'indeterminate' && bar.moving;
    // Where reduced motion is preferred, a moving bar is drawn full and "faint" instead.
    const moves = isMoving && !prefersStillness();
    if (!moves) this.#stopMoving();
    if (bar.kind === 'none') return;
    if (bar.kind === 'determinate') {
      track.setAttribute('aria-valuenow', String(bar.percent));
      fill.className = bar.held ? 'held' : '';
      fill.style.transform = `scaleX(${bar.fraction})`;
    } else if (moves) {
      fill.className = '';
      // A sweep under way goes on from its step; a second interval would double its speed and lose
      // the first one's handle.
      if (this.#stepping !== undefined) return;
      // Draws the first step now, not after 334 ms.
      this.#move();
      this.#stepping = setInterval(() => this.#move(), STEP_MS);
    } else {
      fill.className = isMoving ? 'faint' : 'still';
      fill.style.transform = 'scaleX(1)';
    }
  }

  /** One step of the block that sweeps across, after what came meanwhile has been drawn. */
  #move(): void {
    const view = this.#aside;
    this.#aside = null;
    if (view !== null) {
      this.#draw(view);
      // The view just drawn may have ended the sweep, and a step now would overwrite its bar.
      if (this.#stepping === undefined) return;
    }
    // In a hidden document the block stands still, though a waiting view has been drawn by then.
    if (this.#document.hidden || !this.#parts) return;
    // Step 0 puts the shift at -30% and step 9 at 96%, after which it starts over.
    this.#parts.fill.style.transform = `translateX(${-30 + 14 * this.#step}%) scaleX(0.3)`;
    this.#step = (this.#step + 1) % STEPS;
  }

  #stopMoving(): void {
    // Clearing an undefined handle does nothing, so this may be called at any time. Undefined also
    // marks that no sweep runs.
    clearInterval(this.#stepping);
    this.#stepping = undefined;
  }
}

/**
 * Asked at each drawing of a bar, so a changed setting counts from the next drawn view.
 */
const prefersStillness = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches;

function buildParts(document: Document) {
  const make = (name: string, attributes: Record<string, string>, ...inside: HTMLElement[]) => {
    const element = document.createElement(name);
    for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value);
    element.append(...inside);
    return element;
  };
  const headline = make('div', { part: 'headline', role: 'status' });
  const detail = make('div', { part: 'detail' });
  const actions = make('div', { part: 'actions' });
  const fill = make('div', { part: 'fill' });
  const bar = { role: 'progressbar', 'aria-valuemin': '0', 'aria-valuemax': '100' };
  const track = make('div', { part: 'track', ...bar, 'aria-label': 'Update download' }, fill);
  const words = make('div', { class: 'words' }, headline, detail);
  const host = make('div', { id: STRIP_ID, role: 'region', 'aria-label': 'DUDAriva update' });
  const style = make('style', {});
  style.textContent = STRIP_STYLE;
  // In the shadow root the page's selectors don't reach the parts, and the style here doesn't
  // reach the page.
  host
    .attachShadow({ mode: 'open' })
    .append(style, make('div', { class: 'row' }, words, actions), track);
  return { host, headline, detail, actions, track, fill };
}
