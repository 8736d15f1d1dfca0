/** Elements on a grid of 24 by 24 units, in the order in which they are drawn. */
export type Drawing = [tag: string, attributes: Record<string, string | number | undefined>][];
