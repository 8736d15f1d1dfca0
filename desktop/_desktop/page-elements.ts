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

/**
 * Gives a list one child for each item. The child of an item that says the same as before stays as it
 * is, with the focus and with what is typed in it.
 */
export function fillAlike<Item>(
  list: HTMLElement,
  items: readonly Item[],
  make: (item: Item) => HTMLElement,
): void {
  const kept = new Map<string | undefined, HTMLElement>();
  for (const child of list.children)
    if (child instanceof HTMLElement) kept.set(child.dataset.says, child);
  const wanted = items.map((item) => {
    const says = JSON.stringify(item);
    const child = kept.get(says) ?? make(item);
    child.dataset.says = says;
    return child;
  });
  for (const child of [...list.children]) if (!wanted.some((one) => one === child)) child.remove();
  wanted.forEach((child, index) => {
    if (list.children[index] !== child) list.insertBefore(child, list.children[index] ?? null);
  });
}
