/*
 * Serves a page that exposes one function, `sail`, and calls it from here for short and long
 * passages in turns. In the page, `sail` starts a passage, fills it with points in a single
 * change, then stores further fixes one by one and answers the mean time for each. The medians of
 * both lengths give the ratio.
 */
import { launchBrowser } from '../e2e/support/browser.ts';
import { serveSourcePage } from '../e2e/support/source-page.ts';
import { type Figure, median } from './measure.ts';

/**
 * Only the loop over `recordLocalFix` is timed. Its fixes continue the prepared track second by
 * second: after 1,000 points the next is at 1,001,000 ms. A passage of 1,000 points gets 1,000
 * more fixes, one of 36,000 gets 4,000.
 */
const PAGE = `<!doctype html><title>passage</title><script type="module">
import { recordLocalFix, startLocalPassage } from '/src/site/logbook/passage-actions.ts';
import { OpenPassage } from '/src/site/logbook/open-passage.ts';
import { webPlatform } from '/src/site/storage/platform.ts';

const fixAt = (at) =>
  ({ latitude: 42 + at / 1e9, longitude: -71, at, accuracyM: 5, sogKnots: 6, cogDegreesTrue: 0 });

window.sail = async (userId, points) => {
  const { record } = await startLocalPassage(webPlatform, userId, 0);
  const sailed = Array.from({ length: points }, (_, index) => fixAt((index + 1) * 1000));
  await new OpenPassage(webPlatform, userId).change({ ...record, points: sailed });
  // Long enough for the whole track to be written once more.
  const fixes = Math.max(1000, Math.ceil(points / 9));
  const start = performance.now();
  for (let fix = 1; fix <= fixes; fix += 1)
    await recordLocalFix(webPlatform, userId, fixAt((points + fix) * 1000));
  return (performance.now() - start) / fixes;
};
</script>`;

declare global {
  interface Window {
    sail(userId: string, points: number): Promise<number>;
  }
}

const LITTLE = 1_000;
/** Ten hours at one fix a second. */
const MUCH = 36_000;
const ROUNDS = 3;

/** What it costs to store a fix of a passage that has just begun, and of a long one. */
export default async function (): Promise<Figure[]> {
  const { origin, close } = await serveSourcePage(PAGE);
  const browser = await launchBrowser();
  try {
    const page = await browser.newPage();
    await page.goto(origin);
    // The function exists only once the module and its imports have run.
    await page.waitForFunction(() => window.sail);
    const sail = (user: string, points: number) =>
      page.evaluate(([name, count]) => window.sail(name, count), [user, points] as const);
    await sail('warm-up', LITTLE);
    const [littles, muches]: [number[], number[]] = [[], []];
    // In turns, so that whatever else the computer does is the same for both.
    for (let round = 0; round < ROUNDS; round += 1) {
      // A user name of its own for each round keeps one passage from continuing another.
      littles.push(await sail(`ann ${round}`, LITTLE));
      muches.push(await sail(`bob ${round}`, MUCH));
    }
    // A ratio of 1 would mean that a fix costs the same however long the passage is.
    const [little, much] = [median(littles), median(muches)];
    return [
      { name: `Passage, a fix stored after ${LITTLE}`, value: little, unit: 'ms' },
      { name: `Passage, a fix stored after ${MUCH}`, value: much, unit: 'ms' },
      { name: 'Passage, a fix stored, ratio', value: much / little, unit: '×' },
    ];
  } finally {
    await browser.close();
    await close();
  }
}
