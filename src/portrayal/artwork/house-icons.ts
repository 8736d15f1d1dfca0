// Colours are those of the house palette, which dims them for dusk, night and e-paper.
const INK = '#101418';
const WHITE = '#F8FAFC';
const RED = '#E5484D';
const YELLOW = '#FFC805';
const MAGENTA = '#D671C1';

/** Side of an icon; its middle lies on the charted position unless the chart shifts the icon. */
const SIDE = 40;

/** The ground under an upright mark; floating marks lean, and are round below. */
const GROUND = 'M6 32H34V36H6Z';

/** The drawings of the house family and the patterns of the world, by name. */
export const HOUSE_ICON_SVGS: Readonly<Record<string, string>> = {
  'buoy-can': tinted('M6 31L11.5 6H34.5L29 31Q17.5 37 6 31Z'),
  'buoy-conical': tinted('M6 31Q8 13 24.5 4Q34 16 34 31Q20 37 6 31Z'),
  'buoy-spherical': tinted('M20 6A14 14 0 1 1 19.99 6Z'),
  'buoy-pillar': tinted('M6 30L15.5 19.5L19 4H27L25.5 19.5L33 30Q19.5 37 6 30Z'),
  'buoy-spar': tinted('M15 30L20.5 4H27.5L22 30L28 31Q25 36 18.5 36Q12 36 9 31Z'),
  'buoy-barrel': tinted('M8 12Q20 8 32 12Q36 21 32 30Q20 34 8 30Q4 21 8 12Z'),
  'buoy-super': tinted('M4 29L10.5 16H18V4H22V16H29.5L36 29Q20 38 4 29Z'),
  'beacon-generic': tinted(`M15 5H25V33H15Z${GROUND}`),
  'beacon-tower': tinted(`M14 5H26L31 33H9Z${GROUND}`),
  'beacon-lattice': tinted(
    `M12 4H28V8H12ZM13.5 7H17L11 33H7ZM23 7H26.5L33 33H29ZM14 9L17 8L32 32H28ZM23 8L26 9L12 32H8Z${GROUND}`,
  ),
  'beacon-stake': tinted('M17.5 4H22.5V33H17.5ZM11 32H29V36H11Z'),
  'beacon-cairn': tinted(
    'M20 5A7.5 7.5 0 0 1 26 17A8.5 8.5 0 0 1 34 31V36H6V31A8.5 8.5 0 0 1 14 17A7.5 7.5 0 0 1 20 5Z',
  ),
  // The chart shifts the flare by 14 to the lower right, so that the light stands at 18, 18.
  'light-flare': tinted('M24 24L51 37A9.5 9.5 0 0 1 37 51Z', 64),
  lightship: tinted('M3 20Q20 27 37 20L32 35H8ZM18 25V12H22V25ZM20 3L26 9.5L20 16L14 9.5Z'),
  // The chart lifts daymarks by 20, onto the top of the beacon that carries them.
  'daymark-triangle': tinted('M20 4L31.5 24H8.5Z'),
  'daymark-triangle-down': tinted('M8.5 4H31.5L20 24Z'),
  'daymark-square': tinted('M11 5H29V23H11Z'),
  'daymark-rhombus': tinted('M20 4L31 14.5L20 25L9 14.5Z'),

  'cardinal-n': cones('up', 'up'),
  'cardinal-e': cones('up', 'down'),
  'cardinal-s': cones('down', 'down'),
  'cardinal-w': cones('down', 'up'),
  'isolated-danger': icon(SIDE, [
    outlined('M20 4A7 7 0 1 1 19.99 4ZM20 22A7 7 0 1 1 19.99 22Z', INK, RED),
  ]),
  'safe-water': icon(SIDE, [
    `<circle cx="20" cy="20" r="14" fill="${WHITE}"/>`,
    `<path d="M15 7V33A14 14 0 0 1 15 7ZM25 7A14 14 0 0 1 25 33Z" fill="${RED}"/>`,
    `<circle cx="20" cy="20" r="14" fill="none" stroke="${INK}" stroke-width="2"/>`,
  ]),
  'badge-sound': badge('M8 11H11L15 7.5V18.5L11 15H8ZM17.5 10Q19 13 17.5 16'),
  'badge-radar': badge('M9 17H9.01M9 12.5A4.5 4.5 0 0 1 13.5 17M9 8A9 9 0 0 1 18 17'),

  'hatch-nocoverage': pattern(16, 'M-4 4L4 -4M0 16L16 0M12 20L20 12', '#8C9BA5', 1),
  'hatch-uncharted': pattern(12, 'M-3 3L3 -3M0 12L12 0M9 15L15 9', '#5B7383', 1),
  'eink-dots': crisp(16, 'M3 4H5M11 12H13', 2),
  'eink-hatch': crisp(8, 'M-2 2L2 -2M0 8L8 0M6 10L10 6', 1),
  'eink-danger': crisp(8, 'M0 0L8 8M0 8L8 0', 1),
};

/**
 * The renderer tints these icons and draws their halo by a field of distances: three quarters
 * opaque at the edge, and an eighth less with each pixel from it.
 */
function tinted(outline: string, side = SIDE): string {
  let opacity = 0;
  const around = Array.from({ length: 10 }, (_, step) => {
    const reach = 5 - step / 2;
    const wanted = 0.75 - (reach - 0.25) / 8;
    const added = (wanted - opacity) / (1 - opacity);
    opacity = wanted;
    return `<path d="${outline}" fill="none" stroke="#000000" stroke-width="${2 * reach}" stroke-opacity="${added.toFixed(3)}" stroke-linejoin="round"/>`;
  });
  return icon(side, [...around, `<path d="${outline}" fill="#000000"/>`]);
}

/** Two black cones, edged in yellow. */
function cones(upper: 'up' | 'down', lower: 'up' | 'down'): string {
  const cone = (top: number, points: 'up' | 'down') =>
    points === 'up' ? `M20 ${top}L30 ${top + 13}H10Z` : `M10 ${top}H30L20 ${top + 13}Z`;
  return icon(SIDE, [outlined(cone(4.5, upper) + cone(22.5, lower), INK, YELLOW)]);
}

function outlined(outline: string, colour: string, edge: string): string {
  return `<path d="${outline}" fill="${colour}" stroke="${edge}" stroke-width="4" stroke-linejoin="round" paint-order="stroke"/>`;
}

/** A round badge beside the mark that sounds or answers radar. */
function badge(sign: string): string {
  return icon(26, [
    `<circle cx="13" cy="13" r="11" fill="${WHITE}" stroke="${MAGENTA}" stroke-width="3"/>`,
    `<path d="${sign}" fill="none" stroke="${INK}" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"/>`,
  ]);
}

/** A square that continues on all sides. */
function pattern(side: number, lines: string, colour: string, pen: number, form = ''): string {
  return icon(side, [
    `<path d="${lines}" fill="none" stroke="${colour}" stroke-width="${pen}"${form}/>`,
  ]);
}

/** E-paper has four greys: soft edges would only blur it. */
function crisp(side: number, lines: string, pen: number): string {
  return pattern(side, lines, '#000000', pen, ' shape-rendering="crispEdges"');
}

function icon(side: number, elements: readonly string[]): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}" viewBox="0 0 ${side} ${side}">${elements.join('')}</svg>`;
}
