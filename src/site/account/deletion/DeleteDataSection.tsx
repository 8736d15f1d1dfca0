import { useState } from 'react';
import type { MirlAuthContextValue } from '../../auth/MirlAuthContext.tsx';
import { ConfirmedAct } from './ConfirmedAct.tsx';
import type { DataDeletionOutcome } from './deletion-runs.ts';
import { DELETION_WORDS } from './deletion-words.ts';
import { Items } from './Items.tsx';

const WORDS = DELETION_WORDS.data;

/** Empties the account and keeps it. */
export function DeleteDataSection({ auth }: { auth: MirlAuthContextValue }) {
  const [outcome, setOutcome] = useState<DataDeletionOutcome | null>(null);
  const [isWorking, setWorking] = useState(false);
  const run = async () => {
    setWorking(true);
    setOutcome(await deleteData());
    setWorking(false);
  };
  return (
    <section>
      <h2>{WORDS.heading}</h2>
      <p>{WORDS.introduction}</p>
      <p>{WORDS.what}</p>
      <Items heading={WORDS.keepsHeading} items={WORDS.keeps} level="h3" />
      <p>{WORDS.devices}</p>
      {outcome && <Outcome outcome={outcome} />}
      {!outcome && (isWorking || (!auth.loading && auth.user)) && (
        <ConfirmedAct
          key={auth.user?.id}
          user={auth.user}
          words={WORDS}
          isWorking={isWorking}
          onAct={() => void run()}
        />
      )}
    </section>
  );
}

function Outcome({ outcome }: { outcome: DataDeletionOutcome }) {
  const { title } = WORDS[outcome.kind];
  return (
    <p role={outcome.kind === 'done' ? 'status' : 'alert'}>
      <strong>{title}</strong> {textOf(outcome)}
    </p>
  );
}

function textOf(outcome: DataDeletionOutcome): string {
  if (outcome.kind === 'done') return WORDS.done.text;
  if (outcome.kind === 'partial') return WORDS.partial.text(outcome.failed);
  return outcome.ending.length > 0 ? WORDS.failed.ending(outcome.ending) : WORDS.failed.text;
}

async function deleteData(): Promise<DataDeletionOutcome> {
  try {
    const here = await import('./delete-here.ts');
    return await here.deleteData();
  } catch (error) {
    console.warn('[account] the data could not be deleted', error);
    return { kind: 'failed', ending: [] };
  }
}
