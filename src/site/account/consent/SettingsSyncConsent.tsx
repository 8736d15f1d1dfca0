import { useAccountValue } from '../../records/use-account-value.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import { mayUploadUnder } from '../../sync/consent-acts.ts';
import { SETTINGS_SLICE } from '../../sync/consent-records.ts';
import {
  GARAGE_CLIENT_BYTE_BUDGET,
  garageSyncedValueByteCount,
} from '../../sync/settings/garage-wire.ts';
import { requestSettingsSync } from '../../sync/settings/request-settings-sync.ts';
import {
  settingsWordsCoverBrowserBoats,
  SettingsConsentCopy as WORDS,
} from '../../sync/settings/settings-consent-words.ts';
import { SettingsStore } from '../../sync/settings/settings-store.ts';
import { Button } from '../../ui/Button.tsx';
import { ConsentCard } from './ConsentCard.tsx';
import { BoatReview, SafetyReview } from './SettingsReviews.tsx';
import { useConsent } from './use-consent.ts';

const CONSENT_WORDS = {
  turnOn: `${WORDS.turnOn}…`,
  withdrawWorking: `${WORDS.turnOff}…`,
};

const SUMMARIES = {
  on: WORDS.onSummary,
  pending: WORDS.pendingSummary,
  off: WORDS.offSummary,
  unreadable: WORDS.statusUnreadable,
};

/** What a run finds shows in the records that it changes, so its answer isn't needed. */
const syncNow = () => requestSettingsSync().catch(() => undefined);

const store = new SettingsStore(hostPlatform);

/** Whether settings and boats follow the account, and what only the user can decide about them. */
export function SettingsSyncConsent({ userId }: { userId: string }) {
  const consent = useConsent(SETTINGS_SLICE, CONSENT_WORDS, syncNow);
  const { reviews, heldBoats, garage } = useAccountValue(store.watchFacts, userId, store.noFacts);
  const { state } = consent;
  const isOn = state.kind === 'ready' && state.status === 'on';
  const coversBoats = isOn && mayUploadUnder(state.acts, settingsWordsCoverBrowserBoats);
  const isTooLarge =
    garage !== null && garageSyncedValueByteCount(garage.value) > GARAGE_CLIENT_BYTE_BUDGET;
  return (
    <ConsentCard
      id="settings-sync"
      words={WORDS}
      details={[
        WORDS.whatLeaves,
        WORDS.whatStays,
        WORDS.boatsTravel,
        WORDS.safetyPromise,
        WORDS.whereItGoes,
        WORDS.browserStorageCaveat,
      ]}
      summaries={SUMMARIES}
      consent={consent}
      questions={
        <>
          {heldBoats.map((boat) => (
            <BoatReview key={boat.id} userId={userId} theirs={boat} onAnswered={syncNow} />
          ))}
          {reviews.map((review) => (
            <SafetyReview key={review.key} userId={userId} review={review} onAnswered={syncNow} />
          ))}
        </>
      }
    >
      {isOn && !coversBoats && (
        <>
          <p>{WORDS.boatsNotIncluded}</p>
          <Button look="outline" onClick={consent.grant}>
            {WORDS.includeBoats}
          </Button>
        </>
      )}
      {isOn && isTooLarge && <p role="status">{WORDS.garageTooLarge}</p>}
    </ConsentCard>
  );
}
