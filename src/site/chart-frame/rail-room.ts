/**
 * Who has a place in the rail on the leading side when its height runs out, the first one first. Only
 * an alarm never gives way: it stands whole even where nothing else does.
 */
const RAIL_RANKS = [
  'alarm',
  /** What the user has just opened. */
  'opened',
  /** Where the boat is going. */
  'way',
  /** What is watched for the user. */
  'watch',
  /** Figures that the user has asked for. */
  'result',
  /** What can be read elsewhere. */
  'reading',
  /** The rest of what the boat is steered by. */
  'details',
  /** Comfort, where nobody needs the height. */
  'room',
] as const;

/** One size of a part of the rail: how many pixels high it is at least, and what speaks for it. */
export interface RailStep {
  rank: (typeof RAIL_RANKS)[number];
  least: number;
}

/** The sizes of a part, the smallest first. */
export type RailClaim = readonly RailStep[];

const GAP_PX = 8;

/** How many of its steps each part may take: none where it has no place. */
export function shareRail(claims: readonly RailClaim[], height: number): number[] {
  const granted = claims.map(() => 0);
  let left = height + GAP_PX;
  const wishes = claims.flatMap((claim, part) =>
    claim.map(({ rank }, index) => ({ part, claim, rank, steps: index + 1 })),
  );
  // Among equals, the latest claim is what the user has in mind.
  const ranked = wishes
    .reverse()
    .sort((a, b) => RAIL_RANKS.indexOf(a.rank) - RAIL_RANKS.indexOf(b.rank));
  for (const { part, claim, rank, steps } of ranked) {
    const before = granted[part] ?? 0;
    const cost = heightOf(claim, steps) - heightOf(claim, before);
    if (steps <= before || (cost > left && rank !== 'alarm')) continue;
    granted[part] = steps;
    left -= cost;
  }
  return granted;
}

const heightOf = (claim: RailClaim, steps: number): number => {
  const step = claim[steps - 1];
  return step ? step.least + GAP_PX : 0;
};
