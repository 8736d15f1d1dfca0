import type { ReactNode } from 'react';
import { IconButton } from '../../ui/IconButton.tsx';
import { SfIcon, type SfName } from '../../ui/icons/SfIcon.tsx';
import './chrome-controls.css';

/** One sentence over the chart that the user may act on or put away. */
export function ChartBanner({
  message,
  tone = 'warning',
  icon = 'exclamationmark.triangle.fill',
  onDismiss,
  dismissLabel,
  testId,
  action,
}: {
  message: string;
  tone?: 'warning' | 'notice';
  icon?: SfName;
  onDismiss(): void;
  dismissLabel: string;
  testId: string;
  action?: ReactNode;
}) {
  const text = message.trim();
  if (!text) return null;
  return (
    <div
      className="mirl-chart-banner mirl-chrome-interactive"
      role="status"
      data-tone={tone}
      data-testid={testId}
    >
      <SfIcon name={icon} size={18} weight="bold" />
      <span className="mirl-chart-banner-text">{text}</span>
      {action}
      <IconButton
        icon="xmark"
        size={16}
        label={dismissLabel}
        data-testid={`${testId}.dismiss`}
        onClick={onDismiss}
      />
    </div>
  );
}

export function BannerAction({
  label,
  spoken,
  testId,
  onClick,
}: {
  label: string;
  spoken?: string;
  testId: string;
  onClick(): void;
}) {
  return (
    <button
      type="button"
      className="mirl-chart-banner-action mirl-chrome-interactive mirl-focus"
      aria-label={spoken}
      data-testid={testId}
      onClick={onClick}
    >
      {label}
    </button>
  );
}
