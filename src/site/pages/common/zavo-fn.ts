/** The site's own server functions, which keep the maker's mailing lists. */

export interface SiteFunctionResult {
  ok: boolean;
  data: Readonly<Record<string, unknown>> | null;
  /** No answer came at all. */
  transportFailed: boolean;
}

/** Without them, pages rather offer nothing than what can't work. */
export const SITE_FUNCTIONS_CONFIGURED: boolean = false;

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

/** Nothing is sent: this build names no server. */
async function callSiteFunction(_name: string, _request: RequestInit): Promise<SiteFunctionResult> {
  return { ok: false, data: null, transportFailed: true };
}
