import { useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import {
  readRememberedReturnTo,
  readReturnTo,
  rememberReturnTo,
} from '../../addresses/return-to.ts';
import { useMirlAuth } from '../../auth/MirlAuthContext.tsx';
import type { Provider } from '../../auth/sign-in-providers.ts';
import { HOST_AUTH_FLAGS } from './auth-words.ts';

/** What a form of the sign-in pages shows while it asks the backend, and after it was refused. */
export function useAttempt() {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  /** True when the step succeeded; otherwise the alert holds its sentence. */
  const attempt = async (step: () => Promise<string | null>): Promise<boolean> => {
    setBusy(true);
    setError(null);
    const sentence = await step();
    setBusy(false);
    setError(sentence);
    return sentence === null;
  };
  return { busy, error, setError, attempt };
}

/** Where the sign-in and sign-up pages lead, and their buttons for other accounts. */
export function useSignInRoads(setError: (sentence: string | null) => void) {
  const { session, loading, signInWithProvider } = useMirlAuth();
  const returnPath = readReturnTo(useLocation().search);
  const [remembered] = useState(readRememberedReturnTo);
  const [provider, setProvider] = useState<Provider | null>(null);

  useEffect(() => {
    // Back from the provider may show this page just as it was left.
    const freeButtons = (event: PageTransitionEvent) => {
      if (event.persisted) setProvider(null);
    };
    window.addEventListener('pageshow', freeButtons);
    return () => window.removeEventListener('pageshow', freeButtons);
  }, []);

  const onSelect = async (chosen: Provider) => {
    setProvider(chosen);
    setError(null);
    rememberReturnTo(returnPath);
    const sentence = await signInWithProvider(chosen);
    if (sentence === null) return;
    setProvider(null);
    setError(sentence);
  };

  return {
    returnPath,
    /** Set once somebody is signed in: the page's work is done. */
    onward: !loading && session ? (returnPath ?? remembered ?? '/account') : null,
    providers: {
      verb: 'Continue',
      busy: provider,
      googleNote: HOST_AUTH_FLAGS.googleNote,
      onSelect,
    },
  };
}
