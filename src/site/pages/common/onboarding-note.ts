/** Ends the safety notice of the pages about the application. */
export const ONBOARDING_NOTE =
  'The app makes you say so. Acknowledging that it is not for primary navigation is a step of its own: no pre-ticked box, and nothing to scroll past. No chart opens before it.';
