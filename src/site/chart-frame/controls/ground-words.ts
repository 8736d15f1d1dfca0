export const GROUND_WORDS = {
  land: {
    label: 'Land',
    chart: 'Chart',
    ownBase: 'ZEREvore',
    ownBaseCaption:
      "ZAVO's own land base — coastline, cover, contours, roads and place names, drawn under the chart. Not chart data, and not from a hydrographic office. A shoreline here is not a charted shoreline.",
    needsSignal: 'A downloaded region carries the chart only, so this needs a signal.',
  },
  relief: {
    label: 'Relief',
    caption: "Shaded relief over ZEREvore's land cover.",
    kept: "Kept, but only drawn on ZEREvore — the chart's own land carries no hillshade.",
  },
  worldBase: {
    label: 'World map',
    caption: 'World geography under the chart. Crosshatch marks water ZAVO does not cover yet.',
  },
  marinePoi: { label: 'Marine POI' },
} as const;
