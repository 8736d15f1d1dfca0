/**
 * Draws the icons into the folder of static files:
 * `node --import tsx scripts/draw-site-artwork.ts`. Run it again when the mark changes, and change
 * the date in the icons' addresses in `index.html` with it.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { launchBrowser } from '../e2e/support/browser.ts';

const FOLDER = join(import.meta.dirname, '..', 'public-mirl');
const GROUND = '#0b1116';
const MARK = 'M0 0h939Q640 420 0 742ZM939 1266H0Q299 846 939 524Z';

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

async function draw(html: string, width: number, height: number) {
  const page = await browser.newPage({ viewport: { width, height } });
  await page.setContent(`<style>body{margin:0;background:${GROUND}}</style>${html}`);
  const image = await page.screenshot();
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
