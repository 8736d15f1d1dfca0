import type { Map as RendererMap } from 'maplibre-gl';
import { useEffect, useState } from 'react';
import { SfIcon } from '../../ui/icons/SfIcon.tsx';
import { ChromeButton } from './ChromeButton.tsx';
import { CHROME_CONTROL_NAMES, type ControlName, NO_COURSE } from './control-names.ts';
import { type ChartOrientation, orientationStatus } from './orientation.ts';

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
  label,
  mode,
  onClick,
  courseDegreesTrue,
  bearing,
  describedBy,
}: {
  label: string;
  mode: ChartOrientation;
  onClick(): void;
  courseDegreesTrue: number | null;
  bearing: number;
  describedBy?: string;
}) {
  const isAwaiting = orientationStatus(mode, courseDegreesTrue) === 'awaiting-course';
  const tag = isAwaiting ? 'NO COG' : mode === 'north-up' ? 'N' : 'COG';
  return (
    <ChromeButton
      label={label}
      describedBy={describedBy}
      className="mirl-tagged-button"
      data-testid="chart.orientation"
      data-orientation={mode}
      data-awaiting={isAwaiting || undefined}
      onClick={onClick}
    >
      <span className="mirl-needle" style={{ rotate: `${-bearing}deg` }}>
        <SfIcon name="location.north.line" size={20} weight="medium" />
      </span>
      <span className="mirl-button-tag">{tag}</span>
    </ChromeButton>
  );
}

const NORTH_UP = { bearing: 0, pitch: 0 };

/** How the map is turned and tilted. */
export function useMapStance(map: RendererMap | null): typeof NORTH_UP {
  const [stance, setStance] = useState(NORTH_UP);
  useEffect(() => {
    if (!map) return setStance(NORTH_UP);
    const read = () => setStance({ bearing: map.getBearing(), pitch: map.getPitch() });
    read();
    map.on('rotate', read);
    map.on('pitch', read);
    return () => {
      map.off('rotate', read);
      map.off('pitch', read);
    };
  }, [map]);
  return stance;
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
