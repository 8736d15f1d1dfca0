import type { AnswerHead } from '../../shell/shell.ts';

const EXPOSED_HEADERS = 'Content-Range, Content-Length, ETag, Accept-Ranges';

/** "*.example.org" of a policy's source "https://*.example.org". */
export const hostPattern = (source: string): string => source.replace(/^https?:\/\//, '');

/**
 * The object stores that serve chart packs may not say that pages can read their answers; the chart
 * page downloads from them in ranges. Null when an answer stays as it is.
 */
export function corsFixup(
  answer: AnswerHead,
  origin: string,
  hosts: readonly string[],
): Partial<AnswerHead> | null {
  const names = Object.keys(answer.headers).map((name) => name.toLowerCase());
  if (!hostMatches(answer.address, hosts) || names.includes('access-control-allow-origin'))
    return null;
  const headers = { ...answer.headers, 'Access-Control-Allow-Origin': [origin] };
  if (answer.method.toUpperCase() !== 'OPTIONS')
    return { headers: { ...headers, 'Access-Control-Expose-Headers': [EXPOSED_HEADERS] } };
  return {
    statusLine: 'HTTP/1.1 204 No Content',
    headers: {
      ...headers,
      'Access-Control-Allow-Methods': ['GET, HEAD'],
      'Access-Control-Allow-Headers': ['range'],
      'Access-Control-Max-Age': ['3600'],
    },
  };
}

/** "*.example.org" stands for any host below the domain, not for the domain itself. */
export function hostMatches(address: string, hosts: readonly string[]): boolean {
  if (!URL.canParse(address)) return false;
  const { host } = new URL(address);
  return hosts.some((pattern) =>
    pattern.startsWith('*.')
      ? host.endsWith(pattern.slice(1)) && host.length > pattern.length - 1
      : host === pattern,
  );
}
