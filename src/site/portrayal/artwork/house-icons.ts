/** The drawings of the house family and the patterns of the world, by name. */
export const HOUSE_ICON_SVGS: Readonly<Record<string, string>> = {};
