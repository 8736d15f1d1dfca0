import type { HostAction } from '../../src/host-mode/commands/host-action.ts';
import type { HostView } from '../../src/host-mode/hub-host-view.ts';
import { OPEN_WIFI_LINE } from '../../src/host-mode/hub-words.ts';
import { made, pressButton } from '../page-elements.ts';

const LONGEST_NAME = 64;

/** Asks whether phones may be served on a network. */
export function serveBox(
  prompt: HostView['serve'][number],
  press: (action: HostAction) => void,
): HTMLElement {
  const { requestId, title, body, lines, label } = prompt;
  const input = document.createElement('input');
  const answer = (answer: 'remember' | 'once' | 'no', name = '') =>
    press({ kind: 'serve', requestId, answer, label: name });
  const serve = () => (label ? answer('remember', input.value) : answer('once'));
  const parts = [made('h3', '', title), made('p', '', body)];
  for (const line of lines)
    parts.push(made('p', line === OPEN_WIFI_LINE ? 'note caution' : 'note', line));
  if (label) {
    Object.assign(input, {
      type: 'text',
      maxLength: LONGEST_NAME,
      value: label.value,
      placeholder: label.placeholder,
    });
    parts.push(made('label', '', label.prompt.toUpperCase(), input));
  }
  const presses = made(
    'div',
    'presses',
    pressButton(prompt.serve, serve, 'main'),
    pressButton(prompt.decline, () => answer('no')),
  );
  return made('section', 'question', ...parts, presses);
}
