/**
 * Whether a text is a page for people, where a service was to answer. The network of a harbour answers
 * every address with its login page: then the service itself has heard nothing.
 */
export const isWebPage = (text: string): boolean => text.trimStart().startsWith('<');

/** The same, before the text has been read. */
export const bringsWebPage = ({
  headers,
}: {
  headers: { get(name: string): string | null };
}): boolean => headers.get('content-type')?.startsWith('text/html') ?? false;
