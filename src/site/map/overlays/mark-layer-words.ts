/** What the layer of marks says, and what its parts are called. */
export const MARK_LAYER_WORDS = {
  // Positions come in as finished text, here and below, so the caller does the formatting.
  moving: (name: string, position: string) =>
    `Moving ${name}. Now at ${position}. Enter to place, Escape to cancel.`,
  placed: (name: string, position: string) => `${name} placed at ${position}.`,
  // Needs no position, since the mark stands where it did before the move.
  cancelled: (name: string) => `Move cancelled. ${name} is back where it was.`,
  mark: (name: string, position: string) =>
    `${name}, ${position}. Arrow keys move it, Enter places it.`,
  fixedMark: (name: string, position: string) => `${name}, ${position}`,
  // The ordinal is text too: '2' gives "Mark 2 in this plan."
  markInPlan: (name: string, position: string, ordinal: string) =>
    `${name}, ${position}. Mark ${ordinal} in this plan.`,
  // Ends with what activating the mark does, where `markInPlan` tells its place instead.
  markNotInPlan: (name: string, position: string) =>
    `${name}, ${position}. Not in this plan; adds it.`,
  crosshair:
    'New mark placement. Arrow keys move the crosshair, Enter drops a mark here, Escape cancels.',
  crosshairAt: (position: string) => `Crosshair at ${position}.`,
  dropped: (position: string) => `Mark dropped at ${position}.`,
};
