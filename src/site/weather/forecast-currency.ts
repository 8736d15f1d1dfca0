const DAY_MS = 86_400_000;
/** An expiry lies within days of its bulletin: what seems farther is of another month. */
const NEAR_MS = 20 * DAY_MS;
const STALE_MS = 43_200_000;

/** When "160315", the 16th at 03:15 UTC, was or will be, seen from a day near it. */
export function bulletinExpiry(expiryRaw: string, near: number): number | null {
  const [, day = 0, hour = 0, minute = 0] =
    /^(\d\d)(\d\d)(\d\d)$/.exec(expiryRaw)?.map(Number) ?? [];
  const month = new Date(near);
  const candidates = [0, 1, -1].map((months) =>
    Date.UTC(month.getUTCFullYear(), month.getUTCMonth() + months, day, hour, minute),
  );
  return (
    candidates.find(
      (time) => new Date(time).getUTCDate() === day && Math.abs(time - near) <= NEAR_MS,
    ) ?? null
  );
}

/** How far a forecast can still be relied on to be the newest. */
export interface ForecastCurrency {
  issueAgeMs: number | null;
  isPastValidity: boolean;
  isStale: boolean;
}

export function forecastCurrency(
  issued: number | null,
  expiry: number | null,
  now: number,
): ForecastCurrency {
  const issueAgeMs = issued === null ? null : Math.max(0, now - issued);
  const isPastValidity = expiry !== null && now >= expiry;
  return {
    issueAgeMs,
    isPastValidity,
    isStale: isPastValidity || issueAgeMs === null || issueAgeMs >= STALE_MS,
  };
}
