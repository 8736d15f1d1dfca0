import { useEffect, useRef, useState } from 'react';
import { copyText } from '../ui/clipboard-note.ts';

const COPIED_MS = 2000;

/** Copies texts, and knows for a moment which was copied last. */
export function useCopied<What extends string>() {
  const [copied, setCopied] = useState<What | null>(null);
  const ending = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(ending.current), []);
  const copy = (what: What, text: string) =>
    void copyText(text).then(
      () => {
        clearTimeout(ending.current);
        setCopied(what);
        ending.current = setTimeout(() => setCopied(null), COPIED_MS);
      },
      // The text stands there to be selected.
      () => undefined,
    );
  return { copied, copy };
}
