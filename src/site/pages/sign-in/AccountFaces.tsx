import { Button } from '../../ui/Button.tsx';
import controls from './AuthControls.module.css';
import { AuthNotice } from './AuthControls.tsx';
import styles from './auth-page.module.css';
import { AUTH_WORDS } from './auth-words.ts';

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

export const AccountCreatedPanel = ({
  email,
  onSignIn,
  onStartAgain,
}: {
  email: string;
  onSignIn: () => void;
  onStartAgain: () => void;
}) => (
  <>
    <AuthNotice>{AUTH_WORDS.createdBody(email)}</AuthNotice>
    <p className={controls.small}>{AUTH_WORDS.createdSpamNote}</p>
    <Button wide onClick={onSignIn}>
      {AUTH_WORDS.createdAct}
    </Button>
    <Button look="plain" onClick={onStartAgain}>
      {AUTH_WORDS.createdWrongAddress}
    </Button>
  </>
);
