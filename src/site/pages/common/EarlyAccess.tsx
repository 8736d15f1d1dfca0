/*
 * Shows a section where a reader leaves an email address for a named list. The form is offered
 * only when the build has a captcha site key and the site functions are configured; otherwise one
 * sentence stands in its place. On submit the captcha token is fetched first, then address, list
 * name and token are posted together. Whatever comes back is turned into a standing, which decides
 * between form, error and thanks.
 */
import { type FormEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { BUILD_SETTINGS } from '../../build-settings.ts';
import { Button } from '../../ui/Button.tsx';
import { TextInput } from '../../ui/Field.tsx';
import { Alert } from '../../ui/Message.tsx';
import { addCaptchaScript, Captcha } from './captcha.ts';
import styles from './EarlyAccess.module.css';
import { postSiteFunction, SITE_FUNCTIONS_CONFIGURED } from './site-functions.ts';

const EARLY_ACCESS_SOURCE = 'mirl-early-access';

const WORDS = {
  soon: 'Early-access signup opens here shortly.',
  label: 'Email address',
  example: 'you@example.com',
  request: 'Request access',
  sending: 'Sending…',
  note: 'We’ll email you once to confirm, and again when access opens. Nothing else. Unsubscribe from any message.',
  confirm: 'Check your inbox to confirm.',
  captcha: "The captcha didn't load. Please refresh and try again.",
  unreachable: "We couldn't reach the server. Please try again shortly.",
  refused: "That didn't work. Please try again.",
};

/** Where a reader asks to be told when the platform opens. `source` names the list. */
export const EarlyAccessSection = ({
  eyebrow,
  heading,
  source,
  children,
}: {
  eyebrow: string;
  heading: string;
  /**
   * Left out, it goes on as undefined, so the form's own default applies; an empty string would
   * not bring in that default.
   */
  source?: string;
  children: ReactNode;
}) => (
  <section id="early-access" className={styles.section}>
    <div className={styles.column}>
      <div>
        <p className={styles.eyebrow}>{eyebrow}</p>
        <h2>{heading}</h2>
      </div>
      <p>{children}</p>
      <EarlyAccessForm source={source} />
    </div>
  </section>
);

/**
 * A message exists only on the two finished kinds, so `kind` has to be checked before it is read.
 */
type Standing = { kind: 'idle' | 'submitting' } | { kind: 'error' | 'success'; message: string };

export function EarlyAccessForm({ source = EARLY_ACCESS_SOURCE }: { source?: string }) {
  const isOffered = BUILD_SETTINGS.captchaSiteKey !== '' && SITE_FUNCTIONS_CONFIGURED;
  const [email, setEmail] = useState('');
  const [standing, setStanding] = useState<Standing>({ kind: 'idle' });
  // The element stays mounted whichever branch is drawn, so the captcha keeps its place between
  // attempts.
  const host = useRef<HTMLDivElement>(null);
  // The initialiser runs on mount, not on each render, so later attempts reuse this instance.
  const [captcha] = useState(() => new Captcha());
  useEffect(() => {
    if (isOffered) addCaptchaScript();
  }, [isOffered]);
  if (!isOffered) return <p className={styles.note}>{WORDS.soon}</p>;

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    const address = email.trim();
    // Spaces alone count as empty here, and a second submit during a running one is dropped.
    if (standing.kind === 'submitting' || address === '') return;
    setStanding({ kind: 'submitting' });
    const outcome = await request(address, source, () => captcha.token(host.current));
    // After an error the address stays in the field for another try.
    if (outcome.kind === 'success') setEmail('');
    setStanding(outcome);
  };
  const isBusy = standing.kind === 'submitting';
  return (
    <>
      {standing.kind === 'success' ? (
        <p role="status">{standing.message}</p>
      ) : (
        <>
          <form className={styles.form} onSubmit={submit}>
            <label className="mirl-hidden" htmlFor="early-access-email">
              {WORDS.label}
            </label>
            <TextInput
              id="early-access-email"
              type="email"
              required
              autoComplete="email"
              placeholder={WORDS.example}
              value={email}
              onChange={(event) => setEmail(event.target.value)}
            />
            <Button type="submit" disabled={isBusy}>
              {isBusy ? WORDS.sending : WORDS.request}
            </Button>
          </form>
          {standing.kind === 'error' && <Alert>{standing.message}</Alert>}
          <p className={styles.note}>{WORDS.note}</p>
        </>
      )}
      <div ref={host} />
    </>
  );
}

async function request(
  email: string,
  source: string,
  proveHuman: () => Promise<string>,
): Promise<Standing> {
  const failed = (message: string): Standing => ({ kind: 'error', message });
  let token: string;
  try {
    token = await proveHuman();
  } catch {
    return failed(WORDS.captcha);
  }
  const { ok, data, transportFailed } = await postSiteFunction('subscribe-marketing', {
    email,
    source,
    turnstile_token: token,
  });
  if (transportFailed) return failed(WORDS.unreachable);
  // Anything but a non-empty string falls back: a `message` of 42 or '' gives the fixed wording.
  const said = (text: unknown, otherwise: string) =>
    (typeof text === 'string' && text) || otherwise;
  // An ok status is not enough: `{ success: 'true' }` still ends as an error.
  return ok && data?.success === true
    ? { kind: 'success', message: said(data.message, WORDS.confirm) }
    : failed(said(data?.error, WORDS.refused));
}
