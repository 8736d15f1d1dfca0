/**
 * Draws the icons and the site's share card into the folder of static files:
 * `node --import tsx scripts/draw-site-artwork.ts`. Run it again when the mark changes, and change
 * the date in the icons' addresses in `index.html` with it.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Geometry, Position } from 'geojson';
import { launchBrowser } from '../e2e/support/browser.ts';
import type { SampleFeature } from '../sample-harbour/atlas.ts';
import { drawSampleCharts } from '../sample-harbour/index.ts';
import { S52_COLOUR_TABLES } from '../src/site/portrayal/catalogue/colour-tables.ts';

const FOLDER = join(import.meta.dirname, '..', 'public-mirl');
const GROUND = '#0b1116';
const MARK = 'M0 0h939Q640 420 0 742ZM939 1266H0Q299 846 939 524Z';
const TABLE = S52_COLOUR_TABLES.DAY;

/** Share cards of pages whose subject is a sentence. */
const WORD_CARDS = [
  [
    'og-trust',
    'Every cell comes from the office that issued it.',
    'US5BOSBE · ED4/UPD1 · issued 2025-05-15',
  ],
  [
    'og-data-sources',
    'Every dataset, and where it came from.',
    'Chart data © NOAA Office of Coast Survey',
  ],
] as const;

const mark = (style: string, attributes = '') =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-163 0 1266 1266" ${attributes}>${style}<path d="${MARK}"/></svg>\n`;

const put = (name: string, content: string | Buffer) => writeFileSync(join(FOLDER, name), content);

const browser = await launchBrowser();

async function draw(html: string, width: number, height: number, type: 'png' | 'jpeg' = 'png') {
  const page = await browser.newPage({ viewport: { width, height } });
  await page.setContent(`<style>body{margin:0;background:${GROUND}}</style>${html}`);
  const image = await page.screenshot({ type, ...(type === 'jpeg' && { quality: 88 }) });
  await page.close();
  return image;
}

const tile = (size: number) =>
  draw(
    mark('', `fill="#fff" style="display:block;width:60%;margin:20%" width="${size}"`),
    size,
    size,
  );

put('zavo-mark.svg', mark('', 'fill="#fff"'));
put(
  'favicon.svg',
  mark('<style>path{fill:#0b1116}@media(prefers-color-scheme:dark){path{fill:#fff}}</style>'),
);
put('favicon.png', await tile(960));
put('apple-touch-icon.png', await tile(180));
// The desktop application's own, for the menus of the system.
put('../desktop/dudariva.png', await tile(512));
put('favicon.ico', icon(await tile(48), 48));
const card = shareCard();
put('og/og-default.jpg', await draw(card, 1200, 630, 'jpeg'));
put('og/og-default.png', await draw(card, 1200, 630));
for (const [name, headline, line] of WORD_CARDS) {
  put(`og/${name}.png`, await draw(wordCard(headline, line), 1200, 630));
}
await browser.close();

/** An icon file that holds one PNG picture. */
function icon(png: Buffer, size: number): Buffer {
  const head = Buffer.alloc(22);
  head.writeUInt16LE(1, 2);
  head.writeUInt16LE(1, 4);
  head.writeUInt8(size, 6);
  head.writeUInt8(size, 7);
  head.writeUInt16LE(1, 10);
  head.writeUInt16LE(32, 12);
  head.writeUInt32LE(png.length, 14);
  head.writeUInt32LE(head.length, 18);
  return Buffer.concat([head, png]);
}

function wordCard(headline: string, line: string): string {
  const logo = mark('', 'fill="#fff" style="height:84px;align-self:flex-start;margin-left:-11px"');
  return `
<div style="box-sizing:border-box;width:1200px;height:630px;padding:72px;display:flex;flex-direction:column;color:#fff;font:650 76px/1.12 system-ui,sans-serif;letter-spacing:-.02em">${logo}
<div style="margin-top:auto;max-width:980px;text-wrap:balance">${headline}</div>
<div style="margin-top:40px;padding-top:28px;border-top:2px solid #25323b;color:#79c3ea;font:28px ui-monospace,monospace;letter-spacing:0">${line}</div></div>`;
}

/** The sample harbour on four devices, under the headline. */
function shareCard(): string {
  const chart = harbour();
  const device = (style: string, shift: string) =>
    `<div style="position:absolute;overflow:hidden;box-sizing:border-box;border:9px solid #1d2830;background:#1d2830;box-shadow:0 24px 60px #000a;${style}"><svg viewBox="${shift}" preserveAspectRatio="xMidYMid slice" style="width:100%;height:100%;border-radius:inherit;display:block"><use href="#chart"/></svg></div>`;
  return `
<svg width="0" height="0" style="position:absolute"><defs><g id="chart">${chart}</g></defs></svg>
<div style="position:absolute;left:64px;top:52px;color:#fff;font:650 58px/1.1 system-ui,sans-serif;letter-spacing:-.02em">Better maritime navigation.</div>
<div style="position:absolute;left:67px;top:128px;color:#9db0bc;font:24px system-ui,sans-serif">DUDAriva · official charts on every device you sail with</div>
${device('left:560px;top:190px;width:580px;height:372px;border-radius:14px', '350 400 330 210')}
<div style="position:absolute;left:520px;top:560px;width:660px;height:16px;border-radius:0 0 16px 16px;background:#2c3a44"></div>
${device('left:64px;top:226px;width:420px;height:292px;border-top-width:30px;border-radius:12px', '455 400 250 155')}
${device('left:330px;top:300px;width:330px;height:250px;border-width:13px;border-radius:22px', '395 440 150 112')}
${device('left:208px;top:330px;width:142px;height:270px;border-radius:24px', '478 430 70 134')}`;
}

/** A simple picture of the harbour cell: depth areas, coast, contours, soundings and buoys. */
function harbour(): string {
  const features = [...drawSampleCharts().files().values()]
    .flat()
    .filter((feature) => /^..[45]/.test(String(feature.properties._cell_id)));
  const of = (...classes: string[]) =>
    features.filter((feature) => classes.includes(feature.class));
  const { west, north, scale } = frameOf(of('DEPARE'));
  const place = ([lon = 0, lat = 0]: Position) =>
    `${((lon - west) * scale * 0.74).toFixed(1)} ${((north - lat) * scale).toFixed(1)}`;
  const path = (geometry: Geometry) =>
    linesOf(geometry)
      .map((line) => `M${line.map(place)}`)
      .join('');
  const drawn = (list: SampleFeature[], look: (feature: SampleFeature) => string) =>
    list.map((feature) => `<path d="${path(feature.geometry)}" ${look(feature)}/>`).join('');
  const shade = ({ properties: { DRVAL1 } }: SampleFeature) => {
    const depth = Number(DRVAL1);
    if (depth < 0) return TABLE.DEPIT;
    return (
      [TABLE.DEPVS, TABLE.DEPMS, TABLE.DEPMD][[2, 5, 10].findIndex((to) => depth < to)] ??
      TABLE.DEPDW
    );
  };
  const buoys = of('BOYLAT').map(({ geometry, properties }) => {
    if (geometry.type !== 'Point') return '';
    const [x, y] = place(geometry.coordinates).split(' ');
    const colour = String(properties.COLOUR).includes('3') ? TABLE.LITRD : TABLE.LITGN;
    return `<path d="M${x} ${y}l-2-4h4z" fill="${colour}" stroke="#000" stroke-width=".4"/>`;
  });
  const soundings = of('SOUNDG').map(({ geometry, properties }, index) => {
    if (geometry.type !== 'Point' || index % 2) return '';
    const [x, y] = place(geometry.coordinates).split(' ');
    return `<text x="${x}" y="${y}">${Math.trunc(Number(properties.depth))}</text>`;
  });
  return [
    drawn(of('DEPARE', 'DRGARE'), (feature) => `fill="${shade(feature)}"`),
    drawn(of('DEPCNT'), () => `fill="none" stroke="${TABLE.CHGRF}" stroke-width=".5"`),
    drawn(of('LNDARE'), () => `fill="${TABLE.LANDA}"`),
    drawn(of('COALNE', 'SLCONS'), () => 'fill="none" stroke="#000" stroke-width=".6"'),
    `<g font-family="sans-serif" font-size="3.6" fill="#333" text-anchor="middle">${soundings.join('')}</g>`,
    ...buoys,
  ].join('');
}

function frameOf(features: SampleFeature[]) {
  const places = features.flatMap(({ geometry }) => linesOf(geometry).flat());
  const lons = places.map(([lon = 0]) => lon);
  const lats = places.map(([, lat = 0]) => lat);
  const least = (values: number[]) => values.reduce((a, b) => Math.min(a, b));
  const most = (values: number[]) => values.reduce((a, b) => Math.max(a, b));
  return { west: least(lons), north: most(lats), scale: 1000 / (most(lats) - least(lats)) };
}

function linesOf(geometry: Geometry): Position[][] {
  switch (geometry.type) {
    case 'LineString':
      return [geometry.coordinates];
    case 'Polygon':
    case 'MultiLineString':
      return geometry.coordinates;
    case 'MultiPolygon':
      return geometry.coordinates.flat();
    default:
      return [];
  }
}
