import { CONTACT_EMAIL } from '../../addresses/site-links.ts';

/** Mail to the maker is sorted by how its subject begins. */
export const CONTACT_SUBJECT_PREFIX = '[DUDAriva]';

export const contactSubject = (subject: string): string => `${CONTACT_SUBJECT_PREFIX} ${subject}`;

/** A mail to the maker whose whole subject is set. */
export const mailLink = (subject: string): string =>
  `mailto:${CONTACT_EMAIL}?subject=${encodeURIComponent(subject)}`;

export const contactMailLink = (subject: string): string => mailLink(contactSubject(subject));
