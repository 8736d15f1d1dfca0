import type { ComponentProps } from 'react';
import styles from './Button.module.css';
import { classes } from './classes.ts';

export type ButtonLook = 'filled' | 'outline' | 'plain';

/** The look of a button for what is not one: a link that leads on. */
export const buttonClass = (look: ButtonLook = 'filled', wide = false): string =>
  classes(styles.button, styles[look], wide && styles.wide);

export function Button({
  look,
  wide,
  className,
  type = 'button',
  ...rest
}: ComponentProps<'button'> & { look?: ButtonLook; wide?: boolean }) {
  return <button type={type} className={classes(buttonClass(look, wide), className)} {...rest} />;
}
