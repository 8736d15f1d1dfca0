export interface LabelBox {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The labels that lie over no earlier one: in a full harbour, all of them would hide the chart. */
export function readableLabels<Item extends { label: LabelBox | null }>(
  items: readonly Item[],
): Item[] {
  const kept: Item[] = [];
  const boxes: LabelBox[] = [];
  for (const item of items) {
    const { label } = item;
    if (!label || boxes.some((box) => overlap(box, label))) continue;
    boxes.push(label);
    kept.push(item);
  }
  return kept;
}

const overlap = (a: LabelBox, b: LabelBox): boolean =>
  a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
