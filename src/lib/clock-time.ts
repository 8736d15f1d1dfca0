/** The time of day where the device is, on the 24-hour clock that everything aboard goes by: 14:05. */
export const clockTime = (at: number): string =>
  new Date(at).toLocaleTimeString(undefined, {
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  });
