/*
 * Asks a provider for tile access and reports whether the answer is pending, granted or refused.
 * Provider key, region, epoch and attempt are joined into one question, and a changed question
 * makes the effect ask again and ignore the earlier answer. Automatic retries and the returned
 * retry function both work by raising the attempt.
 */
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react';
import {
  type TileAccess,
  TileAccessError,
  type TileTokenProvider,
} from '../../tiles/mirl-tile-token.ts';
import { postBuildTagsToWorker } from '../../tiles/tile-worker.ts';
import { markStart } from './staging-trace.ts';

const MINT_RETRY_LIMIT = 3;
const MINT_RETRY_DELAY_MS = 5_000;

export type TileAccessState =
  | { kind: 'minting' }
  | { kind: 'minted'; access: TileAccess }
  | { kind: 'refused'; error: TileAccessError };

/** Asks for access to a region's tiles, and again when any of the arguments changes. */
export function useTileAccess(provider: TileTokenProvider, region: string, rebuildEpoch: number) {
  const [attempt, setAttempt] = useState(0);
  // The state carries this text too. In the render where the question changes, the effect hasn't
  // run yet, and the mismatch makes the old answer read as minting.
  const asked = `${provider.key} ${region} ${rebuildEpoch} ${attempt}`;
  const [state, setState] = useState<TileAccessState & { asked: string }>({
    kind: 'minting',
    asked,
  });
  // Carries over from one attempt to the next without causing a render; success or a retry by hand
  // sets it back to 0.
  const retries = useRef(0);
  // Another provider with the same key is as good as the first one.
  const mint = useEffectEvent(() => provider.mint());

  useEffect(() => {
    let isCurrent = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    setState({ kind: 'minting', asked });
    markStart('mint-start');
    mint().then(
      (access) => {
        if (!isCurrent) return;
        retries.current = 0;
        markStart('mint-ready');
        // Sent before the state changes, so the message is posted before anything renders with the
        // new access.
        postBuildTagsToWorker(access.buildTags);
        setState({ kind: 'minted', access, asked });
      },
      (failure: unknown) => {
        if (!isCurrent) return;
        const error = asAccessError(failure);
        // The refusal shows at once, even while a retry is still waiting; the next attempt turns
        // it back to minting.
        setState({ kind: 'refused', error, asked });
        if (error.code !== 'network_error' || retries.current >= MINT_RETRY_LIMIT) return;
        retries.current += 1;
        timer = setTimeout(() => setAttempt((count) => count + 1), MINT_RETRY_DELAY_MS);
      },
    );
    return () => {
      isCurrent = false;
      // Without this, a retry left from the old question would raise the attempt and ask the new
      // one twice.
      clearTimeout(timer);
    };
  }, [asked]);

  const retry = useCallback(() => {
    retries.current = 0;
    setAttempt((count) => count + 1);
  }, []);
  // What was answered to an earlier question is no answer to this one.
  const current: TileAccessState = state.asked === asked ? state : { kind: 'minting' };
  return { access: current, retry };
}

function asAccessError(failure: unknown): TileAccessError {
  if (failure instanceof TileAccessError) return failure;
  const message = failure instanceof Error ? failure.message : String(failure);
  return new TileAccessError('unexpected_response', message);
}
