import styles from './CardGrid.module.css';

/** One statement of a grid: its name, and what it says. */
export interface PageCard {
  name: string;
  blurb: string;
  /** Takes the width of two cards. */
  wide?: boolean;
}

/** In rows of two or three, whichever leaves no card alone. */
export const CardGrid = ({ cards }: { cards: readonly PageCard[] }) => (
  <div className={styles.grid} data-thirds={cards.length % 3 === 0 || undefined}>
    {cards.map(({ name, blurb, wide }) => (
      <article key={name} data-wide={wide || undefined}>
        <h3>{name}</h3>
        <p>{blurb}</p>
      </article>
    ))}
  </div>
);
