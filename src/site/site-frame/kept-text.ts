/**
 * Some pages come with their text in the document, for programs and for readers on a slow line. It stays
 * on the screen until the client has drawn the same page; a client that can't leaves it there.
 */

const KEPT = 'data-kept-text';

export const showsKeptText = (): boolean => document.querySelector(`[${KEPT}]`) !== null;

/** Where the client draws: the document's own element, or an unseen one while that still has a text to show. */
export function besideKeptText(root: HTMLElement): HTMLElement {
  if (!root.querySelector('[data-prerender-ready]')) return root;
  const fresh = document.createElement('div');
  fresh.hidden = true;
  root.setAttribute(KEPT, '');
  root.after(fresh);
  const watch = new MutationObserver(() => {
    if (!fresh.querySelector('[data-prerender-ready]')) return;
    watch.disconnect();
    const { scrollX, scrollY } = window;
    fresh.hidden = false;
    root.remove();
    fresh.id = root.id;
    window.scrollTo(scrollX, scrollY);
  });
  watch.observe(fresh, {
    subtree: true,
    childList: true,
    attributeFilter: ['data-prerender-ready'],
  });
  return fresh;
}
