import type { HostAction } from '../../src/host-mode/commands/host-action.ts';
import type { HostView } from '../../src/host-mode/hub-host-view.ts';
import { GPS_PICK_WORDS } from '../../src/host-mode/hub-words.ts';
import {
  button,
  element,
  fillInPlace,
  made,
  pressButton,
  write,
  writeOrHide,
} from '../page-elements.ts';
import { drawQr } from './qr.ts';
import { serveBox } from './serve-box.ts';

type Press = (action: HostAction) => void;

/** Copies what the Host has to say into the page. What says the same stays as it is, and keeps the focus. */
export function render(view: HostView, press: Press): void {
  const { banner, testBuild, unavailable, gps, crewSave, connect } = view;
  write('not-for-navigation', view.notForNavigation);
  element('test-build').hidden = !testBuild;
  write('test-build-title', testBuild?.title ?? '');
  write('test-build-body', testBuild?.body ?? '');
  write('lede', unavailable ?? view.hostName);

  element('banner').dataset.tone = banner.tone;
  write('banner-title', banner.title);
  write('banner-body', banner.body);
  const action = unavailable ? null : banner.action;
  offer('banner-action', action?.label, () => action && press({ kind: action.kind }));
  button('turn-off').hidden = !view.canTurnOff;
  button('turn-off').onclick = () => press({ kind: 'turn-off' });
  writeOrHide('protection', view.protectionNote);
  writeOrHide('unsaved', view.unsavedNote);

  const questions = element('questions');
  fillInPlace(questions, view.serve, idOfRequest, (prompt) => serveBox(prompt, press));
  element('networks').hidden = questions.childElementCount === 0;

  drawCode(connect, press);
  offer('connect', unavailable ? null : connect.open ? 'CLOSE CONNECT' : 'CONNECT A DEVICE', () =>
    press({ kind: connect.open ? 'close-connect' : 'open-connect' }),
  );
  const pending = connect.pending.map(({ secondsLeft: _, ...request }) => request);
  fillInPlace(element('pending'), pending, idOfRequest, (request) => pendingRow(request, press));

  element('gps').hidden = !gps;
  write('gps-line', gps?.line ?? '');
  offer('gps-stop', gps?.stop, () => press({ kind: 'unpick-gps' }));
  const devices = connect.devices.map((device) => ({
    ...device,
    candidate: connect.captainCandidates.find(({ deviceId }) => deviceId === device.deviceId),
  }));
  const rows = element('devices');
  fillInPlace(
    rows,
    devices,
    ({ deviceId }) => deviceId,
    (device) => deviceRow(device, press),
  );
  element('no-devices').hidden = rows.childElementCount > 0;

  element('crew-save').hidden = !crewSave;
  write('crew-save-line', crewSave?.line ?? '');
  offer('crew-save-press', crewSave?.press, () =>
    press({ kind: 'crew-may-save', on: !crewSave?.on }),
  );
  const approved = element('approved');
  fillInPlace(
    approved,
    view.approved,
    ({ id }) => id,
    (network) => networkRow(network, press),
  );
  element('no-networks').hidden = approved.childElementCount > 0;
}

const idOfRequest = ({ requestId }: { requestId: string }): string => requestId;

const networkRow = ({ id, text, forget }: HostView['approved'][number], press: Press) =>
  made(
    'tr',
    '',
    made('td', '', text),
    made(
      'td',
      '',
      pressButton(forget, () => press({ kind: 'forget-network', id })),
    ),
  );

/** A button that is there only while it has something to say. */
function offer(id: string, label: string | null | undefined, press: () => void): void {
  const found = button(id);
  found.hidden = !label;
  found.onclick = press;
  write(found, label ?? '');
}

function drawCode({ code }: HostView['connect'], press: Press): void {
  const area = element('qr');
  const shown = code?.qr ? code.url : '';
  if (area.dataset.shown !== shown) drawQr(area, code?.qr ?? null, 'Connect');
  area.dataset.shown = shown;
  write('countdown', code && !code.note ? `Code ends in ${clock(code.secondsLeft)}` : '');
  writeOrHide('code-note', code?.note ?? null);
  offer('show-qr', code?.note ? null : code?.show, () =>
    press({ kind: 'show-qr', show: code?.display === 'hidden' }),
  );
}

const clock = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;

const pendingRow = (
  { requestId, deviceName, digits }: Omit<HostView['connect']['pending'][number], 'secondsLeft'>,
  press: Press,
) =>
  made(
    'li',
    '',
    made('strong', '', deviceName),
    made('p', 'digits', digits),
    made(
      'div',
      'presses',
      pressButton('ALLOW AS CREW', () => press({ kind: 'allow-request', requestId }), 'main'),
      pressButton('DENY', () => press({ kind: 'deny-request', requestId })),
    ),
  );

function deviceRow(
  device: HostView['connect']['devices'][number] & {
    candidate: HostView['connect']['captainCandidates'][number] | undefined;
  },
  press: Press,
): HTMLElement {
  const { deviceId, name, connected, gps, candidate } = device;
  const roles = [
    device.role.toUpperCase(),
    ...(connected ? ['CONNECTED'] : []),
    ...(gps === 'picked' ? [GPS_PICK_WORDS.badge] : []),
    ...(candidate?.note ? [candidate.note] : []),
  ];
  const presses = [
    ...(gps === 'can-pick' ? [['pick-gps', GPS_PICK_WORDS.use] as const] : []),
    ...(candidate ? [['make-captain', "MAKE CAPTAIN'S DEVICE"] as const] : []),
    ['remove-device', 'REMOVE'] as const,
  ];
  return made(
    'tr',
    '',
    made('td', '', made('strong', '', name)),
    made('td', connected ? 'role connected' : 'role', roles.join(' · ')),
    made(
      'td',
      'presses',
      ...presses.map(([kind, label]) => pressButton(label, () => press({ kind, deviceId }))),
    ),
  );
}
