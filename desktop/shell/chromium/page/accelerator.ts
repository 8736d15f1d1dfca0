/**
 * Matches a key press against an accelerator text, and writes that text for a menu. Both read
 * CmdOrCtrl by the `mac` flag: Command there, Ctrl elsewhere. The fields are those of a
 * KeyboardEvent, so an event fits as it is.
 */
export interface KeyPress {
  key: string;
  ctrlKey: boolean;
  altKey: boolean;
  shiftKey: boolean;
  metaKey: boolean;
}

const NAMED_KEYS: Record<string, string> = { plus: '+', space: ' ', esc: 'escape' };

/** Whether the keys pressed are those of an accelerator such as "CmdOrCtrl+Shift+F". */
export function pressed(accelerator: string, press: KeyPress, mac: boolean): boolean {
  const words = accelerator.toLowerCase().split('+');
  // A plus as the key leaves an empty last word: "cmdorctrl++" splits into "cmdorctrl", "" and "".
  const key = words.pop() || '+';
  const command = words.includes('cmdorctrl');
  // A modifier held in excess fails just as a missing one does.
  return (
    press.key.toLowerCase() === (NAMED_KEYS[key] ?? key) &&
    press.ctrlKey === (words.includes('ctrl') || (command && !mac)) &&
    press.metaKey === (words.includes('cmd') || (command && mac)) &&
    press.altKey === words.includes('alt') &&
    press.shiftKey === words.includes('shift')
  );
}

/** As it stands beside the menu entry. */
export function acceleratorWords(accelerator: string, mac: boolean): string {
  if (!mac) return accelerator.replace(/CmdOrCtrl/i, 'Ctrl');
  const signs = { cmdorctrl: '⌘', cmd: '⌘', ctrl: '⌃', alt: '⌥', shift: '⇧' };
  return accelerator
    .split('+')
    .map((word) => signs[word.toLowerCase() as keyof typeof signs] ?? word)
    .join('');
}
