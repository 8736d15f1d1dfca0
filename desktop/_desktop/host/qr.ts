import type { QrMatrix } from '../../src/host-mode/hub-connect.ts';

/** The width of the empty border that a camera needs to find the code, in modules. */
const QUIET_ZONE = 4;
const SVG = 'http://www.w3.org/2000/svg';

/** Dark on white whatever the window's colours are: cameras read nothing else for sure. */
export function drawQr(area: HTMLElement, qr: QrMatrix | null, label: string): void {
  area.replaceChildren();
  if (!qr) return;
  const side = qr.size + 2 * QUIET_ZONE;
  const picture = shape('svg', {
    viewBox: `0 0 ${side} ${side}`,
    'shape-rendering': 'crispEdges',
    role: 'img',
    'aria-label': label,
  });
  const modules = qr.dark.flatMap((row, y) =>
    row.flatMap((isDark, x) => (isDark ? [`M${x + QUIET_ZONE} ${y + QUIET_ZONE}h1v1h-1z`] : [])),
  );
  picture.append(
    shape('rect', { width: `${side}`, height: `${side}`, fill: '#fff' }),
    shape('path', { d: modules.join(''), fill: '#000' }),
  );
  area.append(picture);
}

function shape(name: string, attributes: Record<string, string>): SVGElement {
  const element = document.createElementNS(SVG, name);
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value);
  return element;
}
