import type { ComponentProps } from 'react';
import styles from './Card.module.css';
import { classes } from './classes.ts';

/** The look of a card for what is no section: a button, a dialog. */
export const cardClass = (isRaised = false): string =>
  classes(styles.card, isRaised && styles.raised);

/** A framed plate, for what lies over the chart or stands for itself on a page. */
export function Card({
  isRaised,
  className,
  ...rest
}: ComponentProps<'section'> & {
  /** Throws a shadow on what lies below it. */
  isRaised?: boolean;
}) {
  return <section className={classes(cardClass(isRaised), className)} {...rest} />;
}
