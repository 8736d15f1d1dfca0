/** What the chart and the boats say of the depth that a boat needs. */
export const SAFETY_DEPTH_WORDS = {
  label: 'Safety depth',
  washExplanation:
    'Where this chart has a charted depth shallower than your safety depth, it is tinted. That compares charted soundings with the number you set — it is not a judgement about the water, and water without a tint has not been checked for anything else.',
  noBasis: {
    both: 'No safety depth is set, so no water is tinted. Add a draught and an under-keel margin to a boat, and put her numbers in force.',
    draft: 'No safety depth is set, so no water is tinted. This boat has no draught.',
    margin:
      'No safety depth is set, so no water is tinted. This boat has no under-keel margin, and a draught on its own is not a safety depth.',
    noBoat: "No safety depth is set, so no water is tinted. No boat's numbers are in force.",
  },
} as const;
