/*
 * Serves the pages behind emailed links: one confirms a subscription on opening, two others check
 * the link and wait for a press before they unsubscribe. The token comes from the address, goes to
 * a site function, and the reply is turned into a SubscriptionState that picks heading and text.
 * Answers are stored together with the token they concern, so a change of address makes an old
 * answer count for nothing. Confirmations are also remembered at module level, because posting one
 * uses up its token.
 */
import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { useSearchParams } from 'react-router';
import { CONTACT_EMAIL } from '../addresses/site-links.ts';
import { Button } from '../ui/Button.tsx';
import { Alert } from '../ui/Message.tsx';
import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { MailTo } from './common/PolicyPage.tsx';
import { getSiteFunction, postSiteFunction } from './common/site-functions.ts';
import styles from './SubscriptionPages.module.css';
import {
  afterAction,
  afterCheck,
  afterConfirming,
  type SubscriptionState,
} from './subscription-state.ts';

/*
 * Pages that links in the mailing list's letters open. Each link carries a token that counts once.
 */

const CONFIRM_META = {
  path: '/confirm-subscription',
  title: 'Confirm your subscription — ZAVO',
  description: 'Confirm your ZAVO email subscription.',
};

/**
 * Leaving out "valid" while requiring the rest makes the compiler ask for a text whenever a state
 * is added.
 */
const CONFIRMED: Readonly<Record<Exclude<SubscriptionState, 'valid'>, string>> = {
  loading: 'Confirming your subscription…',
  success:
    'Thanks — your email is confirmed. You’ll hear from us when there is something worth saying, and every message carries an unsubscribe link.',
  already_done: 'This email was already confirmed. Nothing more to do.',
  invalid:
    'This confirmation link is invalid or has already been used. If you still want to subscribe, sign up again and we’ll send a fresh one.',
  error: 'Something went wrong reaching us. Please try the link again shortly.',
};

/** Opening the link is the confirmation. */
export function ConfirmSubscription() {
  usePageMeta(CONFIRM_META);
  // confirmOnce is a module-level function, so its identity never changes and rendering again does
  // not restart the effect that asks.
  const state = useTokenState(confirmOnce);
  // There is no text for "valid", which has no meaning once a link has been posted, so it is shown
  // as an error.
  const text = CONFIRMED[state === 'valid' ? 'error' : state];
  return (
    <SubscriptionFrame heading={isDone(state) ? "You're subscribed" : 'Confirming'}>
      <StateText state={state}>{text}</StateText>
    </SubscriptionFrame>
  );
}

interface Unsubscribing {
  /**
   * One name for two requests: the GET checks the link, the POST carries out the removal.
   */
  siteFunction: string;
  heading: string;
  headingWhenDone: string;
  question: string;
  /**
   * Replaces the button's label while the post is under way; the idle label is "Unsubscribe" for
   * both kinds.
   */
  busy: string;
  /**
   * "valid" has no entry because the page shows the question and the button in that state.
   */
  texts: Readonly<Record<Exclude<SubscriptionState, 'valid'>, ReactNode>>;
}

const contact = <MailTo address={CONTACT_EMAIL} />;

const MARKETING: Unsubscribing = {
  siteFunction: 'unsubscribe-marketing',
  heading: 'Unsubscribe',
  headingWhenDone: 'Unsubscribed',
  question: 'Stop receiving marketing email from ZAVO?',
  busy: 'Unsubscribing…',
  texts: {
    loading: 'Checking your link…',
    success:
      'Done — you won’t receive marketing email from us again. This doesn’t affect email about a DUDAriva account you hold, like a password reset.',
    already_done: 'You were already unsubscribed. Nothing more to do.',
    invalid: (
      <>
        This unsubscribe link is invalid. If you’re still receiving email you don’t want, write to{' '}
        {contact} and we’ll remove you by hand.
      </>
    ),
    error: <>Something went wrong. Try again shortly, or write to {contact}.</>,
  },
};

const ONE_KIND: Unsubscribing = {
  siteFunction: 'handle-email-unsubscribe',
  heading: 'Email preferences',
  headingWhenDone: 'Updated',
  question: 'Stop receiving this kind of email from ZAVO?',
  busy: 'Updating…',
  texts: {
    loading: 'Checking your link…',
    success: 'Done — your preferences are updated.',
    already_done: 'Already updated. Nothing more to do.',
    invalid: <>This link is invalid or has expired. Write to {contact} and we’ll sort it out.</>,
    error: 'Something went wrong. Please try again shortly.',
  },
};

const MARKETING_META = {
  path: '/unsubscribe-marketing',
  title: 'Unsubscribe — ZAVO',
  description: 'Unsubscribe from ZAVO marketing email.',
};

export function UnsubscribeMarketing() {
  usePageMeta(MARKETING_META);
  return <UnsubscribePage {...MARKETING} />;
}

const ONE_KIND_META = {
  path: '/unsubscribe',
  title: 'Email preferences — ZAVO',
  description: 'Manage which ZAVO emails you receive.',
};

export function Unsubscribe() {
  usePageMeta(ONE_KIND_META);
  return <UnsubscribePage {...ONE_KIND} />;
}

/** Asks first: a mail program that opens every link must not take anybody off the list. */
function UnsubscribePage({
  siteFunction,
  heading,
  headingWhenDone,
  question,
  busy,
  texts,
}: Unsubscribing) {
  const token = useToken();
  // useTokenState lists this function among its effect's dependencies. Without useCallback each
  // stored answer would cause a render, the render a new function, and the new function another
  // request, without end.
  const check = useCallback(
    async (asked: string) => afterCheck(await getSiteFunction(siteFunction, { token: asked })),
    [siteFunction],
  );
  const checked = useTokenState(check);
  // Holds the outcome of a press, apart from the outcome of the check, and is undefined until the
  // first press.
  const [answer, setAnswer] = useState<{ token: string; state: SubscriptionState | 'busy' }>();
  // A press made for another token does not count: after pressing on link "a" and moving to "b",
  // this is null and the page follows the check of "b".
  const acted = answer?.token === token ? answer.state : null;
  const isBusy = acted === 'busy';
  // While busy the checked state, "valid", stays in force, so the disabled button remains on the
  // page. Once the post is answered, its result takes over, for instance "success" in place of
  // "valid".
  const state = acted === 'busy' || acted === null ? checked : acted;

  const unsubscribe = async () => {
    // Set before the request starts, so the button is disabled while the answer is awaited.
    setAnswer({ token, state: 'busy' });
    const result = await postSiteFunction(siteFunction, { token });
    // The token here is the one from the moment of the press. If a press for another token has
    // been recorded since, that record stays and this result is dropped.
    setAnswer((now) => (now?.token === token ? { token, state: afterAction(result) } : now));
  };

  return (
    <SubscriptionFrame heading={isDone(state) ? headingWhenDone : heading}>
      {state === 'valid' ? (
        <>
          <p>{question}</p>
          <Button disabled={isBusy} onClick={unsubscribe}>
            {isBusy ? busy : 'Unsubscribe'}
          </Button>
        </>
      ) : (
        <StateText state={state}>{texts[state]}</StateText>
      )}
    </SubscriptionFrame>
  );
}

const isDone = (state: SubscriptionState) => state === 'success' || state === 'already_done';

/**
 * Failures go through Alert; the other states are a plain paragraph, marked busy for assistive
 * technology while loading.
 */
const StateText = ({ state, children }: { state: SubscriptionState; children: ReactNode }) =>
  state === 'invalid' || state === 'error' ? (
    <Alert>{children}</Alert>
  ) : (
    <p aria-busy={state === 'loading'}>{children}</p>
  );

const SubscriptionFrame = ({ heading, children }: { heading: string; children: ReactNode }) => (
  <div className={styles.page}>
    <h1>{heading}</h1>
    <div className={styles.body}>{children}</div>
    <p className={styles.foot}>
      <RouteLink to="/">ZAVO</RouteLink> · <RouteLink to="/privacy">Privacy</RouteLink>
    </p>
  </div>
);

/**
 * A missing token and an empty one both become an empty string, which useTokenState reports as
 * invalid.
 */
const useToken = (): string => useSearchParams()[0].get('token') ?? '';

/** What asking about the link's token gave. An answer about an earlier token is dropped. */
function useTokenState(ask: (token: string) => Promise<SubscriptionState>): SubscriptionState {
  const token = useToken();
  const [answer, setAnswer] = useState<{ token: string; state: SubscriptionState }>();
  useEffect(() => {
    // Without a token there is nothing to ask, so no request goes out.
    if (!token) return;
    let isCurrent = true;
    void ask(token).then((state) => {
      if (isCurrent) setAnswer({ token, state });
    });
    // Runs when the token changes or the page unmounts, and turns a reply still on its way into a
    // no-op.
    return () => {
      isCurrent = false;
    };
  }, [ask, token]);
  if (!token) return 'invalid';
  // Right after the address changes, the stored answer still concerns the old token. Comparing
  // tokens gives "loading" in that very render, so the old result does not flash up under the new
  // link.
  return answer?.token === token ? answer.state : 'loading';
}

/**
 * Kept outside the component so that it outlasts a remount; it lasts until the site is loaded
 * anew.
 */
const confirmations = new Map<string, Promise<SubscriptionState>>();

/** A page that is drawn twice must not spend the token twice: the second answer would be a refusal. */
function confirmOnce(token: string): Promise<SubscriptionState> {
  const known = confirmations.get(token);
  // Also returns a promise that is still pending, so two quick calls share one request.
  if (known) return known;
  const asked = postSiteFunction('confirm-marketing-subscription', { token }).then((result) => {
    // Nothing was spent if nothing arrived.
    if (result.transportFailed) confirmations.delete(token);
    // The caller gets a state even after a transport failure; forgetting the token only lets a
    // later call post again.
    return afterConfirming(result);
  });
  // Callbacks given to then run later, not during this call, so the entry is in place before the
  // deletion above could happen.
  confirmations.set(token, asked);
  return asked;
}
