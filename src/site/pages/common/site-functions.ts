import { isRecord } from '../../../lib/unknown-values.ts';
import { BUILD_SETTINGS } from '../../build-settings.ts';

/** The site's own server functions, which keep the maker's mailing lists. */

export interface SiteFunctionResult {
  ok: boolean;
  data: Readonly<Record<string, unknown>> | null;
  /** No answer came at all. */
  transportFailed: boolean;
}

/** Without them, pages rather offer nothing than what can't work. */
export const SITE_FUNCTIONS_CONFIGURED = BUILD_SETTINGS.siteFunctionsUrl !== '';

export const postSiteFunction = (name: string, body: object): Promise<SiteFunctionResult> =>
  callSiteFunction(name, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  });

export const getSiteFunction = (
  name: string,
  params: Readonly<Record<string, string>>,
): Promise<SiteFunctionResult> =>
  callSiteFunction(`${name}?${new URLSearchParams(params)}`, { method: 'GET' });

const NO_ANSWER: SiteFunctionResult = { ok: false, data: null, transportFailed: true };

/** A build without the functions sends nothing. An answer that isn't theirs, as of a login page, is none. */
async function callSiteFunction(name: string, request: RequestInit): Promise<SiteFunctionResult> {
  if (!SITE_FUNCTIONS_CONFIGURED) return NO_ANSWER;
  try {
    const answer = await fetch(`${BUILD_SETTINGS.siteFunctionsUrl}/${name}`, request);
    const data: unknown = await answer.json();
    return isRecord(data) ? { ok: answer.ok, data, transportFailed: false } : NO_ANSWER;
  } catch {
    return NO_ANSWER;
  }
}
