/** Raised after the user changed a boat on this device; what came from the account raises none. */
export const GARAGE_CHANGE_EVENT = 'zavo:garage-change';

export function announceGarageChange(): void {
  if (typeof window !== 'undefined') window.dispatchEvent(new Event(GARAGE_CHANGE_EVENT));
}
