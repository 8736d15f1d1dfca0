/** The tile of every area pattern, by the pattern's name; colours are tokens. */
export const AREA_PATTERN_SVGS: Readonly<Record<string, string>> = {};
