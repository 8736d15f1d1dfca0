import type { Map as RendererMap } from 'maplibre-gl';
import { useEffect, useState } from 'react';
import { SfIcon } from '../../ui/icons/SfIcon.tsx';
import { ChromeButton } from './ChromeButton.tsx';
import { CHROME_CONTROL_NAMES, type ControlName, NO_COURSE } from './control-names.ts';
import { type ChartOrientation, nextOrientation, orientationStatus } from './orientation.ts';

/** What the orientation button is called now. */
export function orientationName(mode: ChartOrientation, course: number | null): ControlName {
  const { orientationNorthUp, orientationCogUp } = CHROME_CONTROL_NAMES;
  const entry = mode === 'north-up' ? orientationNorthUp : orientationCogUp;
  if (orientationStatus(mode, course) === 'holding') return entry;
  return {
    name: `${entry.name} — ${NO_COURSE.name}`,
    description: `${NO_COURSE.description} ${entry.description}`,
  };
}

/** Its needle points to north on the screen. */
export function OrientationButton({
  mode,
  onChange,
  courseDegreesTrue,
  map,
  describedBy,
}: {
  mode: ChartOrientation;
  onChange(mode: ChartOrientation): void;
  courseDegreesTrue: number | null;
  map: RendererMap | null;
  describedBy?: string;
}) {
  const bearing = useMapBearing(map);
  const isAwaiting = orientationStatus(mode, courseDegreesTrue) === 'awaiting-course';
  const tag = isAwaiting ? 'NO COG' : mode === 'north-up' ? 'N' : 'COG';
  return (
    <ChromeButton
      label={orientationName(mode, courseDegreesTrue).name}
      describedBy={describedBy}
      className="mirl-tagged-button"
      data-testid="chart.orientation"
      data-orientation={mode}
      data-awaiting={isAwaiting || undefined}
      onClick={() => onChange(nextOrientation(mode))}
    >
      <span className="mirl-needle" style={{ rotate: `${-bearing}deg` }}>
        <SfIcon name="location.north.line" size={20} weight="medium" />
      </span>
      <span className="mirl-button-tag">{tag}</span>
    </ChromeButton>
  );
}

export function useMapBearing(map: RendererMap | null): number {
  const [bearing, setBearing] = useState(0);
  useEffect(() => {
    if (!map) return setBearing(0);
    const read = () => setBearing(map.getBearing());
    read();
    map.on('rotate', read);
    return () => void map.off('rotate', read);
  }, [map]);
  return bearing;
}

interface ViewButtonProps {
  on: boolean;
  onChange(on: boolean): void;
  describedBy?: string;
}

export const View3dButton = ({ on, onChange, describedBy }: ViewButtonProps) => (
  <ChromeButton
    icon="square.3.layers.3d"
    label={CHROME_CONTROL_NAMES[on ? 'view3dOn' : 'view3dOff'].name}
    describedBy={describedBy}
    className="mirl-tagged-button"
    aria-pressed={on}
    data-on={on}
    data-testid="chart.view3d"
    onClick={() => onChange(!on)}
  >
    <span className="mirl-button-tag">3D</span>
  </ChromeButton>
);

export const HorizonButton = ({ on, onChange, describedBy }: ViewButtonProps) => (
  <ChromeButton
    icon="sunset.fill"
    label={CHROME_CONTROL_NAMES[on ? 'horizonOn' : 'horizonOff'].name}
    describedBy={describedBy}
    className="mirl-tagged-button"
    aria-pressed={on}
    data-on={on}
    data-testid="chart.horizon"
    onClick={() => onChange(!on)}
  >
    <span className="mirl-button-tag">HZN</span>
  </ChromeButton>
);
