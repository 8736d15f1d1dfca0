import type { ComponentProps } from 'react';
import { classes } from '../../ui/classes.ts';
import { Icon, type IconName } from '../../ui/icons/Icon.tsx';
import { SfIcon, type SfName } from '../../ui/icons/SfIcon.tsx';
import './chrome-controls.css';

/** A round button over the chart. */
export function ChromeButton({
  icon,
  glyph,
  label,
  describedBy,
  tintToken,
  className,
  children,
  ...rest
}: Omit<ComponentProps<'button'>, 'aria-label'> & {
  icon?: SfName;
  glyph?: IconName;
  label: string;
  describedBy?: string;
  /** The name of a theme colour. */
  tintToken?: string;
}) {
  return (
    <button
      type="button"
      className={classes('mirl-chrome-button mirl-chrome-interactive mirl-focus', className)}
      aria-label={label}
      aria-describedby={describedBy}
      style={tintToken ? { color: `var(${tintToken})` } : undefined}
      {...rest}
    >
      {icon ? (
        <SfIcon name={icon} size={20} weight="medium" />
      ) : (
        glyph && <Icon name={glyph} size={20} weight="medium" />
      )}
      {children}
    </button>
  );
}
