/** Smooth noise; the same place always gives the same value. */

const SEED = 20_240_607;

const GRADIENTS = Array.from({ length: 256 }, (_, i) => {
  const angle = (scramble(i * 7919 + SEED) / 2 ** 32) * 2 * Math.PI;
  return [Math.cos(angle), Math.sin(angle)] as const;
});
const GRADIENT_X = Float64Array.from(GRADIENTS, ([x]) => x);
const GRADIENT_Y = Float64Array.from(GRADIENTS, ([, y]) => y);

/** Gradient noise in about −1..1, with features about one unit apart. */
export function noise(x: number, y: number): number {
  const x0 = Math.floor(x);
  const y0 = Math.floor(y);
  const fx = x - x0;
  const fy = y - y0;
  const u = fx * fx * fx * (fx * (fx * 6 - 15) + 10);
  const v = fy * fy * fy * (fy * (fy * 6 - 15) + 10);
  const a = corner(x0, y0, fx, fy);
  const b = corner(x0 + 1, y0, fx - 1, fy);
  const c = corner(x0, y0 + 1, fx, fy - 1);
  const d = corner(x0 + 1, y0 + 1, fx - 1, fy - 1);
  const near = a + (b - a) * u;
  return 1.5 * (near + (c + (d - c) * u - near) * v);
}

/**
 * Noise summed over octaves from `wavelength` (metres) downwards, each half as long and `gain` times
 * as strong. Octaves shorter than `detail` are left out, so that a coarse grid sees no false ripples.
 */
export function ripples(
  x: number,
  y: number,
  wavelength: number,
  shortest: number,
  gain: number,
  detail: number,
): number {
  const least = Math.max(shortest, detail * 2);
  let sum = 0;
  let strength = 1;
  let shift = 17.3;
  let east = x / wavelength;
  let north = y / wavelength;
  for (let length = wavelength; length >= least; length /= 2) {
    sum += strength * noise(east + shift, north - shift);
    strength *= gain;
    shift += 31.7;
    /** Each octave is turned, or the grid under the noise would show. */
    const turned = 1.6 * east - 1.2 * north;
    north = 1.2 * east + 1.6 * north;
    east = turned;
  }
  return sum;
}

/** A repeatable number in 0..1 for a pair of whole numbers. */
export function chance(i: number, j: number, salt = 0): number {
  return scramble(i * 73_856_093 + j * 19_349_663 + salt * 83_492_791 + SEED) / 2 ** 32;
}

function corner(i: number, j: number, dx: number, dy: number): number {
  const pick = scramble(i * 374_761_393 + j * 668_265_263) & 255;
  return GRADIENT_X[pick]! * dx + GRADIENT_Y[pick]! * dy;
}

function scramble(value: number): number {
  let h = value | 0;
  h = Math.imul(h ^ (h >>> 15), 0x2c1b3c6d);
  h = Math.imul(h ^ (h >>> 12), 0x297a2d39);
  return (h ^ (h >>> 15)) >>> 0;
}
