import { useState } from 'react';
import { readNmeaBridge } from '../../desktop-bridge/desktop-bridge.ts';
import type { PositionSourceDescriptor } from '../position/sources/position-source.ts';
import { NmeaSettingsPanel } from './NmeaSettingsPanel.tsx';
import { SignalKSettingsSection } from './SignalKSettingsSection.tsx';

/** Where the boat's position comes from; the desktop application reads instruments by itself. */
export function PositionFeedSettings({
  chartUses,
  isOpen,
}: {
  /** What the open chart takes its position from. */
  chartUses: PositionSourceDescriptor['kind'];
  isOpen: boolean;
}) {
  const [bridge] = useState(readNmeaBridge);
  return bridge ? (
    <NmeaSettingsPanel bridge={bridge} chartUses={chartUses} isOpen={isOpen} />
  ) : (
    <SignalKSettingsSection />
  );
}
