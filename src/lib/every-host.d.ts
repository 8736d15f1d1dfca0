/** What pages, workers and the core process all have: all that pure code may use of its surroundings. */

declare function setTimeout(run: () => void, ms?: number): ReturnType<typeof setTimeout>;
declare function clearTimeout(timer: ReturnType<typeof setTimeout> | undefined): void;

declare var performance: { now(): number };

interface URL {
  readonly href: string;
  readonly hostname: string;
  readonly port: string;
  readonly username: string;
  readonly password: string;
}
declare var URL: { new (url: string, base?: string): URL; canParse(url: string): boolean };

declare var TextDecoder: {
  new (encoding?: string, options?: { fatal?: boolean }): { decode(bytes: Uint8Array): string };
};

/** What the build puts into the code. */
interface ImportMeta {
  readonly env?: Readonly<Record<string, string | undefined>>;
}
