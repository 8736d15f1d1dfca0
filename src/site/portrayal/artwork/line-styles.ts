/** One period of every complex line style, by the style's name; colours are tokens. */
export const LINE_STYLE_SVGS: Readonly<Record<string, string>> = {};
