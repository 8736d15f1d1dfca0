/** The origin of every page of the application. */
export const SCHEME = 'app';
export const HOST = 'dudariva';
export const ORIGIN = `${SCHEME}://${HOST}`;

/** The chart client, and the gate in front of it. */
export const CLIENT_PATH = '/app/chart';
export const SIGNIN_PATH = '/signin';

/** The path of a page address, for log lines. */
export function pageOf(address: string): string {
  return URL.canParse(address) ? new URL(address).pathname : '?';
}
