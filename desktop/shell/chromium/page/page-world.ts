import { HANDSHAKE, WINDOW_OFFER } from './names.ts';
import { WorldLink } from './world-link.ts';

// Runs in the page's own world, before any script of the page. Only the top document gets anything.
if (window === window.top) {
  const wire = new EventTarget();
  new WorldLink(wire, 'page', (name, api) => {
    if (name === WINDOW_OFFER) {
      const { openWindow } = api as { openWindow: (address: string) => void };
      window.open = (address) => {
        openWindow(new URL(address ?? 'about:blank', location.href).href);
        return null;
      };
      return;
    }
    Object.defineProperty(window, name, { value: api, enumerable: true });
  });
  // A pointer event is the one thing that can carry an object from one world to the other.
  window.dispatchEvent(new MouseEvent(HANDSHAKE, { relatedTarget: wire }));
}
