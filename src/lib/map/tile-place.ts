/** Where a tile lies in the world's grid. */
export interface TilePlace {
  x: number;
  y: number;
  z: number;
}

export const tileName = ({ z, x, y }: TilePlace): string => `${z}/${x}/${y}`;
