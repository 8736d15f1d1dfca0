/** Room that a large file leaves free, so that the small ones beside it can still be saved. */
export const ROOM_MARGIN_BYTES = 200_000_000;
