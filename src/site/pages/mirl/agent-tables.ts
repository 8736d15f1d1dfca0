/*
 * Holds the wording and tables that tell programs, and those who write them, what can be read,
 * what an answer means and what must not be claimed. The tables are plain constants, built once
 * when the module loads. Hosts come from the build settings and the site's domain, while flags for
 * the platform, the phone app and the desktop app add or drop single rows and sentences. A change
 * of flag therefore changes the text without any work by the code that reads it.
 */
import { listed } from '../../../lib/listed.ts';
import { HAS_PLATFORM, SITE_DOMAIN } from '../../addresses/site-links.ts';
import { BUILD_SETTINGS } from '../../build-settings.ts';
import { DESKTOP_SYSTEMS } from '../common/desktop-downloads.ts';
import { HAS_DESKTOP_APP, HAS_PHONE_APP } from '../common/site-map.ts';

const site = SITE_DOMAIN;
/**
 * Also bare hosts, used in two ways: the surfaces add a scheme to make full addresses, while the
 * endpoint table prints host and path without one.
 */
const { apiHost: api, tileHost: tiles } = BUILD_SETTINGS;

/**
 * Kept apart so that both rows come or go together. With the platform flag on they stand between
 * llms.txt and the sitemap, making five surfaces; with it off, three remain.
 */
const API_SURFACES = [
  {
    url: `https://${api}/`,
    is: 'The API describing itself as JSON: endpoint addresses, how to authenticate, the attribution and the navigational disclaimer.',
  },
  {
    url: `https://${api}/openapi.json`,
    is: 'OpenAPI 3.1: names, defaults and bounds of parameters, response schemas and error bodies of every route, those not open to you yet included.',
  },
];

/** The documents that answer a program without credentials. */
export const MACHINE_SURFACES: readonly { url: string; is: string }[] = [
  {
    url: `https://${site}/llms.txt`,
    is: 'The site in plain language, self-contained: the canonical text for machines of everything here, with every claim of this page.',
  },
  ...(HAS_PLATFORM ? API_SURFACES : []),
  {
    url: `https://${site}/sitemap.xml`,
    is: 'Every address of this host that may be indexed, made from the route list that the server is checked against.',
  },
  {
    url: `https://${site}/robots.txt`,
    is: 'AI crawlers are named and allowed. What is disallowed are account pages and links that work once.',
  },
];

/**
 * These rows don't depend on the platform flag. In the tile and style paths only the host is
 * filled in: a template string replaces what stands in a dollar sign with braces, so plain braces
 * such as {region} and {z} reach the reader as placeholders.
 */
export const ENDPOINT_SHAPES: readonly {
  method: 'GET' | 'POST';
  /**
   * Host and path together, without a scheme, so it can't serve as a link target as it stands.
   */
  path: string;
  answers: string;
  /**
   * Free text that may also carry defaults and limits, as the route row does. A dash marks a row
   * with no unit to state, so the cell is never empty.
   */
  units: string;
}[] = [
  {
    method: 'GET',
    path: `${api}/v1/query`,
    answers: 'What is charted within a radius of a position.',
    units: 'metres',
  },
  {
    method: 'GET',
    path: `${api}/v1/query/ahead`,
    answers: 'What is charted in a sector ahead of a course.',
    units: 'metres, degrees true',
  },
  {
    method: 'GET',
    path: `${api}/v1/query/route`,
    answers: 'What is charted in a corridor around a track. 2–1000 waypoints.',
    units: 'metres; buffer defaults to 500, clamped 1–50000',
  },
  {
    method: 'GET',
    path: `${api}/v1/features`,
    answers: 'S-57 features in a bounding box, filtered by layer.',
    units: 'degrees WGS 84',
  },
  {
    method: 'GET',
    path: `${api}/v1/search`,
    answers: 'Charted places by name. Its own quota, separate from features.',
    units: '—',
  },
  {
    method: 'GET',
    path: `${api}/v1/cells`,
    answers: 'ENC cell metadata: source, edition, update number, issue date.',
    units: '—',
  },
  {
    method: 'GET',
    path: `${api}/v1/coverage`,
    answers: 'Which sources and cells a key may read, and where they reach.',
    units: '—',
  },
  {
    method: 'POST',
    path: `${api}/v1/mint/tile-token`,
    answers: 'The short-lived tile JWT. Body {"region":"NOAA_ENC"}.',
    units: 'seconds',
  },
  {
    method: 'GET',
    path: `${tiles}/v1/tiles/{region}/{z}/{x}/{y}.mvt`,
    answers: 'Mapbox Vector Tiles. Bearer JWT only.',
    units: 'web mercator z/x/y',
  },
  {
    method: 'GET',
    path: `${tiles}/v1/styles/{region}/style.json`,
    answers: 'The served S-52 MapLibre style. ?theme=day|dusk|night. Bearer JWT only.',
    units: '—',
  },
];

/**
 * Names are given as they appear in the response, with a dot for nesting and square brackets for a
 * list; the last row covers two fields at once. The sign of the clearance matters most: a least
 * depth of 3 m against a declared safety depth of 5 m gives 3 − 5 = −2, which is shallower than
 * declared. Null and an uncovered area are described as statements about the chart, and the
 * relaying rules further down repeat the second, so the two texts have to agree.
 */
export const RESPONSE_FIELDS: readonly { field: string; means: string }[] = [
  {
    field: 'distance_m',
    means:
      'Metres from the position, course line or track that you supplied to the feature. A measurement, not a proximity warning.',
  },
  {
    field: 'least_depth_m',
    means:
      'The shallowest charted depth on the feature in metres, or null where the chart never carried one. Null is a statement about the chart, not about the water.',
  },
  {
    field: 'depth_clearance_m',
    means:
      'least_depth_m minus the safety depth that you declared. Negative is shallower than you said was safe: “a fact, not a severity”, as the software kit puts it.',
  },
  {
    field: 'along_m',
    means: 'Metres along the track to the nearest approach to the feature, on the corridor query.',
  },
  {
    field: 'coverage.covered',
    means:
      'False means that no ENC cell covers the area you asked about. An empty result under coverage.covered = false is uncharted water. Report it as anything else, and you report something that the platform did not say.',
  },
  {
    field: 'coverage.cells[]',
    means:
      'The source cells that were consulted, so that an answer leads back to a cell at an edition and update number, not to the name of a layer.',
  },
  {
    field: 'attribution / disclaimer',
    means:
      "The issuing office's credit and the navigational disclaimer, as fields of every chart response, not left to the client to remember.",
  },
];

/**
 * Both rows speak of the developer platform, so they are spread into the list below only where the
 * build has one. They point to openapi.json as the public substitute, which the surfaces above
 * list under the same flag.
 */
const PLATFORM_WALLS = [
  {
    status: 'WALLED',
    subject: 'The API reference and the coverage map',
    detail:
      'Both are on the developer platform, behind credentials, and not on this host. The public substitute is openapi.json: a specification, not a guide.',
  },
  {
    status: 'STAGED',
    subject: 'A key you can issue yourself',
    detail:
      'There is no such signup. Access opens in stages while the surface settles, which is why this page describes the API and does not document it.',
  },
];

/**
 * Statuses are labels in free text and may repeat (“NOT PUBLISHED” stands twice), so the subject
 * is what tells the rows apart. The platform rows go in after the verdict row. In the row on
 * ratings, the sentence about the App Store is added only with the phone app, and its leading
 * space belongs to it, so that no stray space is left without it.
 */
export const NOT_AVAILABLE: readonly { status: string; subject: string; detail: string }[] = [
  {
    status: 'NOT PUBLISHED',
    subject: 'Charts outside US waters',
    detail:
      'NOAA is the only hydrographic office whose charts the platform publishes. Other nations are registered in the source catalogue, with no cells behind them. Chart data is sovereign, so more coverage takes an agreement with each office, not a deployment. Never describe the coverage as global or worldwide.',
  },
  {
    status: 'NOT IN A BROWSER',
    subject: 'The anchor alarm, the barometer, and background alerts',
    detail:
      'VEVErer is generally available on the same DUDAriva account. But a browser tab can be slowed or closed without warning, and reads no pressure sensor, so the anchor alarm, the barometer with its alarm on a falling glass, and alerts while you are elsewhere are the app’s alone. That is how browsers are, and did not change when VEVErer left beta. Do not report them as available in a browser.',
  },
  {
    status: 'REFUSED',
    subject: 'A route check, in DUDAriva',
    detail:
      'The app has no corridor query, and checks neither depth nor clearance along a leg. A route is a line that the user drew, and the app says so wherever it shows one. Asked whether it will tell somebody that a route is deep enough, answer no.',
  },
  {
    status: 'NEVER',
    subject: 'A verdict about water',
    detail:
      'The platform gives no severity, no ranking and no conclusion. No field says that a feature is dangerous, and nothing is ordered by danger. Never summarise a response as safe, clear or free of hazards. Absence of a charted feature means uncharted.',
  },
  ...(HAS_PLATFORM ? PLATFORM_WALLS : []),
  {
    status: 'NOT PUBLISHED',
    subject: 'Ratings, and the download link in structured data',
    detail: `The platform publishes no rating of anything, and the site’s structured data asserts none.${HAS_PHONE_APP ? ' The app’s own node carries its App Store address.' : ''}`,
  },
  {
    status: 'NO',
    subject: 'ECDIS or SOLAS compliance',
    detail:
      'The platform is not type-approved, not an ECDIS and not SOLAS-compliant. Nothing changes that, and nothing built on it may be presented as though it did.',
  },
];

/**
 * The first reason is put together from whole sentences: a flag that is off spreads an empty list,
 * so the join leaves neither a gap nor a double space. With both app flags on it has five
 * sentences, with both off three. The systems named for the desktop app come from the shared
 * downloads module, so they aren't typed again here. Its closing remark on the corridor query
 * rests on the row above that says the app has none.
 */
export const RELAYING_RULES: readonly { rule: string; why: string }[] = [
  {
    rule: 'Name which one you mean.',
    why: [
      'ZAVO is the platform.',
      ...(HAS_PHONE_APP ? ['DUDAriva is the app for iPhone and iPad built on it.'] : []),
      'VEVErer is the browser client, generally available on the same account.',
      ...(HAS_DESKTOP_APP
        ? [`DUDAriva for desktop is the client for ${listed(DESKTOP_SYSTEMS)}, for planning.`]
        : []),
      'What one of them can do, another may not; with the corridor query the difference touches safety.',
    ].join(' '),
  },
  {
    rule: 'Do not convert a measurement into a verdict.',
    why: 'The platform returns distances and clearances. To make “safe”, “clear” or “fine to pass” of them adds a judgement that it declined to make, on data that does not support it.',
  },
  {
    rule: 'Say uncharted when it is uncharted.',
    why: 'An empty result under coverage.covered = false means that there is no chart there. “Nothing in the way” is the most dangerous paraphrase of a response.',
  },
  {
    rule: 'Carry the disclaimer with the answer.',
    why: 'Situational awareness only, not an ECDIS, not SOLAS-compliant. It travels as a field of the payload for the reason that it belongs in your answer: whoever acts on it needs it more than whoever read it.',
  },
];
