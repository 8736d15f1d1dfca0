import type { SocialLink } from '../addresses/site-links.ts';

const SHAPES: Record<SocialLink['name'], string> = {
  X: 'M3 3h5l13 18h-5ZM4 21l7-7.5M20 3l-6.5 7',
  Instagram:
    'M8 3h8a5 5 0 0 1 5 5v8a5 5 0 0 1-5 5H8a5 5 0 0 1-5-5V8a5 5 0 0 1 5-5ZM12 8a4 4 0 1 1 0 8 4 4 0 0 1 0-8ZM17.3 6.7v.01',
  LinkedIn: 'M3 3h18v18H3ZM7.5 10.5v6M7.5 7.3v.01M11.5 16.5v-6M11.5 13.5a2.5 2.5 0 0 1 5 0v3',
  GitHub:
    'M9 20c-4.5 1.4-4.5-2.3-6-3M15 22v-3.5c0-1 .1-1.4-.5-2 2.8-.3 5.5-1.4 5.5-6a4.6 4.6 0 0 0-1.3-3.2 4.2 4.2 0 0 0-.1-3.2s-1.1-.3-3.5 1.3a12 12 0 0 0-6.2 0C6.5 3.8 5.4 4.1 5.4 4.1a4.2 4.2 0 0 0-.1 3.2A4.6 4.6 0 0 0 4 10.5c0 4.6 2.7 5.7 5.5 6-.6.6-.6 1.2-.5 2V22',
};

/** The mark of a service, drawn in our own line. */
export const SocialGlyph = ({ name }: { name: SocialLink['name'] }) => (
  <svg
    aria-hidden="true"
    viewBox="0 0 24 24"
    width="20"
    height="20"
    fill="none"
    stroke="currentColor"
    strokeWidth="1.8"
    strokeLinecap="round"
    strokeLinejoin="round"
  >
    <path d={SHAPES[name]} />
  </svg>
);
