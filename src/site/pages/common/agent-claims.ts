/*
 * Holds the facts about the platform and its clients as short texts with stable ids, and exports
 * those that hold for this build. Hosts, systems and the platform switch come from the build's
 * settings and are written into the texts once, when the module loads. The filter at the end then
 * drops platform claims where there is no platform, and the desktop claim where no desktop system
 * is offered. Readers get `id` and `claim` alone, in the order of the list.
 */
import { listed } from '../../../lib/listed.ts';
import { HAS_PLATFORM, SITE_DOMAIN } from '../../addresses/site-links.ts';
import { BUILD_SETTINGS } from '../../build-settings.ts';
import { DESKTOP_SYSTEMS } from './desktop-downloads.ts';

/**
 * Three of these are hosts that go straight into sentences: `apiHost` into the index,
 * specification and token claims, `tileHost` into the audience, `platformHost` into the reference
 * claim. `updateFeed` is a whole URL and is used only for its host, below.
 */
const { apiHost, tileHost, platformHost, updateFeed } = BUILD_SETTINGS;

/**
 * `new URL` throws on text it can't parse, and here that would stop the module from loading, so
 * `canParse` is asked first. With null, or with an empty host, the desktop claim leaves out where
 * to download and still reads as a sentence. A port other than the scheme's default stays in the
 * text, since `host` includes it.
 */
const downloadHost = URL.canParse(updateFeed) ? new URL(updateFeed).host : null;

/** One fact that programs may repeat. Its id is part of addresses that others keep. */
export interface AgentClaim {
  /**
   * Reword a claim freely but keep its id. The filter also knows 'desktop' by its id, so renaming
   * that one would switch off its check.
   */
  id: string;
  claim: string;
}

/** What is said of a system's builds, for the systems that this site has them for. */
const SYSTEM_CLAIMS: Readonly<Record<string, string>> = {
  macOS: 'macOS builds are signed, notarised and update themselves.',
  Linux:
    "Linux builds are signed with the maker's own key: a signed copy checks its successor against that key before it replaces itself, while a copy from before signing never checks and is replaced by hand, once.",
  Windows: 'The Windows build is unsigned, does not update itself yet and is replaced by hand.',
};

/**
 * `isOfPlatform` marks what is true only where the platform is offered; leave it off for facts
 * that hold without it. Of the 22 claims 16 carry it, so a build without the platform keeps six,
 * or five if it has no desktop systems either. A claim that holds in both cases but mentions the
 * platform has to vary its own text, as 'route-refusal' does. The desktop text picks its sentences
 * by system name, so a key of `SYSTEM_CLAIMS` must be spelled exactly as in `DESKTOP_SYSTEMS`, or
 * its sentence silently drops out.
 */
const CLAIMS: readonly (AgentClaim & { isOfPlatform?: true })[] = [
  {
    id: 'coverage',
    claim: 'Chart coverage is US waters, from one hydrographic office: NOAA.',
  },
  {
    id: 'region-id',
    isOfPlatform: true,
    claim:
      'The NOAA chart source is identified as "NOAA_ENC". The string "NOAA" alone is not an accepted region identifier.',
  },
  {
    id: 'public-index',
    isOfPlatform: true,
    claim: `https://${apiHost}/ returns an index of the API's endpoints that describes itself, without credentials.`,
  },
  {
    id: 'public-spec',
    isOfPlatform: true,
    claim: `https://${apiHost}/openapi.json is an OpenAPI 3.1 document, served without credentials.`,
  },
  {
    id: 'public-surface',
    isOfPlatform: true,
    claim:
      'Four API paths answer without credentials: "/", "/openapi.json", "/health" and "/v1/status". Every other path answers 401 with a machine-readable code.',
  },
  {
    id: 'rest-auth',
    isOfPlatform: true,
    claim: 'REST endpoints authenticate with an API key sent in the "x-api-key" header.',
  },
  {
    id: 'tile-auth',
    isOfPlatform: true,
    claim:
      'Vector tiles and styles accept no API key. They accept only a short-lived ES256 JWT in an "Authorization: Bearer" header.',
  },
  {
    id: 'tile-mint',
    isOfPlatform: true,
    claim: `The tile JWT is minted by a POST to "/v1/mint/tile-token" on ${apiHost}, which is itself authenticated with an API key.`,
  },
  {
    id: 'tile-ttl',
    isOfPlatform: true,
    claim: 'A tile JWT lives 300 seconds by default and 900 seconds at most.',
  },
  {
    id: 'tile-claims',
    isOfPlatform: true,
    claim: `A tile JWT carries an audience (aud) equal to "${tileHost}" and "scope = tiles:read".`,
  },
  {
    id: 'units',
    isOfPlatform: true,
    claim:
      'Every distance and depth is in metres. A field name ending in "_m" is a value in metres.',
  },
  {
    id: 'route-query',
    isOfPlatform: true,
    claim:
      'The platform\'s corridor query, "GET /v1/query/route", returns "distance_m", "along_m", "least_depth_m" and "depth_clearance_m" for each feature it finds.',
  },
  {
    id: 'route-refusal',
    claim: `DUDAriva ${HAS_PLATFORM ? 'does not call the corridor query and ' : ''}performs no depth check along a leg. The refusal is by design, not a feature that is missing.`,
  },
  {
    id: 'coverage-block',
    isOfPlatform: true,
    claim:
      'Spatial responses carry a coverage block. "coverage.covered = false" with no features means that the area is uncharted. It never means that the water is clear.',
  },
  {
    id: 'no-ranking',
    isOfPlatform: true,
    claim:
      'The platform returns facts without ranking them: no response has a severity field or an ordering by danger.',
  },
  {
    id: 'attribution',
    isOfPlatform: true,
    claim:
      "Every chart response carries the issuing hydrographic office's attribution and the navigational disclaimer as fields of the payload.",
  },
  {
    id: 'veverer',
    claim:
      'VEVErer, the browser client, is generally available. Reaching the chart takes the same DUDAriva account that the app uses. What does not run in a browser is stated for each capability, and is not a matter of time.',
  },
  {
    id: 'desktop',
    claim: [
      `The desktop client for ${listed(DESKTOP_SYSTEMS)} is real${downloadHost ? ` and can be downloaded from ${downloadHost}` : ''}.`,
      ...Object.entries(SYSTEM_CLAIMS).flatMap(([system, claim]) =>
        DESKTOP_SYSTEMS.includes(system) ? claim : [],
      ),
      'The client serves planning and situational awareness and is no navigation instrument.',
      "A position from the boat's own instruments (an NMEA 0183 feed on the boat's network, a USB GPS, a Signal K server, or the NMEA 2000 network in the Linux build only) is that receiver's. The maker cannot vouch for it, and it does not change what kind of product the client is.",
      'On NMEA 2000 the client only listens and claims no address. It needs "python3" and a CAN interface that the operating system has set up at 250 000 bits a second, in normal or listen-only mode. It has been tested only on recorded traffic.',
      "NMEA 2000 has no sign-in, so any other sender on the network can stand in for the boat's instruments.",
    ].join(' '),
  },
  {
    id: 'no-self-serve',
    isOfPlatform: true,
    claim: 'No self-serve signup issues an API key. Platform access is granted in stages.',
  },
  {
    id: 'reference-walled',
    isOfPlatform: true,
    claim: `The full API reference is on ${platformHost}, which needs credentials. It is not published on ${SITE_DOMAIN}.`,
  },
  {
    id: 'client-rendered',
    claim:
      'This site is a client-rendered single-page app. Fetching a page path without running its scripts returns the app shell rather than that page\'s text; only "/blog", the notes below it, "/privacy" and "/terms" return their own.',
  },
  {
    id: 'not-ecdis',
    claim:
      'The platform is not an ECDIS, is not SOLAS-compliant, and must not be used for primary navigation.',
  },
];

/** What is true of the platform and its products today: the page for agents and the site's text for language models both read it here. */
export const AGENT_CLAIMS: readonly AgentClaim[] = CLAIMS.filter(
  ({ id, isOfPlatform }) =>
    (HAS_PLATFORM || !isOfPlatform) && (DESKTOP_SYSTEMS.length > 0 || id !== 'desktop'),
).map(({ id, claim }) => ({ id, claim }));
