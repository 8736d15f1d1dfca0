/** Where a sign-in may send the person, and with it the code that opens the session. */
export class Redirects {
  readonly #siteOrigin: string;

  constructor(siteOrigin: string) {
    this.#siteOrigin = siteOrigin;
  }

  /** The wanted address when it is on the list, else the site. */
  allowed(wanted: string | null): URL {
    const home = new URL('/', this.#siteOrigin);
    if (!wanted || !URL.canParse(wanted)) return home;
    const url = new URL(wanted);
    if (url.origin === this.#siteOrigin) return url;
    const loopback = url.protocol === 'http:' && url.hostname === '127.0.0.1' && url.port !== '';
    return loopback && url.pathname === '/auth/callback' ? url : home;
  }
}
