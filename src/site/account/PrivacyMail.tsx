/*
 * Shows the privacy address as a link that opens a mail to it.
 */
import { PRIVACY_EMAIL } from './account-words.ts';

export const PrivacyMail = () => <a href={`mailto:${PRIVACY_EMAIL}`}>{PRIVACY_EMAIL}</a>;
