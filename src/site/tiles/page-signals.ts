/** The device is online again, or has moved to another network where the browser can tell. */
export function onNetworkChange(listener: () => void): () => void {
  const connection: unknown = Reflect.get(navigator, 'connection');
  const network = connection instanceof EventTarget ? connection : null;
  window.addEventListener('online', listener);
  network?.addEventListener('change', listener);
  return () => {
    window.removeEventListener('online', listener);
    network?.removeEventListener('change', listener);
  };
}
