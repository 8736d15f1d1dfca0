import type { OwnShipPicture } from './own-ship-picture.ts';

/** Writes a picture into the drawing that stands on the page. Runs with every movement of the map. */
export function paintOwnShip(
  drawing: SVGSVGElement,
  picture: OwnShipPicture | null,
  trail: string,
): void {
  const mark = picture?.mark;
  // What is written anew is drawn anew, though it says the same.
  const write = (element: Element | null, name: string, value: string) => {
    if (element?.getAttribute(name) !== value) element?.setAttribute(name, value);
  };
  const set = (part: string, name: string, value: string) =>
    write(drawing.querySelector(`[data-part="${part}"]`), name, value);
  set('trail', 'd', trail);
  set('rings', 'd', picture?.rings ?? '');
  set('cog-line', 'd', picture?.cogLine ?? '');
  set('accuracy', 'r', (mark?.accuracyPx ?? 0).toFixed(1));
  set('mark', 'visibility', mark ? 'visible' : 'hidden');
  if (mark) {
    set('mark', 'transform', `translate(${mark.x.toFixed(1)},${mark.y.toFixed(1)})`);
    set('glyph', 'transform', `rotate(${mark.turnDegrees.toFixed(1)})`);
  }
  for (const [index, label] of drawing.querySelectorAll('text').entries()) {
    const { x, y, text } = picture?.ringLabels[index] ?? { x: 0, y: 0, text: '' };
    if (label.textContent !== text) label.textContent = text;
    write(label, 'x', x.toFixed(1));
    write(label, 'y', y.toFixed(1));
  }
  const step = picture?.ringStep;
  drawing.dataset.rings = step ? `${step.stepNm}×${step.count}` : 'none';
}
