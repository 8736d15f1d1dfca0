/** A point in millimetres, x to the right and y down. */
export type Point = readonly [x: number, y: number];

/** One step of a path, in absolute coordinates. */
export interface Step {
  command: 'M' | 'L' | 'C' | 'Q' | 'A' | 'Z';
  numbers: readonly number[];
}

/** How millimetres of a drawing become numbers of the finished picture. */
export interface Placing {
  x(mm: number): string;
  y(mm: number): string;
  length(mm: number): string;
}

/** Numbers that each command takes; H and V are read as L. */
const ARGUMENTS: Readonly<Record<string, number>> = { M: 2, L: 2, H: 1, V: 1, C: 6, Q: 4, A: 7 };

/** Fine enough that a curve's extreme point is missed by less than a thousandth of its size. */
const CURVE_SAMPLES = 48;

/** Reads SVG path text; commands M L H V C Q A Z, absolute or relative, one letter each time. */
export function readPath(text: string): Step[] {
  const words = text.match(/[a-zA-Z]|-?(?:\d+\.?\d*|\.\d+)/g) ?? [];
  const steps: Step[] = [];
  let [x, y] = [0, 0];
  let start: Point = [0, 0];
  let letter = '';
  for (let at = 0; at < words.length; ) {
    if (/[a-zA-Z]/.test(words[at]!)) letter = words[at++]!;
    const command = letter.toUpperCase();
    if (command === 'Z') {
      steps.push({ command, numbers: [] });
      [x, y] = start;
      continue;
    }
    const count = ARGUMENTS[command];
    const numbers = words.slice(at, at + (count ?? 0)).map(Number);
    if (!count || numbers.length < count || numbers.some(Number.isNaN)) {
      throw new Error(`Symbol drawing: "${text}" cannot be read at "${letter}"`);
    }
    at += count;
    const [fromX, fromY] = letter === command ? [0, 0] : [x, y];
    if (command === 'H') steps.push({ command: 'L', numbers: [numbers[0]! + fromX, y] });
    else if (command === 'V') steps.push({ command: 'L', numbers: [x, numbers[0]! + fromY] });
    else if (command === 'A') {
      const [rx, ry, turn, large, sweep, endX, endY] = numbers as Seven;
      steps.push({ command, numbers: [rx, ry, turn, large, sweep, endX + fromX, endY + fromY] });
    } else {
      steps.push({
        command: command as Step['command'],
        numbers: numbers.map((value, index) => value + (index % 2 ? fromY : fromX)),
      });
    }
    [x, y] = steps.at(-1)!.numbers.slice(-2) as [number, number];
    if (command === 'M') {
      start = [x, y];
      letter = letter === 'M' ? 'L' : 'l';
    }
  }
  return steps;
}

type Seven = [number, number, number, number, number, number, number];

/** Points along the path, close enough together to tell its bounds. */
export function pathPoints(steps: readonly Step[]): Point[] {
  const points: Point[] = [];
  let from: Point = [0, 0];
  for (const { command, numbers } of steps) {
    if (command === 'Z') continue;
    const to = numbers.slice(-2) as unknown as Point;
    if (command === 'A') points.push(...arcPoints(from, numbers as Seven));
    else if (command === 'C' || command === 'Q') {
      const controls: Point[] = [from];
      for (let at = 0; at < numbers.length; at += 2) {
        controls.push([numbers[at]!, numbers[at + 1]!]);
      }
      for (let n = 1; n < CURVE_SAMPLES; n++) points.push(bezierPoint(controls, n / CURVE_SAMPLES));
    }
    points.push(to);
    from = to;
  }
  return points;
}

export function writePath(steps: readonly Step[], { x, y, length }: Placing): string {
  return steps
    .map(({ command, numbers }) => {
      if (command === 'A') {
        const [rx, ry, turn, large, sweep, endX, endY] = numbers as Seven;
        return `A${length(rx)} ${length(ry)} ${turn} ${large} ${sweep} ${x(endX)} ${y(endY)}`;
      }
      return command + numbers.map((mm, index) => (index % 2 ? y(mm) : x(mm))).join(' ');
    })
    .join('');
}

/** De Casteljau's construction, for curves of any degree. */
function bezierPoint(controls: readonly Point[], t: number): Point {
  if (controls.length === 1) return controls[0]!;
  const between = controls
    .slice(1)
    .map(
      ([x, y], n): Point => [controls[n]![0] * (1 - t) + x * t, controls[n]![1] * (1 - t) + y * t],
    );
  return bezierPoint(between, t);
}

function arcPoints([fromX, fromY]: Point, numbers: Seven): Point[] {
  const [rx, ry, turn, large, sweep, toX, toY] = numbers;
  if (turn !== 0) throw new Error('Symbol drawing: an arc of a turned ellipse is not supported');
  // In a frame where the ellipse is the unit circle, the centre lies beside the chord's middle.
  const [ax, ay, bx, by] = [fromX / rx, fromY / ry, toX / rx, toY / ry];
  const half = Math.hypot(bx - ax, by - ay) / 2;
  const away = half >= 1 ? 0 : Math.sqrt(1 - half * half) * (large === sweep ? -1 : 1);
  const radius = Math.max(1, half);
  const centreX = (ax + bx) / 2 - ((by - ay) / (2 * half)) * away;
  const centreY = (ay + by) / 2 + ((bx - ax) / (2 * half)) * away;
  const begin = Math.atan2(ay - centreY, ax - centreX);
  let angle = Math.atan2(by - centreY, bx - centreX) - begin;
  if (sweep && angle < 0) angle += 2 * Math.PI;
  if (!sweep && angle > 0) angle -= 2 * Math.PI;
  return Array.from({ length: CURVE_SAMPLES - 1 }, (_, n): Point => {
    const at = begin + (angle * (n + 1)) / CURVE_SAMPLES;
    return [(centreX + radius * Math.cos(at)) * rx, (centreY + radius * Math.sin(at)) * ry];
  });
}
