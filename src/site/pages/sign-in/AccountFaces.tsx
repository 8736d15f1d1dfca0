/*
 * Draws the small pieces that the sign-in and sign-up pages show around an account: a choice
 * between having one and needing one, a note for an address that may be known already, and the
 * panel for a newly created account, which contains that note. Nothing here keeps state. Buttons
 * hand each press to the caller's callbacks, while the note's links navigate by themselves and
 * take the return path with them.
 */
import { Link } from 'react-router';
import { withReturnTo } from '../../addresses/return-to.ts';
import { Button } from '../../ui/Button.tsx';
import controls from './AuthControls.module.css';
import { AuthNotice } from './AuthControls.tsx';
import styles from './auth-page.module.css';
import { AUTH_WORDS } from './auth-words.ts';
import { chooserState } from './chooser-state.ts';

export const AccountChooser = ({
  onHaveAccount,
  onNeedAccount,
}: {
  onHaveAccount: () => void;
  onNeedAccount: () => void;
}) => (
  <div className={styles.choices}>
    <Button wide onClick={onHaveAccount}>
      {AUTH_WORDS.haveAccount}
    </Button>
    <Button look="outline" wide onClick={onNeedAccount}>
      {AUTH_WORDS.needAccount}
    </Button>
  </div>
);

/** For whoever has forgotten that they signed up before. */
export function KnownAddressNote({
  email,
  returnPath,
}: {
  /**
   * Goes to the sign-in page in the router's state rather than in the link's address, so it does
   * not appear in the URL.
   */
  email: string;
  returnPath: string | null;
}) {
  const words = AUTH_WORDS.knownAddress;
  return (
    <p className={controls.small}>
      {words.before}
      <Link to={withReturnTo('/signin', returnPath)} state={chooserState(email)}>
        {words.signIn}
      </Link>
      {words.between}
      <Link to={withReturnTo('/forgot-password', returnPath)}>{words.reset}</Link>
      {words.after}
    </p>
  );
}

export const AccountCreatedPanel = ({
  email,
  returnPath,
  onSignIn,
  onStartAgain,
}: {
  email: string;
  returnPath: string | null;
  onSignIn: () => void;
  onStartAgain: () => void;
}) => (
  <>
    <AuthNotice>{AUTH_WORDS.createdBody(email)}</AuthNotice>
    <p className={controls.small}>{AUTH_WORDS.createdSpamNote}</p>
    <KnownAddressNote email={email} returnPath={returnPath} />
    <Button wide onClick={onSignIn}>
      {AUTH_WORDS.createdAct}
    </Button>
    <Button look="plain" onClick={onStartAgain}>
      {AUTH_WORDS.createdWrongAddress}
    </Button>
  </>
);
