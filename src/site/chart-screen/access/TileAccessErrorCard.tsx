import type { TileAccessError } from '../../tiles/tile-access-error.ts';
import { Button } from '../../ui/Button.tsx';
import { SfIcon } from '../../ui/icons/SfIcon.tsx';
import { tileAccessErrorCopy } from './access-error-words.ts';
import styles from './TileAccessErrorCard.module.css';

/** Stands where the chart would be. */
export function TileAccessErrorCard({
  error,
  onRetry,
  onSignIn,
}: {
  error: TileAccessError;
  onRetry(): void;
  onSignIn?(): void;
}) {
  const copy = tileAccessErrorCopy(error);
  return (
    <main className={styles.area}>
      <div role="status" className={styles.card}>
        <h1>
          <span className={styles.sign} aria-hidden="true">
            <SfIcon name="exclamationmark.triangle.fill" size={22} />
          </span>
          {copy.title}
        </h1>
        <p>{copy.body}</p>
        {copy.signIn && onSignIn && <Button onClick={onSignIn}>Sign in</Button>}
        {copy.retry && (
          <Button onClick={onRetry}>
            <SfIcon name="arrow.triangle.2.circlepath" size={16} />
            {copy.retry}
          </Button>
        )}
        <code>
          {error.code}
          {error.status !== undefined && ` · HTTP ${error.status}`}
        </code>
      </div>
    </main>
  );
}
