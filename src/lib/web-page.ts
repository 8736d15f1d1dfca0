/**
 * Whether a text is a page for people, where a service was to answer. The network of a harbour answers
 * every address with its login page: then the service itself has heard nothing.
 */
export const isWebPage = (text: string): boolean => text.trimStart().startsWith('<');
