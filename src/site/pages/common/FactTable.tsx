import type { ReactNode } from 'react';
import styles from './FactTable.module.css';

/** A table whose first cell names its row. On a phone its cells stand below each other, each under its head. */
export const FactTable = ({
  heads,
  rows,
}: {
  heads: readonly string[];
  rows: readonly (readonly ReactNode[])[];
}) => (
  <table className={styles.table}>
    <thead>
      <tr>
        {heads.map((head) =>
          head ? (
            <th key={head} scope="col">
              {head}
            </th>
          ) : (
            <td key="corner" />
          ),
        )}
      </tr>
    </thead>
    <tbody>
      {rows.map(([name, ...cells], row) => (
        <tr key={row.toString()}>
          <th scope="row">{name}</th>
          {cells.map((cell, at) => (
            <td key={heads[at + 1]} data-head={heads[at + 1]}>
              {cell}
            </td>
          ))}
        </tr>
      ))}
    </tbody>
  </table>
);
