/** What a caught failure says of itself. */
export const failureMessage = (failure: unknown): string =>
  failure instanceof Error && failure.message ? failure.message : String(failure);
