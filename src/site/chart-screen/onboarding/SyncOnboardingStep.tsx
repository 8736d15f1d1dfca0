/*
 * Explains what settings sync sends and keeps, and asks for consent to it. Accepting looks up the
 * sync session and records the consent for it; the step ends only once that has succeeded.
 * Declining ends the step at once and records nothing here.
 */
import { useState } from 'react';
import { hostPlatform } from '../../storage/host-platform.ts';
import { grantConsent, SETTINGS_SLICE } from '../../sync/consent-records.ts';
import { SettingsConsentCopy as CONSENT } from '../../sync/settings/settings-consent-words.ts';
import { currentSyncSession } from '../../sync/sync-session.ts';
import { Button } from '../../ui/Button.tsx';
import { GateDialog } from '../gates/GateDialog.tsx';
import { SYNC_STEP_COPY as WORDS } from './onboarding-words.ts';

/** Offers to let the settings follow the account. */
export function SyncOnboardingStep({ onDone }: { onDone(): void }) {
  // Disables both buttons, so that declining can't end the step while a consent is still being
  // recorded.
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const accept = async () => {
    setBusy(true);
    setError(null);
    // An exception becomes a sentence too, so below there are just two outcomes: null for done, or
    // words to show.
    const failure = await turnOn().catch(() => CONSENT.withdrawIncomplete);
    // Leaves `busy` set, as the step is about to go away. Only a failure gives the buttons back,
    // for another try or for declining.
    if (failure === null) return onDone();
    setBusy(false);
    setError(failure);
  };
  return (
    <GateDialog
      eyebrow={WORDS.eyebrow}
      title={WORDS.title}
      tag={WORDS.recommendedTag}
      error={error}
      footer={
        <>
          <Button disabled={busy} data-testid="onboarding.sync.accept" onClick={accept}>
            {WORDS.accept}
          </Button>
          <Button
            look="plain"
            disabled={busy}
            data-testid="onboarding.sync.decline"
            onClick={onDone}
          >
            {WORDS.decline}
          </Button>
          <small>{WORDS.declineNote}</small>
        </>
      }
    >
      <p>{WORDS.body}</p>
      <p>
        <strong>{CONSENT.explanation}</strong>
      </p>
      <p>{CONSENT.whatLeaves}</p>
      <p>{CONSENT.whatStays}</p>
      <p>{CONSENT.boatsTravel}</p>
      <p>{CONSENT.safetyPromise}</p>
      <p>{CONSENT.whereItGoes}</p>
    </GateDialog>
  );
}

/** Answers the sentence to show, or null when settings sync is on. */
async function turnOn(): Promise<string | null> {
  // The consent is recorded against a session, so without one nothing is attempted and the reader
  // is told that sync is unavailable.
  const session = await currentSyncSession();
  if (!session) return CONSENT.unavailable;
  const { ok } = await grantConsent(SETTINGS_SLICE, hostPlatform, session);
  return ok ? null : CONSENT.withdrawIncomplete;
}
