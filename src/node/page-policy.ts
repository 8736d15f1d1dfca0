/** The service that tells people from programs where a form needs that. */
export const CAPTCHA_HOST = 'https://challenges.cloudflare.com';

type Directive = readonly [name: string, ...sources: string[]];

/** What holds for every page of ours, wherever it is shown: scripts of its own only, and nobody frames it. */
export const PAGE_RULES: readonly Directive[] = [
  ['base-uri', "'self'"],
  ['object-src', "'none'"],
  ['frame-ancestors', "'none'"],
  ['form-action', "'self'"],
  ['script-src', "'self'", CAPTCHA_HOST],
];

/** The map draws in workers that it makes itself. */
export const WORKER_RULE: Directive = ['worker-src', "'self'", 'blob:'];
export const FRAME_RULE: Directive = ['frame-src', CAPTCHA_HOST];

/** A content security policy; sources that aren't set are empty. */
export const writePolicy = (directives: readonly Directive[]): string =>
  directives.map((words) => words.filter(Boolean).join(' ')).join('; ');

/** The policy of the public site's pages, as every host has to send it. */
export const SITE_POLICY = writePolicy([...PAGE_RULES, WORKER_RULE, FRAME_RULE]);
