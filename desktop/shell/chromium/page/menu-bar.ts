/*
 * Builds the application menu from a model, opens and closes its lists, and reports a choice as a
 * path of positions in that model. `show` rebuilds the bar for each new model; clicks and
 * accelerators then both end in the `choose` callback. Which menu is open is held in one field
 * that `#show` sets, and the style sheet follows the attributes set there. The listeners on the
 * window are added once, in the constructor, and work with whatever model is current.
 */
import { acceleratorWords, pressed } from './accelerator.ts';
import { MENU_BAR_STYLE } from './menu-bar-style.ts';

export interface MenuItemModel {
  /**
   * An item with `items` is drawn as a heading above them, whatever its kind, unless it is a
   * separator.
   */
  kind: 'entry' | 'checkbox' | 'separator';
  label: string;
  accelerator: string;
  /** The browser does what these keys say by itself; the menu only names them. */
  native: boolean;
  enabled: boolean;
  checked: boolean;
  items: MenuItemModel[];
}

export interface MenuModel {
  menus: MenuItemModel[];
  visible: boolean;
  /** Shown only while the pointer is at the top edge or Alt has been pressed. */
  hidesItself: boolean;
  mac: boolean;
}

/**
 * The application menu, drawn over the top edge of the document. It lives in a closed shadow tree of
 * the bridge's world, takes only what a person did, and comes back when the page removes it.
 */
export class MenuBar {
  /**
   * Gets the positions from the outermost menu inwards: [0, 2] is the third item of the first
   * menu.
   */
  readonly #choose: (path: readonly number[]) => void;
  readonly #host = document.createElement('div');
  readonly #bar = document.createElement('div');
  #model: MenuModel | null = null;
  /**
   * Position of the open menu, or null when none is open.
   */
  #open: number | null = null;

  constructor(choose: (path: readonly number[]) => void) {
    this.#choose = choose;
    const tree = this.#host.attachShadow({ mode: 'closed' });
    const style = new CSSStyleSheet();
    style.replaceSync(MENU_BAR_STYLE);
    tree.adoptedStyleSheets = [style];
    this.#bar.role = 'menubar';
    this.#bar.ariaLabel = 'Application menu';
    tree.append(this.#bar);

    this.#bar.addEventListener('click', (event) => this.#click(event));
    this.#bar.addEventListener('pointerover', (event) => {
      const menu = menuOf(event.target);
      // Passing over a title opens its menu only once another one is open; the first takes a click
      // or a key.
      if (this.#open !== null && menu !== null && menu !== this.#open) this.#show(menu);
    });
    // Pressing the menu must not take the focus from the field that "Paste" is for.
    this.#bar.addEventListener('pointerdown', (event) => event.preventDefault());
    this.#bar.addEventListener('mousedown', (event) => event.preventDefault());
    this.#bar.addEventListener('keydown', (event) => this.#walk(event));
    // Listens in the capture phase, so an accelerator is seen before handlers further down in the
    // document.
    window.addEventListener('keydown', (event) => this.#press(event), true);
    window.addEventListener('blur', () => this.#show(null));
    window.addEventListener(
      'pointerdown',
      (event) => {
        // From outside a closed shadow tree the path of an event still holds the host, though not
        // what lies inside it.
        if (!event.composedPath().includes(this.#host)) this.#show(null);
      },
      true,
    );
    window.addEventListener('pointermove', (event) => this.#reveal(event.clientY), {
      capture: true,
      passive: true,
    });
    this.#catchAlt();
    this.#followNight();
  }

  show(model: MenuModel): void {
    // Comes before the bar is built, because the entries read `mac` from it to write their keys.
    this.#model = model;
    this.#bar.replaceChildren(...model.menus.map((menu, index) => this.#title(menu, index)));
    // The groups are new and carry no open mark; this puts it back, so an update doesn't close the
    // menu in use.
    this.#show(this.#open);
    this.#host.classList.toggle('hides', model.hidesItself);
    this.#host.hidden = !model.visible;
    this.#attach();
  }

  #attach(): void {
    const root = document.documentElement;
    if (!root) {
      // The document has no element yet at the very start.
      document.addEventListener('DOMContentLoaded', () => this.#attach(), { once: true });
      return;
    }
    // Each new model comes through here, and a bar already in place needs no second observer.
    if (this.#host.parentNode === root) return;
    root.append(this.#host);
    new MutationObserver((_, watch) => {
      if (this.#host.parentNode === root) return;
      // The next `#attach` starts an observer of its own, and the root element may be another one
      // by then.
      watch.disconnect();
      this.#attach();
    }).observe(root, { childList: true });
  }

  #title(menu: MenuItemModel, index: number): HTMLElement {
    const group = document.createElement('div');
    group.className = 'menu';
    group.dataset.menu = String(index);
    const title = document.createElement('button');
    title.role = 'menuitem';
    title.ariaHasPopup = 'menu';
    // Keeps the title out of the Tab order, while `focus()` still reaches it.
    title.tabIndex = -1;
    title.textContent = menu.label;
    const list = document.createElement('div');
    list.role = 'menu';
    list.ariaLabel = menu.label;
    list.className = 'list';
    list.append(...this.#entries(menu.items, [index]));
    group.append(title, list);
    return group;
  }

  #entries(items: readonly MenuItemModel[], path: readonly number[]): HTMLElement[] {
    return items.flatMap((item, index) => {
      // Separators and headings use up a position too, so the path fits the model and not the
      // visible rows. The third item inside the second item of the first menu gets [0, 1, 2], kept
      // as "0.1.2" and split again on a click.
      const own = [...path, index];
      if (item.kind === 'separator') return [document.createElement('hr')];
      // A menu inside a menu stands open, set in below its name.
      if (item.items.length > 0) {
        const heading = document.createElement('div');
        heading.className = 'heading';
        heading.textContent = item.label;
        return [heading, ...this.#entries(item.items, own)];
      }
      const entry = document.createElement('button');
      entry.role = item.kind === 'checkbox' ? 'menuitemcheckbox' : 'menuitem';
      if (item.kind === 'checkbox') entry.ariaChecked = String(item.checked);
      entry.disabled = !item.enabled;
      entry.tabIndex = -1;
      entry.dataset.path = own.join('.');
      const label = document.createElement('span');
      label.textContent = item.label;
      const keys = document.createElement('kbd');
      keys.textContent = acceleratorWords(item.accelerator, this.#model?.mac ?? false);
      entry.append(label, keys);
      return [entry];
    });
  }

  #click(event: Event): void {
    // Clicks that a script made are not trusted and choose nothing.
    if (!event.isTrusted || !(event.target instanceof Element)) return;
    const entry = event.target.closest<HTMLElement>('[data-path]');
    if (entry) {
      // Closes first, so the menu is already shut when the choice is reported.
      this.#show(null);
      this.#choose((entry.dataset.path ?? '').split('.').map(Number));
      return;
    }
    const menu = menuOf(event.target);
    if (menu !== null) this.#show(menu === this.#open ? null : menu);
  }

  #show(menu: number | null): void {
    this.#open = menu;
    this.#host.toggleAttribute('data-open', menu !== null);
    // With null this compares against "null", which is no menu's position, so all groups close.
    for (const group of this.#bar.children)
      group.toggleAttribute('data-open', (group as HTMLElement).dataset.menu === String(menu));
  }

  /** An accelerator works wherever the focus is, and shuts out what the browser would do with it. */
  #press(event: KeyboardEvent): void {
    const model = this.#model;
    if (!event.isTrusted || !model) return;
    // Escape is taken only while a menu is open; otherwise it is left to the page.
    if (event.key === 'Escape' && this.#open !== null) {
      this.#show(null);
      event.preventDefault();
      return;
    }
    const path = pathOf(model.menus, event, model.mac);
    if (!path) return;
    // The keys are held back even when the entry is disabled or the key repeats. Otherwise the
    // browser would act on them, or holding them down would choose again and again.
    event.preventDefault();
    event.stopImmediatePropagation();
    if (!event.repeat && path.enabled) this.#choose(path.steps);
  }

  /** Arrow keys, as in any menu. */
  #walk(event: KeyboardEvent): void {
    if (this.#open === null) return;
    const group = this.#bar.children[this.#open];
    const entries = [...(group?.querySelectorAll<HTMLElement>('[data-path]:enabled') ?? [])];
    // Is -1 while the focus is on the title or elsewhere outside the enabled entries.
    const at = entries.findIndex((entry) => entry.matches(':focus'));
    const along = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    const down = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!along && !down) return;
    event.preventDefault();
    if (along) {
      const count = this.#bar.children.length;
      // Adding the count keeps the remainder from going negative: with three menus, left from the
      // first gives (0 - 1 + 3) % 3 = 2, the last.
      this.#show((this.#open + along + count) % count);
      this.#focusTitle();
    } else if (down) {
      // With no entry focused, down gives -1 + 1 = 0, the first. Up needs its own case, since -1 -
      // 1 would end at the last but one. In a list without enabled entries the index is NaN and
      // nothing is focused.
      const next = at < 0 && down < 0 ? entries.length - 1 : at + down;
      entries[(next + entries.length) % entries.length]?.focus();
    }
  }

  #focusTitle(): void {
    this.#bar.children[this.#open ?? 0]?.querySelector('button')?.focus();
  }

  /** Shows the menu in red while any part of the page is red. */
  #followNight(): void {
    // A live collection: its length is up to date whenever the observer calls, without a new
    // search.
    const red = document.getElementsByClassName('theme-rednight');
    const follow = () => this.#host.classList.toggle('red', red.length > 0);
    new MutationObserver(follow).observe(document, {
      subtree: true,
      childList: true,
      attributeFilter: ['class'],
    });
  }

  /** Alt alone, pressed and let go, goes to the menu and back. */
  #catchAlt(): void {
    // True from pressing Alt until another key or the pointer goes down, so Alt+F or an Alt click
    // doesn't open the menu on release.
    let alone = false;
    window.addEventListener('keydown', (event) => (alone = event.key === 'Alt'), true);
    window.addEventListener('pointerdown', () => (alone = false), true);
    window.addEventListener(
      'keyup',
      (event) => {
        if (event.key !== 'Alt' || !alone || !event.isTrusted || this.#model?.mac) return;
        event.preventDefault();
        this.#show(this.#open === null ? 0 : null);
        if (this.#open !== null) this.#focusTitle();
      },
      true,
    );
  }

  #reveal(pointerY: number): void {
    if (!this.#model?.hidesItself) return;
    // Between the two limits nothing changes: the bar appears at 2 pixels or less, stays while the
    // pointer moves down over it to 48, and hides beyond that unless a menu is open.
    if (pointerY <= 2) this.#host.classList.add('near');
    else if (pointerY > 48 && this.#open === null) this.#host.classList.remove('near');
  }
}

/**
 * Gives the menu for its title and for anything in its list alike, and null for the bare bar.
 */
function menuOf(target: EventTarget | null): number | null {
  const group = target instanceof Element ? target.closest<HTMLElement>('[data-menu]') : null;
  return group ? Number(group.dataset.menu) : null;
}

/**
 * Searches depth first and stops at the first match, even a disabled one. Native items are passed
 * over, so the browser gets their keys. The steps are put together on the way back: a match at 2
 * inside item 1 becomes [1, 2].
 */
function pathOf(
  items: readonly MenuItemModel[],
  press: KeyboardEvent,
  mac: boolean,
): { steps: number[]; enabled: boolean } | null {
  for (const [index, item] of items.entries()) {
    if (item.accelerator && !item.native && pressed(item.accelerator, press, mac))
      return { steps: [index], enabled: item.enabled };
    const inside = pathOf(item.items, press, mac);
    if (inside) return { steps: [index, ...inside.steps], enabled: inside.enabled };
  }
  return null;
}
