import { useMirlAuth } from '../../auth/MirlAuthContext.tsx';
import { usePageMeta } from '../../ui/use-page-meta.ts';
import styles from '../Account.module.css';
import { LegalLinks } from '../LegalLinks.tsx';
import { PrivacyMail } from '../PrivacyMail.tsx';
import { DeleteAccountSection } from './DeleteAccountSection.tsx';
import { DeleteDataSection } from './DeleteDataSection.tsx';
import { DELETION_WORDS as WORDS } from './deletion-words.ts';
import { Items } from './Items.tsx';

/** What deleting does and doesn't do, for everybody, and the deletion itself for whoever is signed in. */
export default function AccountDelete() {
  usePageMeta({
    path: '/account/delete',
    title: 'Delete your DUDAriva account — DUDAriva',
    description:
      'How to delete your DUDAriva account and the data held with it: what is deleted, what deleting does not reach, and how to ask for it.',
  });
  const auth = useMirlAuth();
  return (
    <article className={`${styles.page} ${styles.reading}`}>
      <h1>{WORDS.title}</h1>
      <p>{WORDS.introduction}</p>
      <p>
        <strong>{WORDS.finality}</strong>
      </p>
      <Items {...WORDS.deleted} />
      <Items {...WORDS.unreached} />
      <section>
        <h2>{WORDS.browser.heading}</h2>
        <p>{WORDS.browser.text}</p>
      </section>
      <Items {...WORDS.some} />
      <DeleteDataSection auth={auth} />
      <DeleteAccountSection auth={auth} />
      <section>
        <h2>{WORDS.cannotSignIn.heading}</h2>
        <p>{WORDS.cannotSignIn.text}</p>
        <p>
          <PrivacyMail />
        </p>
      </section>
      <LegalLinks />
    </article>
  );
}
