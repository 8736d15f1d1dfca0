/*
 * Supplies the form parts that the sign-in pages share: labelled fields, a password field that can
 * be uncovered, a submit button and the row of provider buttons. Values, errors and busy states
 * belong to the pages and come in as props. The one state kept here is whether a password is
 * shown, and it falls back to hidden whenever attention moves elsewhere.
 */
import {
  type ComponentProps,
  type FocusEvent,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from 'react';
import { type Provider, SIGN_IN_PROVIDERS } from '../../auth/sign-in-providers.ts';
import { onPageVisibilityChange } from '../../device/page-hidden.ts';
import { Button } from '../../ui/Button.tsx';
import { Field, FieldButton, TextInput } from '../../ui/Field.tsx';
import { EyeGlyph } from '../../ui/glyphs.tsx';
import styles from './AuthControls.module.css';
import { AUTH_WORDS } from './auth-words.ts';
import { AppleLogo, GoogleLogo } from './provider-logos.tsx';

export { Alert as AuthAlert, Notice as AuthNotice } from '../../ui/Message.tsx';

export function AuthField({
  label,
  hint,
  reveal,
  ...input
}: ComponentProps<'input'> & { label: string; hint?: ReactNode; reveal?: boolean }) {
  // Only a password field can be uncovered; with any other type, reveal has no effect. Both
  // candidates are defined outside this function, so typing does not remount the input and lose
  // its focus.
  const Input = reveal && input.type === 'password' ? PasswordField : TextInput;
  return (
    <Field label={label} hint={hint}>
      {(id) => <Input {...input} id={id} />}
    </Field>
  );
}

export const EmailField = ({
  value,
  onChange,
}: {
  value: string;
  onChange: (text: string) => void;
}) => (
  <AuthField
    label="Email"
    type="email"
    autoComplete="email"
    required
    placeholder="you@example.com"
    value={value}
    onChange={(event) => onChange(event.target.value)}
  />
);

/** A password that can be looked at while somebody works in its field, and only then. */
export function PasswordField(input: ComponentProps<'input'>) {
  const [shown, setShown] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  const button = useRef<HTMLButtonElement>(null);

  // Going to another window or tab hides the password, and coming back does not uncover it: that
  // takes a new press.
  useEffect(() => {
    const hide = () => setShown(false);
    window.addEventListener('blur', hide);
    const endSight = onPageVisibilityChange(hide);
    return () => {
      window.removeEventListener('blur', hide);
      endSight();
    };
  }, []);

  // relatedTarget is whatever receives the focus, or null if nothing does. Tabbing between the
  // field and its button keeps the password shown; every other target, null included, hides it.
  const hideWhenLeft = ({ relatedTarget }: FocusEvent) => {
    if (relatedTarget !== field.current && relatedTarget !== button.current) setShown(false);
  };
  const name = shown ? AUTH_WORDS.hidePassword : AUTH_WORDS.revealPassword;

  // The caller's props are spread first, so the type, ref and blur handling set here win over
  // them. Cancelling the default of pointer and mouse down keeps the focus in the field while the
  // button is pressed, so that the cursor stays where it was.
  return (
    <TextInput
      {...input}
      ref={field}
      type={shown ? 'text' : 'password'}
      autoCapitalize="none"
      spellCheck={false}
      onBlur={hideWhenLeft}
      end={
        <FieldButton
          ref={button}
          aria-label={name}
          title={name}
          aria-controls={input.id}
          onPointerDown={(event) => event.preventDefault()}
          onMouseDown={(event) => event.preventDefault()}
          onBlur={hideWhenLeft}
          onClick={() => setShown(!shown)}
        >
          <EyeGlyph crossed={shown} />
        </FieldButton>
      }
    />
  );
}

/**
 * Disabling it while busy also stops Enter in a field from submitting the form a second time.
 */
export const SubmitButton = ({ busy, children }: { busy: boolean; children: ReactNode }) => (
  <Button type="submit" wide disabled={busy}>
    {busy ? 'Working…' : children}
  </Button>
);

/**
 * Keyed by provider id. A provider added to SIGN_IN_PROVIDERS needs its logo here too.
 */
const LOGOS = { apple: AppleLogo, google: GoogleLogo };

/** Above the form for e-mail and password. */
export function ProviderButtons({
  onSelect,
  busy,
  verb,
  googleNote,
}: {
  onSelect: (provider: Provider) => void;
  /**
   * The provider being gone to, or null. While it is set all the buttons are disabled, but only
   * that provider's says "Redirecting…".
   */
  busy: Provider | null;
  verb: string;
  googleNote?: string;
}) {
  // Without providers the "or" has to go as well, as it would divide the form from nothing.
  if (SIGN_IN_PROVIDERS.length === 0) return null;
  const isGoogleThere = SIGN_IN_PROVIDERS.some(({ id }) => id === 'google');
  return (
    <>
      <div className={styles.providers}>
        {SIGN_IN_PROVIDERS.map(({ id, name }) => {
          const Logo = LOGOS[id];
          return (
            <Button
              key={id}
              look="outline"
              wide
              disabled={busy !== null}
              onClick={() => onSelect(id)}
            >
              <Logo />
              {busy === id ? 'Redirecting…' : `${verb} with ${name}`}
            </Button>
          );
        })}
        {googleNote && isGoogleThere && <p className={styles.small}>{googleNote}</p>}
      </div>
      <div className={styles.or} aria-hidden="true">
        or
      </div>
    </>
  );
}
