/**
 * How long an instrument may say nothing. They send at least once a second: after this, its feed counts
 * as quiet and its last position as old.
 */
export const SILENT_AFTER_MS = 6000;

/** The same for a device's own location, which may come only when the device has moved. */
export const DEVICE_SILENT_AFTER_MS = 90_000;

/** A phone that stands in for the boat's GPS may be heard this seldom: it sends over a poor Wi-Fi, from a pocket. */
export const PHONE_SILENT_AFTER_MS = 15_000;
