/** The time of day where the device is, on the 24-hour clock that everything aboard goes by: 14:05. */
export const clockTime = (at: number): string =>
  new Date(at).toLocaleTimeString(undefined, {
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  });

/** The device's time zone at that moment: "EST", "GMT+1". */
export const timeZoneAt = (instant: number): string =>
  new Intl.DateTimeFormat(undefined, { timeZoneName: 'short' })
    .formatToParts(instant)
    .find(({ type }) => type === 'timeZoneName')?.value ?? '';
