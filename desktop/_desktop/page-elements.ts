/** The elements of the desktop's own pages: their markup stands in the page, their texts come later. */

export function element(id: string): HTMLElement {
  const found = document.getElementById(id);
  if (!found) throw new Error(`the page ${location.pathname} has no element "${id}"`);
  return found;
}

export function button(id: string): HTMLButtonElement {
  const found = element(id);
  if (!(found instanceof HTMLButtonElement)) throw new Error(`"${id}" is no button`);
  return found;
}

/** An element that says the same already is left alone: what is selected in it stays selected. */
export function write(target: string | HTMLElement, text: string): void {
  const found = typeof target === 'string' ? element(target) : target;
  if (found.textContent !== text) found.textContent = text;
}

export function writeOrHide(id: string, text: string | null): void {
  write(id, text ?? '');
  element(id).hidden = text === null;
}

/** Gives a list one child for each item; children that stay are filled anew, not made anew. */
export function fill<Item>(
  list: HTMLElement,
  items: readonly Item[],
  make: () => HTMLElement,
  show: (child: HTMLElement, item: Item) => void,
): void {
  while (list.childElementCount > items.length) list.lastElementChild?.remove();
  while (list.childElementCount < items.length) list.append(make());
  [...list.children].forEach((child, index) => {
    const item = items[index];
    if (child instanceof HTMLElement && item !== undefined) show(child, item);
  });
}

/** An element of these classes with these children. */
export function made(
  tag: keyof HTMLElementTagNameMap,
  className: string,
  ...children: (Node | string)[]
): HTMLElement {
  const parent = document.createElement(tag);
  parent.className = className;
  parent.append(...children);
  return parent;
}

export function pressButton(label: string, press: () => void, className = ''): HTMLButtonElement {
  const button = document.createElement('button');
  Object.assign(button, { type: 'button', className, onclick: press });
  button.append(label);
  return button;
}

/** So long the place of an item that has gone stays empty: a second press must meet nothing else. */
const REST_MS = 3000;
/** After so long without a change, empty places between others close. */
const QUIET_MS = 10_000;

/**
 * Gives a list one child for each item, and each its place for as long as the item is there. The child
 * of an item that says the same as before stays as it is, with the focus and with what is typed in it.
 */
export function fillInPlace<Item>(
  list: HTMLElement,
  items: readonly Item[],
  idOf: (item: Item) => string,
  make: (item: Item) => HTMLElement,
): void {
  const now = performance.now();
  const waiting = new Map(items.map((item) => [idOf(item), item]));
  const madeFor = (item: Item) => {
    const child = make(item);
    Object.assign(child.dataset, { id: idOf(item), says: JSON.stringify(item) });
    return child;
  };
  for (const child of children(list)) {
    const { id = '', says } = child.dataset;
    const item = waiting.get(id);
    waiting.delete(id);
    if (item && says !== JSON.stringify(item)) child.replaceWith(madeFor(item));
    else if (!item && !isEmpty(child)) empty(child, now);
  }
  for (const item of waiting.values()) {
    const free = children(list).find((child) => emptyMs(child, now) >= REST_MS);
    if (free) free.replaceWith(madeFor(item));
    else list.append(madeFor(item));
  }
  const places = children(list);
  const last = places.findLastIndex((child) => !isEmpty(child));
  const isQuiet = places.every((child) => !isEmpty(child) || emptyMs(child, now) >= QUIET_MS);
  const mayClose = isQuiet && !list.matches(':hover');
  places.forEach((child, index) => {
    if (emptyMs(child, now) >= REST_MS && (index > last || mayClose)) child.remove();
  });
}

const children = (list: HTMLElement): HTMLElement[] =>
  [...list.children].filter((child) => child instanceof HTMLElement);

const isEmpty = ({ dataset }: HTMLElement): boolean => dataset.emptySince !== undefined;

const emptyMs = ({ dataset }: HTMLElement, now: number): number =>
  now - Number(dataset.emptySince ?? Number.POSITIVE_INFINITY);

function empty(child: HTMLElement, now: number): void {
  const height = `${child.getBoundingClientRect().height}px`;
  Object.assign(child.style, { boxSizing: 'border-box', height, visibility: 'hidden' });
  child.replaceChildren();
  child.dataset.emptySince = String(now);
}
