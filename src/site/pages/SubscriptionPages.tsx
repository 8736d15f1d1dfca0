import { type ReactNode, useEffect, useState } from 'react';
import { useSearchParams } from 'react-router';
import { CONTACT_EMAIL } from '../site-links.ts';
import { Button } from '../ui/Button.tsx';
import { Alert } from '../ui/Message.tsx';
import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import styles from './SubscriptionPages.module.css';
import {
  checkUnsubscribe,
  confirmSubscription,
  type LinkState,
  type UnsubscribeFunction,
  unsubscribe,
} from './subscription-links.ts';

/** Where the links in e-mails of the mailing list lead. Each carries a token that works once. */

export function ConfirmSubscription() {
  usePageMeta({
    path: '/confirm-subscription',
    title: 'Confirm your subscription — ZAVO',
    description: 'Confirm your ZAVO email subscription.',
  });
  const token = useToken();
  return <Confirmation key={token} token={token} />;
}

export function UnsubscribeMarketing() {
  usePageMeta({
    path: '/unsubscribe-marketing',
    title: 'Unsubscribe — ZAVO',
    description: 'Unsubscribe from ZAVO marketing email.',
  });
  const token = useToken();
  return <Unsubscribing key={token} token={token} name="unsubscribe-marketing" />;
}

export function Unsubscribe() {
  usePageMeta({
    path: '/unsubscribe',
    title: 'Email preferences — ZAVO',
    description: 'Manage which ZAVO emails you receive.',
  });
  const token = useToken();
  return <Unsubscribing key={token} token={token} name="handle-email-unsubscribe" />;
}

const useToken = (): string => useSearchParams()[0].get('token') ?? '';

function Confirmation({ token }: { token: string }) {
  const [state] = useLinkState(token, confirmSubscription);
  return (
    <SubscriptionFrame heading={isDone(state) ? "You're subscribed" : 'Confirming'}>
      <Body state={state} texts={CONFIRMATION_TEXTS} />
    </SubscriptionFrame>
  );
}

function Unsubscribing({ token, name }: { token: string; name: UnsubscribeFunction }) {
  const words = UNSUBSCRIBE_WORDS[name];
  const [state, setState] = useLinkState(token, words.check);
  const [isBusy, setBusy] = useState(false);
  const act = async () => {
    setBusy(true);
    setState(await unsubscribe(name, token));
    setBusy(false);
  };
  return (
    <SubscriptionFrame heading={isDone(state) ? words.doneHeading : words.heading}>
      <Body state={state} texts={words.texts} />
      {state === 'valid' && (
        <Button disabled={isBusy} onClick={() => void act()}>
          {isBusy ? words.busy : 'Unsubscribe'}
        </Button>
      )}
    </SubscriptionFrame>
  );
}

const isDone = (state: LinkState): boolean => state === 'success' || state === 'already_done';

/** `ask` must be the same every time. */
function useLinkState(token: string, ask: (token: string) => Promise<LinkState>) {
  const [state, setState] = useState<LinkState>(token ? 'loading' : 'invalid');
  useEffect(() => {
    if (!token) return;
    let isGone = false;
    void ask(token).then((answer) => {
      if (!isGone) setState(answer);
    });
    return () => {
      isGone = true;
    };
  }, [token, ask]);
  return [state, setState] as const;
}

type Texts = Readonly<Record<Exclude<LinkState, 'valid'>, ReactNode>> & { valid?: ReactNode };

const Body = ({ state, texts }: { state: LinkState; texts: Texts }) =>
  state === 'invalid' || state === 'error' ? (
    <Alert>{texts[state]}</Alert>
  ) : (
    <p role="status" aria-busy={state === 'loading'}>
      {texts[state]}
    </p>
  );

const SubscriptionFrame = ({ heading, children }: { heading: string; children: ReactNode }) => (
  <div className={styles.page}>
    <h1>{heading}</h1>
    {children}
    <p className={styles.links}>
      <RouteLink to="/">ZAVO</RouteLink> <span aria-hidden="true">·</span>{' '}
      <RouteLink to="/privacy">Privacy</RouteLink>
    </p>
  </div>
);

const ContactLink = () => <a href={`mailto:${CONTACT_EMAIL}`}>{CONTACT_EMAIL}</a>;

const CONFIRMATION_TEXTS: Texts = {
  loading: 'Confirming your subscription…',
  success:
    'Thanks — your email is confirmed. You’ll hear from us when there is something worth saying, and every message carries an unsubscribe link.',
  already_done: 'This email was already confirmed. Nothing more to do.',
  invalid:
    'This confirmation link is invalid or has already been used. If you still want to subscribe, sign up again and we’ll send a fresh one.',
  error: 'Something went wrong reaching us. Please try the link again shortly.',
};

const UNSUBSCRIBE_WORDS: Readonly<
  Record<
    UnsubscribeFunction,
    {
      heading: string;
      doneHeading: string;
      busy: string;
      texts: Texts;
      check(token: string): Promise<LinkState>;
    }
  >
> = {
  'unsubscribe-marketing': {
    heading: 'Unsubscribe',
    doneHeading: 'Unsubscribed',
    busy: 'Unsubscribing…',
    texts: {
      loading: 'Checking your link…',
      valid: 'Stop receiving marketing email from ZAVO?',
      success:
        'Done — you won’t receive marketing email from us again. This doesn’t affect email about a DUDAriva account you hold, like a password reset.',
      already_done: 'You were already unsubscribed. Nothing more to do.',
      invalid: (
        <>
          This unsubscribe link is invalid. If you’re still receiving email you don’t want, write to{' '}
          <ContactLink /> and we’ll remove you by hand.
        </>
      ),
      error: (
        <>
          Something went wrong. Try again shortly, or write to <ContactLink />.
        </>
      ),
    },
    check: (token) => checkUnsubscribe('unsubscribe-marketing', token),
  },
  'handle-email-unsubscribe': {
    heading: 'Email preferences',
    doneHeading: 'Updated',
    busy: 'Updating…',
    texts: {
      loading: 'Checking your link…',
      valid: 'Stop receiving this kind of email from ZAVO?',
      success: 'Done — your preferences are updated.',
      already_done: 'Already updated. Nothing more to do.',
      invalid: (
        <>
          This link is invalid or has expired. Write to <ContactLink /> and we’ll sort it out.
        </>
      ),
      error: 'Something went wrong. Please try again shortly.',
    },
    check: (token) => checkUnsubscribe('handle-email-unsubscribe', token),
  },
};
