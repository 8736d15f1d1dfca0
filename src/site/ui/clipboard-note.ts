/** What a page shows for a moment after it copied a text, or could not. */
export const CLIPBOARD_NOTES = { copied: 'COPIED', blocked: 'CLIPBOARD BLOCKED' } as const;
export const CLIPBOARD_NOTE_MS = 1600;

export function copyText(text: string): Promise<void> {
  // A page that was not loaded securely has no clipboard.
  const clipboard: Clipboard | undefined =
    typeof navigator === 'undefined' ? undefined : navigator.clipboard;
  return typeof clipboard?.writeText === 'function'
    ? clipboard.writeText(text)
    : Promise.reject(new Error('no clipboard'));
}
