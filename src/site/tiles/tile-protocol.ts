export interface TileData {
  data: ArrayBuffer;
}

/**
 * Tiles under an address scheme of our own. The function that is returned registers the scheme with
 * the map renderer, once for each page; a renderer that could not be loaded is tried again.
 */
export function tileProtocol(scheme: string, serve: (url: string) => Promise<TileData>) {
  let registered: Promise<void> | null = null;
  return (): Promise<void> => {
    registered ??= import('maplibre-gl').then(
      ({ addProtocol }) => addProtocol(scheme, ({ url }) => serve(url)),
      (failure) => {
        registered = null;
        throw failure;
      },
    );
    return registered;
  };
}
