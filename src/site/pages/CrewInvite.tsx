/*
 * Opens a crew link in steps: the code is read from the address and checked for its form, then the
 * page explains the link, and only a press of the button sends the claim. The answer replaces the
 * explanation and decides which next step is offered. The page component owns the claim state, and
 * the two views only get it along with a callback. Signing in leads away and back to the same
 * address, where the claim still has to be pressed.
 */
import { type ReactNode, useState } from 'react';
import { Link, useLocation, useParams } from 'react-router';
import { signInPathWithReturn } from '../addresses/return-to.ts';
import { APP_STORE_URL } from '../addresses/site-links.ts';
import { useSignedInIdentity } from '../auth/signed-in-identity.ts';
import {
  BROKEN_LINK_WORDS,
  crewClaimOutcomeCopy,
  linkKindSentence,
  LANDING_WORDS as WORDS,
} from '../crew/claim-words.ts';
import type { ClaimOutcome } from '../crew/crew-records.ts';
import {
  declaredLinkKind,
  groupInviteToken,
  inviteAppLink,
  isInviteToken,
  normaliseInviteToken,
} from '../crew/crew-token.ts';
import { useCopied } from '../crew/use-copied.ts';
import { Button, buttonClass } from '../ui/Button.tsx';
import { Card } from '../ui/Card.tsx';
import { useHasScreen } from '../ui/has-screen.ts';
import { usePageMeta } from '../ui/use-page-meta.ts';
import styles from './Crew.module.css';

/**
 * Where a crew invitation or referral link opens. The server is asked only when the user says so: else
 * anybody could try codes here and learn about other people's invitations.
 */
export default function CrewInvitePage() {
  usePageMeta({
    // The address for sharing leaves out the code, which would let others use the invite.
    path: '/crew',
    title: 'Your DUDAriva link — DUDAriva',
    description: 'Somebody sent you a DUDAriva link. Open it to see what it is.',
  });
  // Normalised once, so the form check, the claim, the app link and the code shown all work on the
  // same text.
  const token = normaliseInviteToken(useParams().token ?? '');
  const [outcome, setOutcome] = useState<ClaimOutcome | null>(null);
  const [isClaiming, setClaiming] = useState(false);
  // claimWhenLoaded turns failures into an outcome instead of rejecting, so the last line is
  // reached and the button doesn't stay disabled. The old outcome is kept during a retry, which
  // leaves the answer view in place until the new one arrives.
  const claim = async () => {
    setClaiming(true);
    setOutcome(await claimWhenLoaded(token));
    setClaiming(false);
  };
  // Stands below the hooks, which have to run on each render whatever the code looks like.
  if (!isInviteToken(token)) return <BrokenLink />;
  if (outcome) return <Claimed outcome={outcome} isClaiming={isClaiming} onRetry={claim} />;
  return <Unopened token={token} isClaiming={isClaiming} onClaim={claim} />;
}

async function claimWhenLoaded(token: string): Promise<ClaimOutcome> {
  try {
    // Imported inside the `try`, so a client that fails to load is handled like a failed claim.
    const { claimInvite } = await import('../crew/crew-client.ts');
    // The `await` matters: without it a rejection would pass by the `catch` and reach the caller.
    return await claimInvite(token);
  } catch {
    // Of the outcomes, "unreadable" is the one for which Claimed shows the button to try again.
    return { kind: 'unreadable', message: 'the crew client could not be loaded' };
  }
}

const BrokenLink = () => (
  <div className={styles.page}>
    <h1>{BROKEN_LINK_WORDS.title}</h1>
    <p>{BROKEN_LINK_WORDS.why}</p>
    <p>{BROKEN_LINK_WORDS.whatToDo}</p>
    <AboutLink />
  </div>
);

/**
 * Shows the answer with the step that fits it: the crew page if the copy offers it, sign-in for
 * "signed-out", another try for "unreadable". An outcome without any of these leaves just the text
 * and the link about the app.
 */
function Claimed({
  outcome,
  isClaiming,
  onRetry,
}: {
  outcome: ClaimOutcome;
  isClaiming: boolean;
  onRetry(): void;
}) {
  // Path and query together bring the user back to this very link after signing in.
  const { pathname, search } = useLocation();
  const { title, body, offersCrewPage } = crewClaimOutcomeCopy(outcome);
  return (
    <div className={styles.page}>
      <Head title={title} />
      <p role="status">{body}</p>
      <div className={styles.group}>
        {offersCrewPage && (
          <Link to="/crew" className={buttonClass('filled')}>
            {WORDS.openCrew}
          </Link>
        )}
        {outcome.kind === 'signed-out' && (
          <Link to={signInPathWithReturn(pathname + search)} className={buttonClass('filled')}>
            {WORDS.signIn}
          </Link>
        )}
        {outcome.kind === 'unreadable' && (
          <Button disabled={isClaiming} onClick={onRetry}>
            {isClaiming ? WORDS.opening : WORDS.again}
          </Button>
        )}
        <AboutLink />
      </div>
    </div>
  );
}

/**
 * The view before any claim. Signed-in users get the button and read for which account it opens,
 * while others get a link to sign in. Opening in the app and copying the code are offered in both
 * cases.
 */
function Unopened({
  token,
  isClaiming,
  onClaim,
}: {
  token: string;
  isClaiming: boolean;
  onClaim(): void;
}) {
  // The query has two uses: it declares which kind of link this is, and it goes into the return
  // address so that the kind is still known after sign-in. What it declares hasn't been checked
  // with the server.
  const { pathname, search } = useLocation();
  const identity = useSignedInIdentity();
  const { copied, copy } = useCopied<'code'>();
  // The grouped form is for reading and copying. The app link takes the token as it is.
  const code = groupInviteToken(token);
  return (
    <div className={styles.page}>
      <Head title={WORDS.title} />
      <p>{linkKindSentence(declaredLinkKind(search))}</p>
      <p className={styles.note}>{WORDS.unchecked}</p>
      {identity ? (
        // It can be opened once, and a family may share this browser.
        <Way note={`${WORDS.openedFor(identity.email ?? identity.userId)} ${WORDS.openNote}`}>
          <Button disabled={isClaiming} onClick={onClaim}>
            {isClaiming ? WORDS.opening : WORDS.open}
          </Button>
        </Way>
      ) : (
        <Way note={WORDS.signInNote}>
          <Link to={signInPathWithReturn(pathname + search)} className={buttonClass('filled')}>
            {WORDS.signIn}
          </Link>
        </Way>
      )}
      <Way note={WORDS.inAppNote}>
        <a href={inviteAppLink(token)} className={buttonClass('outline')}>
          {WORDS.inApp}
        </a>
      </Way>
      <Card className={styles.byHand}>
        <h2>{WORDS.byHand}</h2>
        <p>{WORDS.byHandNote}</p>
        <div className={styles.code}>
          <code>{code}</code>
          <Button look="outline" onClick={() => copy('code', code)}>
            {copied ? WORDS.copied : WORDS.copy}
          </Button>
        </div>
      </Card>
      {APP_STORE_URL && (
        <section className={styles.group}>
          <h2>{WORDS.noApp}</h2>
          <p>{WORDS.noAppNote}</p>
          <a href={APP_STORE_URL} rel="noreferrer" className={buttonClass('outline')}>
            {WORDS.appStore}
          </a>
          <AboutLink />
        </section>
      )}
      <p className={styles.note}>{WORDS.rules}</p>
    </div>
  );
}

const Head = ({ title }: { title: string }) => (
  <header>
    <p className={styles.eyebrow}>{WORDS.brand}</p>
    <h1>{title}</h1>
  </header>
);

/** One way to open the link, and what it takes. */
const Way = ({ note, children }: { note: string; children: ReactNode }) => (
  <div className={styles.group}>
    {children}
    <p className={styles.note}>{note}</p>
  </div>
);

/**
 * Gives no link where the build has no such screen, so it can't lead nowhere.
 */
function AboutLink() {
  const hasScreen = useHasScreen();
  return hasScreen('/mirl') ? <Link to="/mirl">{WORDS.about}</Link> : null;
}
