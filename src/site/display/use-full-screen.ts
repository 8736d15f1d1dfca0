/*
 * Mirrors the desktop window's full-screen state in React and offers a way out of it. The state
 * arrives by subscription, by one query at the start and by the answer to an exit, and all three
 * end in isFull. While isFull holds, an Escape that the page leaves unused triggers the exit. In
 * the other direction, red night and the preference to follow it are reported over the bridge
 * whenever either changes. Without a bridge isFull stays false.
 */
import { useCallback, useEffect, useMemo, useState } from 'react';
import { asFullScreenState } from '../../desktop-bridge/channel-values.ts';
import { readDesktopPlatform, readFullScreenBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';

/** The desktop window's full screen, which red night may take and give back. */
export function useFullScreen(isRedNight: boolean) {
  const [bridge] = useState(readFullScreenBridge);
  const [platform] = useState(readDesktopPlatform);
  const [isFull, setFull] = useState(false);
  const [followsRedNight] = usePreference(PREFERENCES.redNightFullScreen);

  useEffect(() => {
    if (!bridge) return;
    let isGone = false;
    // Subscribed before the state is asked for, so that a change made while the query is under way
    // is not missed.
    const end = bridge.subscribe(({ fullScreen }) => setFull(fullScreen));
    bridge.state().then((answer) => {
      if (!isGone && answer.status === 'ok') setFull(asFullScreenState(answer.value).fullScreen);
    });
    return () => {
      isGone = true;
      end();
    };
  }, [bridge]);

  useEffect(() => {
    bridge?.reportNight({ redNight: isRedNight, follow: followsRedNight });
  }, [bridge, isRedNight, followsRedNight]);

  const exit = useCallback(async () => {
    const answer = await bridge?.exit();
    if (answer?.status === 'ok') setFull(asFullScreenState(answer.value).fullScreen);
  }, [bridge]);
  useEffect(() => (isFull ? onLoneEscape(exit) : undefined), [isFull, exit]);

  return useMemo(
    () => ({ isAvailable: bridge !== null, isFull, exit, platform }),
    [bridge, isFull, exit, platform],
  );
}

const TYPED_INTO = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';

/** An Escape that nothing on the page has use for. */
export function onLoneEscape(act: () => void): () => void {
  const onKey = (event: KeyboardEvent) => {
    const { key, repeat, isComposing, altKey, ctrlKey, metaKey, shiftKey, target } = event;
    if (key !== 'Escape' || repeat || isComposing || altKey || ctrlKey || metaKey || shiftKey)
      return;
    if (target instanceof Element && target.closest(TYPED_INTO)) return;
    // Whoever else wants the key has taken it by the next turn.
    setTimeout(() => {
      if (!event.defaultPrevented) act();
    });
  };
  // Capturing on the window lets this see the key even when an element further down stops its
  // propagation.
  window.addEventListener('keydown', onKey, true);
  return () => window.removeEventListener('keydown', onKey, true);
}
