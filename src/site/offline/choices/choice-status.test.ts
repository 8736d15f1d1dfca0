/*
 * Runs `choiceStatus` over a table of device states, each a small change to an otherwise empty
 * device, and checks which status wins. The packs below are shared by several rows, so changing a
 * build, a time or a byte count in one of them can shift the outcome of others. Rows name only the
 * fields they are about, since the comparison ignores the rest.
 */
import { expect, it } from 'vitest';
import { choice, device, jobOf, nightWith, packOf } from '../trial-choices.fixture.ts';
import { type ChoiceStatus, choiceStatus, type DownloadState } from './choice-status.ts';

/**
 * Gives a Map entry, key first. The total is above zero by default because a download's bytes are
 * counted only then; rows that set it to 0 stand for one not yet answered.
 */
const progress = (region: string, change: object = {}) =>
  [region, { userId: 'u', region, bytes: 3e6, total: 8e6, ...change }] as const;
/**
 * `choiceStatus` reads progress with `get`, so `underWay` has to be a Map here, where the
 * readiness tests pass a Set.
 */
const at = (change: Partial<DownloadState>): DownloadState => ({
  ...device(),
  underWay: new Map(),
  ...change,
});

/**
 * The time matters: the row that gives `refused` an `updatedAt` of 2 makes that failure the later
 * one, so it is reported, while these 5e6 bytes still allow a resume.
 */
const partial = packOf('ENC-bay', {
  state: 'partial',
  writtenBytes: 5e6,
  failure: { kind: 'unreachable' },
  updatedAt: 1,
});
const refused = packOf('IENC-bay', { state: 'failed', failure: { kind: 'no-digest' } });
/**
 * Its build alone doesn't make it outdated. Only when `packsBefore` holds its id does it count as
 * older than the catalogue; otherwise it passes for a newer build and the choice is ready.
 */
const older = packOf('ENC-cape', { id: 'ENC-cape:b0', buildId: 'b0' });
const spitPart = packOf('ENC-spit', { state: 'partial', writtenBytes: 5e6 });
const olderPart = { ...older, state: 'partial', writtenBytes: 5e6 } as const;

// For the 13e6 under way, both downloads have a total of 0, so what is on the device counts: 5e6
// of the partial pack, nothing for the refused one, and 8e6 for the whole land pack.
it.each<[string, string, Partial<DownloadState>, Partial<ChoiceStatus>]>([
  ['nothing is there', 'bay', {}, { kind: 'idle', failure: null, kept: null, action: 'download' }],
  ['there is no browser format', 'spit', {}, { kind: 'awaiting-republish', packs: [] }],
  [
    'a part came while there was one',
    'spit',
    { packs: [spitPart] },
    { kind: 'awaiting-republish', packs: [spitPart] },
  ],
  ['an older build of that is there', 'spit', { packs: [packOf('ENC-spit')] }, { kind: 'ready' }],
  [
    'one part failed and another stopped',
    'bay',
    { packs: [partial, refused] },
    {
      kind: 'idle',
      action: 'resume',
      failure: { kind: 'unreachable' },
      packs: [partial],
      kept: 5e6,
    },
  ],
  [
    'a later try failed for another reason',
    'bay',
    { packs: [partial, { ...refused, region: 'ENC-bay', updatedAt: 2 }] },
    { kind: 'idle', action: 'resume', failure: { kind: 'no-digest' }, kept: 5e6 },
  ],
  [
    'newer charts have been published',
    'cape',
    { packs: [older], packsBefore: new Set([older.id]) },
    { kind: 'idle', action: 'update', isOutdated: true, packs: [older], kept: null },
  ],
  [
    'the download that stopped was of an older build',
    'cape',
    { packs: [olderPart], packsBefore: new Set([olderPart.id]) },
    { kind: 'idle', action: 'download', packs: [olderPart], kept: null },
  ],
  [
    'a newer build came than the catalogue knew of',
    'cape',
    { packs: [older], packsBefore: new Set() },
    { kind: 'ready' },
  ],
  [
    'nothing but a refusal came',
    'bay',
    { packs: [refused, packOf('ENC-bay')] },
    { kind: 'idle', action: 'retry', kept: null },
  ],
  [
    'one part is on its way and one waits',
    'bay',
    {
      packs: [partial, refused, packOf('ZAVO_LAND-bay')],
      underWay: new Map([
        progress('ENC-bay', { bytes: 0, total: 0 }),
        progress('IENC-bay', { queued: true, bytes: 0, total: 0 }),
      ]),
    },
    { kind: 'downloading', soFar: 13e6 },
  ],
  [
    'all wait',
    'cape',
    { underWay: new Map([progress('ENC-cape', { queued: true })]) },
    { kind: 'queued', isCutOff: false },
  ],
  [
    'the night takes one part',
    'bay',
    { overnight: nightWith(jobOf('IENC-bay', 'paused')) },
    { kind: 'overnight' },
  ],
])('when %s', (_, id, change, expected) => {
  expect(choiceStatus(choice(id), at(change))).toMatchObject(expected);
});
