const SWATCHES = ['Land', 'Intertidal', 'Very shallow', 'Shallow', 'Medium', 'Deep'] as const;

const ramp = (id: string, label: string, colours: readonly string[]) => ({
  ...{ id, label },
  swatches: SWATCHES.map((name, at) => ({ label: name, colour: colours[at]! })),
});

/** From land to deep water, as the chart's own tables have them. */
export const PALETTE_RAMPS = [
  ramp('day', 'Day', ['#e6d1a1', '#009678', '#7fbfdf', '#a7d4e8', '#cae7f3', '#ecf7fc']),
  ramp('dusk', 'Dusk', ['#8a7d5e', '#006650', '#487085', '#608a9d', '#7ba6b8', '#95bfd0']),
  ramp('night', 'Night', ['#3a3020', '#003828', '#356577', '#265066', '#102e44', '#051a28']),
] as const;
