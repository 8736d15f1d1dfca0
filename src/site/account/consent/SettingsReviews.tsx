import { type ReactNode, useEffect, useId, useState } from 'react';
import { formatLength } from '../../../lib/units.ts';
import { type BoatRecord, boatDisplayName } from '../../boats/boat.ts';
import { boatStore } from '../../boats/boat-store.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import {
  type ReviewAnswer,
  resolveBoatReview,
  resolveSettingReview,
} from '../../sync/settings/review-actions.ts';
import type { SettingValue } from '../../sync/settings/setting-values.ts';
import { SettingsConsentCopy as WORDS } from '../../sync/settings/settings-consent-words.ts';
import type { SettingReview } from '../../sync/settings/settings-store.ts';
import { Button } from '../../ui/Button.tsx';
import { Alert } from '../../ui/Message.tsx';
import styles from './consent.module.css';

/** A safety setting that is another one on the account. */
export function SafetyReview({
  userId,
  review,
  onAnswered,
}: {
  userId: string;
  review: SettingReview;
  onAnswered(): unknown;
}) {
  const [notice, setNotice] = useState('');
  const answer = async (given: ReviewAnswer) => {
    const isUsable = await resolveSettingReview(hostPlatform, userId, review, given);
    if (isUsable) await onAnswered();
    else setNotice(WORDS.reviewNotUsable);
  };
  const { key, localValue, remoteValue, remoteDeviceId, remoteUpdatedAt } = review;
  const label = key === 'safety.showDepthWash' ? WORDS.reviewDepthShading : key;
  const from = `${WORDS.reviewFromDevice} ${remoteDeviceId || '(not recorded)'} · ${TIME.format(remoteUpdatedAt)}`;
  return (
    <Review
      title={WORDS.reviewTitle}
      body={WORDS.reviewBody}
      rows={[[label, settingValueText(localValue), settingValueText(remoteValue)]]}
      answers={{ keepThisDevice: WORDS.reviewKeepThisDevice, takeAccount: WORDS.reviewTakeAccount }}
      onAnswer={answer}
    >
      <p className={styles.note}>{from}</p>
      <Alert>{notice}</Alert>
    </Review>
  );
}

/** The numbers that this device's chart goes by were changed elsewhere. */
export function BoatReview({
  userId,
  theirs,
  onAnswered,
}: {
  userId: string;
  theirs: BoatRecord;
  onAnswered(): unknown;
}) {
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const [ours, setOurs] = useState<BoatRecord | null>(null);
  useEffect(() => {
    boatStore(hostPlatform)
      .get(userId, theirs.id)
      .then(setOurs, () => undefined);
  }, [userId, theirs]);
  const figure = (metres: number | null | undefined) =>
    typeof metres === 'number' ? formatLength(metres, units, 2) : WORDS.boatReviewNotRecorded;
  const row = (label: string, name: 'draftMeters' | 'underKeelMarginMeters' | 'airDraftMeters') =>
    [label, figure(ours?.[name]), figure(theirs[name])] as const;
  return (
    <Review
      title={WORDS.boatReviewTitle}
      body={WORDS.boatReviewBody}
      rows={[
        row(WORDS.boatReviewDraft, 'draftMeters'),
        row(WORDS.boatReviewMargin, 'underKeelMarginMeters'),
        row(WORDS.boatReviewAirDraft, 'airDraftMeters'),
      ]}
      answers={{ keepThisDevice: WORDS.boatReviewKeep, takeAccount: WORDS.boatReviewTake }}
      onAnswer={async (given) => {
        await resolveBoatReview(hostPlatform, userId, theirs, given);
        await onAnswered();
      }}
    >
      <strong>{boatDisplayName(theirs)}</strong>
    </Review>
  );
}

const ANSWERS = ['keepThisDevice', 'takeAccount'] as const;
const NOT_SAVED = 'Your answer could not be saved. Nothing has changed; try again.';

function Review({
  title,
  body,
  rows,
  answers,
  onAnswer,
  children,
}: {
  title: string;
  body: string;
  /** What it is, here, and on the account. */
  rows: readonly (readonly [string, string, string])[];
  answers: Readonly<Record<ReviewAnswer, string>>;
  onAnswer(answer: ReviewAnswer): Promise<void>;
  children: ReactNode;
}) {
  const id = useId();
  const [isBusy, setBusy] = useState(false);
  const [problem, setProblem] = useState('');
  const answer = async (given: ReviewAnswer) => {
    setBusy(true);
    setProblem('');
    await onAnswer(given).catch(() => setProblem(NOT_SAVED));
    setBusy(false);
  };
  return (
    <section className={styles.review} aria-labelledby={id}>
      <h4 id={id}>{title}</h4>
      <p>{body}</p>
      {children}
      <table>
        <thead>
          <tr>
            <td />
            <th scope="col">{WORDS.reviewThisDevice}</th>
            <th scope="col">{WORDS.reviewTheAccount}</th>
          </tr>
        </thead>
        <tbody>
          {rows.map(([label, here, there]) => (
            <tr key={label}>
              <th scope="row">{label}</th>
              <td>{here}</td>
              <td>{there}</td>
            </tr>
          ))}
        </tbody>
      </table>
      <Alert>{problem}</Alert>
      <div className={styles.answers}>
        {ANSWERS.map((each) => (
          <Button key={each} look="outline" disabled={isBusy} onClick={() => answer(each)}>
            {answers[each]}
          </Button>
        ))}
      </div>
    </section>
  );
}

const TIME = new Intl.DateTimeFormat(undefined, {
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
});

function settingValueText(value: SettingValue): string {
  if (value === null) return 'Not set';
  if (typeof value === 'boolean') return value ? 'On' : 'Off';
  return Array.isArray(value) ? value.join(', ') : String(value);
}
