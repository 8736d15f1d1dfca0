/*
 * Checks how notes are dated, listed and loaded.
 */
import { expect, it } from 'vitest';
import { BLOG_POSTS, findBlogPost, formatPostDate, loadPostBody } from './posts.ts';

// An unpadded month is accepted; a month outside 1 to 12, or text that is no date, comes back
// unchanged.
it.each([
  ['2026-09-11', '11 September 2026'],
  ['2026-9-05', '5 September 2026'],
  ['2026-13-01', '2026-13-01'],
  ['2026-00-01', '2026-00-01'],
  ['soon', 'soon'],
])('writes the day %s as %s', (date, text) => {
  expect(formatPostDate(date)).toBe(text);
});

it('has a text for every note in the list, and for no other address', async () => {
  expect(BLOG_POSTS.length).toBeGreaterThan(0);
  for (const { slug } of BLOG_POSTS) expect(await loadPostBody(slug)).toContain('<p>');
  // Slugs match by case.
  expect(findBlogPost('Why-We-Draw-The-Official-Cell')).toBeUndefined();
  // A path in place of a slug loads nothing.
  expect(await loadPostBody('../../README')).toBeUndefined();
});
