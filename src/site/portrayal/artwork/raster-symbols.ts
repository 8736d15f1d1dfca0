/** The symbols of paper charts in their colours, by the names of the paper look-up tables. */
export const RASTER_SYMBOLS: Readonly<Record<string, string>> = {};
