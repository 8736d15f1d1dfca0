/*
 * Keeps a short-lived note on the latest copy: a write that succeeds or fails picks one of two
 * texts, and a timer takes it away.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { CLIPBOARD_NOTE_MS, CLIPBOARD_NOTES, copyText } from './clipboard-note.ts';

/** Copies a text and says for a moment whether that worked. */
export function useCopyNote(write: (text: string) => Promise<void> = copyText) {
  const [note, setNote] = useState<string | null>(null);
  const ending = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(ending.current), []);
  const copy = useCallback(
    async (text: string) => {
      const { copied, blocked } = CLIPBOARD_NOTES;
      // A refused write becomes a note too, so copy doesn't reject for it.
      const outcome = await write(text).then(
        () => copied,
        () => blocked,
      );
      // Otherwise the timer of an earlier copy would remove the new note too soon.
      clearTimeout(ending.current);
      setNote(outcome);
      ending.current = setTimeout(() => setNote(null), CLIPBOARD_NOTE_MS);
    },
    [write],
  );
  return { note, copy };
}
