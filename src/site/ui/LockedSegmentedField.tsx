import type { ReactNode } from 'react';
import { classes } from './classes.ts';
import { SfIcon } from './icons/SfIcon.tsx';
import './SegmentedField.css';

/** A choice that cannot be made at the moment; the caption says why. */
export function LockedSegmentedField({
  label,
  options,
  lockedSelection,
  caption,
}: {
  label: string;
  options: readonly string[];
  lockedSelection: string;
  caption?: ReactNode;
}) {
  return (
    <div className="mirl-segmented-field">
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would bring looks and a legend of its own */}
      <div
        className="mirl-segmented mirl-segmented-gated"
        role="group"
        aria-label={`${label}: ${lockedSelection}, locked. Not available.`}
      >
        {options.map((option) => {
          const isLocked = option === lockedSelection;
          return (
            <span
              key={option}
              aria-hidden="true"
              className={classes(
                'mirl-segment',
                isLocked ? 'mirl-segment-locked' : 'mirl-segment-off',
              )}
            >
              {isLocked && <SfIcon name="lock.fill" weight="semibold" size={9} />}
              {option}
            </span>
          );
        })}
      </div>
      {caption && <p className="mirl-segmented-caption">{caption}</p>}
    </div>
  );
}
