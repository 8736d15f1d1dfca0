import { useEffect, useRef, useState } from 'react';
import { Button } from '../../ui/Button.tsx';
import { CLIPBOARD_NOTE_MS, CLIPBOARD_NOTES, copyText } from '../../ui/clipboard-note.ts';
import styles from './CommandBlock.module.css';

/** A command as it must be typed, and a button that copies it. Where it can't, it selects the text. */
export function CommandBlock({
  children: command,
  label,
  writeClipboard = copyText,
}: {
  children: string;
  /** What it is for; completes the button's name. */
  label: string;
  writeClipboard?: (text: string) => Promise<void>;
}) {
  const text = useRef<HTMLElement>(null);
  const [note, setNote] = useState<'copied' | 'blocked' | null>(null);
  const press = useRef(0);
  useEffect(() => {
    if (note !== 'copied') return;
    const timer = setTimeout(() => setNote(null), CLIPBOARD_NOTE_MS);
    return () => clearTimeout(timer);
  }, [note]);

  const copy = async () => {
    press.current += 1;
    const mine = press.current;
    setNote(null);
    const outcome = await writeClipboard(command).then(
      () => 'copied' as const,
      () => 'blocked' as const,
    );
    // An earlier press has nothing to say any more.
    if (press.current !== mine) return;
    if (outcome === 'blocked') selectText(text.current);
    setNote(outcome);
  };
  const what = command.includes('\n') ? 'commands' : 'command';
  return (
    <div className={styles.block}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: whoever has no pointer scrolls it with the keys. */}
      <pre tabIndex={0}>
        <code ref={text}>{command}</code>
      </pre>
      <Button look="outline" aria-label={`Copy the ${what} for ${label}`} onClick={copy}>
        Copy
      </Button>
      <p aria-live="polite" data-note={note}>
        {note === 'copied' && CLIPBOARD_NOTES.copied}
        {note === 'blocked' && `${CLIPBOARD_NOTES.blocked} · TEXT SELECTED`}
      </p>
    </div>
  );
}

function selectText(element: Element | null): void {
  const selection = globalThis.getSelection?.();
  if (element && selection) selection.selectAllChildren(element);
}
