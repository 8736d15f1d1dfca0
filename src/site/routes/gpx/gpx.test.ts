// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { beforeEach, describe, expect, it } from 'vitest';
import {
  createLocalWaypoint,
  deleteLocalWaypoint,
  listLocalWaypoints,
} from '../../marks/waypoint-actions.ts';
import { webPlatform as platform } from '../../storage/platform.ts';
import { exportGpx, importGpx } from '../gpx-files.ts';
import { createLocalRoute, listLocalRoutes } from '../route-actions.ts';
import { failureText, importNotes } from './gpx-words.ts';
import { type GpxReading, MAX_BYTES, parseGpx } from './parse.ts';
import { commitImport, planImport } from './transfer.ts';
import { gpxFilename, writeGpx } from './write.ts';

const gpx = (content: string) => `<?xml version="1.0"?><gpx version="1.1">${content}</gpx>`;

function read(text: string): GpxReading {
  const answer = parseGpx(text);
  if (!answer.ok) throw new Error(answer.failure.kind);
  return answer.reading;
}
const point = (tag: string, lat: number | string, lon: number | string, content = '') =>
  `<${tag} lat="${lat}" lon="${lon}">${content}</${tag}>`;

describe('reading a file', () => {
  it.each([
    ['\uFEFF \n', { kind: 'empty' }],
    ['é'.repeat(MAX_BYTES / 2 + 1), { kind: 'too-large', bytes: MAX_BYTES + 2 }],
    ['<!doctype gpx [<!entity a "b">]><gpx/>', { kind: 'unreasonable' }],
    ['<gpx><wpt></gpx>', { kind: 'not-xml' }],
    ['<kml/>', { kind: 'not-gpx', rootName: 'kml' }],
  ])('refuses what is no GPX file it can take', (text, failure) => {
    expect(parseGpx(text)).toMatchObject({ ok: false, failure });
  });

  it('takes points as other programs write them', () => {
    const { waypoints } = read(
      `<x:GPX xmlns:x="a">${[
        point('wpt', '+5', '.5', '<name>A &amp; B</name><cmt>c</cmt><desc>d</desc><sym>Flag</sym>'),
        point('wpt', '5.', '5e1', '<cmt> c </cmt><desc>d</desc>'),
        point('wpt', -90, 180, '<desc>d</desc>'),
        point('wpt', 1, 1, '<name>n</name><cmt>c</cmt><desc>n</desc>'),
        point('wpt', 1, 1, '<name>n</name><cmt>n</cmt><desc>n</desc>'),
      ].join('')}</x:GPX>`,
    );
    expect(waypoints).toEqual([
      { name: 'A & B', lat: 5, lon: 0.5, note: 'd', hadSymbol: true },
      { name: 'c', lat: 5, lon: 50, note: 'd', hadSymbol: false },
      { name: 'd', lat: -90, lon: 180, note: null, hadSymbol: false },
      { name: 'n', lat: 1, lon: 1, note: 'c', hadSymbol: false },
      { name: 'n', lat: 1, lon: 1, note: null, hadSymbol: false },
    ]);
  });

  const schema = 'xmlns="http://www.topografix.com/GPX/1/1"';
  it.each([
    [
      'a handheld receiver, with the turns of the road inside each route point',
      `<gpx ${schema} xmlns:x="http://example.com/x/v3" version="1.1"><metadata><link href="http://example.com"><text>w</text></link><bounds minlat="1" minlon="1" maxlat="3" maxlon="3"/></metadata>
       <wpt lat="1" lon="2"><ele>0.1</ele><time>2020-01-01T00:00:00Z</time><name>Quay</name><sym>Anchor</sym><extensions><x:WaypointExtension><x:Depth>4</x:Depth></x:WaypointExtension></extensions></wpt>
       <rte><name>Out</name><extensions><x:RouteExtension><x:IsAutoNamed>true</x:IsAutoNamed></x:RouteExtension></extensions><rtept lat="1" lon="2"><name>Quay</name><extensions><x:RoutePointExtension><x:rpt lat="1.1" lon="2.1"/><x:rpt lat="1.2" lon="2.2"/></x:RoutePointExtension></extensions></rtept><rtept lat="2" lon="3"><name>Sea</name></rtept></rte></gpx>`,
    ],
    [
      'an old converter, in version 1.0',
      `<?xml version="1.0" encoding="UTF-8"?>\n<gpx version="1.0" creator="c" xmlns="http://www.topografix.com/GPX/1/0"><time>2009-01-01T00:00:00Z</time><bounds minlat="1" minlon="2" maxlat="2" maxlon="3"/>\n<wpt lat="1.000000000" lon="2.000000000"><ele>0.000000</ele><name>Quay</name><cmt>Quay</cmt><desc>Quay</desc><url>http://example.com</url></wpt><rte><name>Out</name><number>1</number><rtept lat="1.000000000" lon="2.000000000"><name>Quay</name></rtept><rtept lat="2.0" lon="3.0"><name>Sea</name></rtept></rte></gpx>`,
    ],
    [
      'a plotter, with its own marks in every element',
      `<?xml version="1.0"?><gpx version="1.1" creator="p" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance" ${schema} xmlns:p="http://example.com/p"><wpt lat="1" lon="2"><time>2021-05-05T05:05:05Z</time><name>Quay</name><sym>diamond</sym><type>WPT</type><extensions><p:guid>1</p:guid><p:viz>1</p:viz></extensions></wpt><rte><name>Out</name><extensions><p:start/><p:end/></extensions><rtept lat="1" lon="2"><name>Quay</name><type>WPT</type></rtept><rtept lat="2" lon="3"><name>Sea</name><type>WPT</type></rtept></rte></gpx>`,
    ],
  ])('reads the whole file of %s', (_, text) => {
    const reading = read(text);
    expect(reading).toMatchObject({
      waypoints: [{ name: 'Quay', lat: 1, lon: 2 }],
      rejectedWaypoints: [],
      rejectedRoutes: [],
    });
    expect(reading.routes).toMatchObject([
      { name: 'Out', points: [{ name: 'Quay' }, { name: 'Sea', lat: 2, lon: 3 }] },
    ]);
    expect(reading.routes[0]?.points).toHaveLength(2);
  });

  it.each([
    ['<wpt/>', 'it has no position'],
    ['<wpt lat="5"/>', 'it is missing half its position'],
    [point('wpt', '', 5), 'not a number VEVErer can read (lat "", lon "5")'],
    [point('wpt', '0x10', 5), 'not a number'],
    [point('wpt', 91, -180.5), 'off the planet (91, -180.5)'],
  ])('says why it refuses %s', (mark, detail) => {
    expect(read(gpx(mark)).rejectedWaypoints[0]?.detail).toContain(detail);
  });

  it('takes a route whole or not at all, and leaves tracks behind', () => {
    const long = point('rtept', 1, 1, '<ele>0</ele>').repeat(101);
    const track = `<trkseg>${'<trkpt lat="1" lon="1"/>'.repeat(500)}</trkseg>`;
    const reading = read(
      gpx(`<rte><name>Long</name>${long}</rte><rte>${point('rtept', 1, 1)}${point('rtept', 99, 1)}</rte>
        <rte/><trk>${track}${track}</trk>`),
    );
    expect(reading.routes).toEqual([]);
    expect(reading.rejectedRoutes).toMatchObject([
      { name: 'Long', reason: { kind: 'too-many-points', count: 101, max: 100 } },
      { reason: { kind: 'bad-point', point: { index: 1 } } },
      { reason: { kind: 'no-points' } },
    ]);
    expect(reading.notes).toEqual([
      { kind: 'tracks-not-imported', trackCount: 1, pointCount: 1000 },
      { kind: 'elevations-dropped', count: 101 },
    ]);
  });
});

describe('importing', () => {
  beforeEach(async () => {
    await platform.records.clear('waypoint');
    await platform.records.clear('route');
  });

  it('reuses marks at the same place under the same name, and names what has none', () => {
    const names = ['B', '', 'C'].map((name) => point('rtept', 1, 1, `<name>${name}</name>`));
    const plan = planImport(
      read(
        gpx(
          `${point('wpt', 1, 1, '<name>A</name>')}${point('wpt', 1, 1, '<name>B</name>')}${point('wpt', 2, 2)}
           <rte>${names.join('')}</rte>`,
        ),
      ),
    );
    expect(plan.marks.map(({ name }) => name)).toEqual(['A', 'B', 'Imported mark 3', 'C']);
    const [a, b, , c] = plan.marks.map(({ id }) => id);
    expect(plan.routes).toEqual([{ name: 'Imported route 1', markIds: [b, a, c] }]);
    expect([plan.marksReused, plan.marksAddedForRoutes]).toEqual([2, 1]);
  });

  it('keeps a route only when all its marks are kept', async () => {
    const tooLong = `<name>Reef</name><desc>${'x'.repeat(600)}</desc>`;
    const plan = planImport(
      read(
        gpx(`<rte><name>Run</name>${point('rtept', 1, 1, tooLong)}</rte>
          <rte><name>Home</name>${point('rtept', 2, 2, '<name>Pier</name>')}</rte>`),
      ),
    );
    const outcome = await commitImport(platform, 'ann', plan, 5_000);
    expect(outcome).toMatchObject({
      marksWritten: 1,
      routesWritten: 1,
      failures: ['Reef: note-too-long', 'Run: 1 of its marks did not save'],
    });
    expect(importNotes(plan, outcome)[0]).toBe('Could not save Reef: note-too-long.');
    expect(await listLocalRoutes(platform, 'ann')).toMatchObject([{ name: 'Home' }]);
  });
});

it('comes back the same from a file of its own', async () => {
  const marks = [
    { id: 'a', name: 'Quay & "Pier" <1>', lat: 59.3293, lon: 18.0686, note: "it's\ndeep" },
    { id: 'b', name: 'Sea\u0000 ⛵', lat: -0.00000001, lon: 100, note: null },
  ];
  const [quay, sea] = marks;
  const text = writeGpx({
    title: 'Run',
    routes: [{ name: 'Run', points: [quay!, sea!, quay!] }],
    now: Date.UTC(2026, 2, 1, 9, 30),
  });
  expect(text.match(/<wpt/g)).toHaveLength(2);
  expect(text).toContain('<time>2026-03-01T09:30:00.000Z</time>');
  expect(text).toContain('lat="-0.0" lon="100.0"');
  const edge = { id: 'c', name: 'Date line', lat: 0, lon: 180 };
  expect(writeGpx({ waypoints: [edge] })).toContain('lat="0.0" lon="-180.0"');
  const plan = planImport(read(text));
  await commitImport(platform, 'bea', plan);
  const [route] = await listLocalRoutes(platform, 'bea');
  const kept = new Map((await listLocalWaypoints(platform, 'bea')).map((mark) => [mark.id, mark]));
  expect(route?.waypointIds.map((id) => kept.get(id))).toMatchObject([
    { name: quay?.name, note: quay?.note, lat: 59.3293, lon: 18.0686 },
    { name: 'Sea ⛵' },
    { name: quay?.name },
  ]);
});

it('doubles nothing when a file of its own is read again, also by way of a converter', async () => {
  const add = async (name: string, lat: number, note: string | null = null) => {
    const answer = await createLocalWaypoint(platform, 'cat', {
      name,
      lat,
      lon: -71.12345678,
      note,
    });
    return answer.ok ? answer.record.id : '';
  };
  const [quay, reef] = [
    await add('Quay', 42.1234567891, 'Mind\nthe step'),
    // As an earlier release took it from a converter's file.
    await add('Reef', 42.2, 'Reef'),
  ];
  const made = await createLocalRoute(platform, 'cat', {
    name: 'Run',
    waypointIds: [quay, reef, quay],
  });
  const file = await exportGpx(platform, 'cat', made.ok ? made.record.id : '');
  const text = file.ok ? file.text : '';
  const again = async (given = text) => (await importGpx(platform, 'cat', given)).lines.slice(0, 2);
  const converted = text.replace(
    /<name>(Quay|Reef)<.name>(?=\s*<.wpt)/g,
    '$&<cmt>$1</cmt><desc>$1</desc>',
  );
  const withoutNotes = text.replaceAll(/<desc>(Mind|Reef)[^<]*<.desc>/g, '');
  const rounded = text.replace(/\d+\.\d+(?=")/g, (degrees) => Number(degrees).toFixed(5));
  const withoutSome = text.replaceAll(/<desc>Reef<.desc>/g, '');
  for (const file of [text, converted, withoutSome, withoutNotes, rounded])
    expect(await again(file)).toEqual([
      'Imported 0 marks and 0 routes.',
      '2 marks and 1 route of this file were here already.',
    ]);

  await deleteLocalWaypoint(platform, 'cat', reef);
  expect(await again()).toEqual([
    'Imported 1 mark and 1 route.',
    '1 mark of this file was here already.',
  ]);
  expect(await listLocalWaypoints(platform, 'cat')).toHaveLength(2);
  expect(await listLocalRoutes(platform, 'cat')).toHaveLength(2);
});

it.each([
  ['Harbour → Outer Bank 2', 'harbour-outer-bank-2-2026-03-01.gpx'],
  ['Αιγαίο', 'route-2026-03-01.gpx'],
  [`${'a'.repeat(47)} b`, `${'a'.repeat(47)}--2026-03-01.gpx`],
])('the file of %j is called %s', (name, file) => {
  expect(gpxFilename(name, Date.UTC(2026, 2, 1))).toBe(file);
});

it('says how large is too large', () => {
  const text = failureText({ kind: 'too-large', bytes: 12_000_000, max: MAX_BYTES });
  expect(text).toContain('This file is 11 MB. VEVErer reads GPX files up to 8.0 MB at a time.');
});
