import { useEffect, useEffectEvent, useState } from 'react';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import { MARGINALIA_WORDS } from './marginalia/marginalia-words.ts';

const SHOWN_FOR_MS = 3_000;

/** The chart's own disclaimer, once a day, over a chart that can be read. */
export function DailyDisclaimerBanner({
  enabled,
  sentence,
}: {
  enabled: boolean;
  sentence?: string;
}) {
  const [shownOn, setShownOn] = usePreference(PREFERENCES.dailyDisclaimerShownOn);
  const [isOver, setOver] = useState(false);
  const text = sentence?.trim() ?? '';
  const isDue = enabled && text !== '' && !isOver && shownOn !== today();
  const end = useEffectEvent(() => {
    setShownOn(today());
    setOver(true);
  });
  useEffect(() => {
    if (!isDue) return;
    const timer = setTimeout(() => end(), SHOWN_FOR_MS);
    return () => clearTimeout(timer);
  }, [isDue]);
  if (!isDue) return null;
  return (
    <div
      role="status"
      className="mirl-daily-disclaimer"
      aria-label={text}
      data-testid="chart.dailyDisclaimerBanner"
    >
      <strong aria-hidden="true">
        <SfIcon name="exclamationmark.triangle.fill" size={20} weight="bold" />
        {MARGINALIA_WORDS.awareness}
      </strong>
      <p aria-hidden="true">{text}</p>
    </div>
  );
}

/** The day where the boat is, as 2027-01-31. */
const today = (): string => new Date().toLocaleDateString('en-CA');
