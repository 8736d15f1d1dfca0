import { LEGEND_GROUPS, type LegendSymbol } from './legend-groups.ts';
import { legendCaption, legendName, legendRepeats } from './legend-words.ts';
import styles from './SymbolLegend.module.css';

/** Every symbol that the chart can draw, as it looks by day on deep water. */
export const SymbolLegend = () =>
  LEGEND_GROUPS.map(({ id, label, blurb, symbols }) => (
    <section key={id} className={styles.group} aria-labelledby={`legend-${id}`}>
      <h3 id={`legend-${id}`}>{label}</h3>
      <p>{blurb}</p>
      <ul className={styles.tiles}>
        {symbols.map((symbol) => (
          <LegendTile key={symbol.name} symbol={symbol} />
        ))}
      </ul>
    </section>
  ));

export default SymbolLegend;

function LegendTile({ symbol }: { symbol: LegendSymbol }) {
  const { name, kind, svg, aspect } = symbol;
  const copies = kind === 'line' ? legendRepeats(aspect) : 1;
  return (
    <li className={styles.tile} data-kind={kind} data-testid="legend.symbol">
      <div className={styles.swatch} aria-hidden="true">
        {Array.from({ length: copies }, (_, copy) => (
          <span
            key={copy.toString()}
            style={{ aspectRatio: aspect }}
            dangerouslySetInnerHTML={{ __html: svg }}
          />
        ))}
      </div>
      <strong className={styles.name}>{legendName(name)}</strong>
      <span className={symbol.label ? undefined : styles.classes}>{legendCaption(symbol)}</span>
    </li>
  );
}
