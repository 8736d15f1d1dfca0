import type { HostLook } from '../../../src/desktop-bridge/channel-values.ts';
import { addressForCode, type HostState, isHostOn } from './host-state.ts';
import {
  type AddressHint,
  joinUrlFor,
  type QrDisplay,
  type QrMatrix,
  qrDisplay,
  qrFor,
} from './hub-connect.ts';
import type { PickedGps } from './hub-fix.ts';
import type { HubIdentity } from './hub-identity.ts';
import type { FileProtection } from './hub-secure-store.ts';
import {
  ACCOUNT_NOT_VERIFIED,
  approvalRowWords,
  type BannerLine,
  CREW_SAVE_WORDS,
  GPS_PICK_WORDS,
  NO_CODE_HERE,
  NO_USE_YET,
  NOT_FOR_NAVIGATION,
  PROTECTION_NOTE,
  pickedGpsLine,
  QR_WORDS,
  type ServePromptWords,
  servePromptWords,
  stateWords,
  TURN_ON,
  UNAVAILABLE,
  UNSAVED_NOTE,
} from './hub-words.ts';
import type { ApprovalRow } from './networks/hub-net-approval.ts';
import type { ServeRequest } from './networks/hub-networks.ts';
import type { OpenCode } from './pairing/hub-pairing.ts';
import type { PendingRequest } from './pairing/join-requests.ts';
import type { DeviceRole, PairedDevice } from './pairing/paired-device.ts';
import type { HostMechanism } from './system/hub-platform.ts';

/** All that the Host Mode window shows, ready to be drawn. */
export interface HostView {
  notForNavigation: string;
  testBuild: { title: string; body: string } | null;
  /** Why Host Mode can't be had on this computer. */
  unavailable: string | null;
  hostName: string;
  gps: { line: string; stop: string } | null;
  crewSave: { on: boolean; line: string; press: string } | null;
  banner: {
    tone: Tone;
    title: string;
    body: string;
    action: { kind: 'turn-on' | 'remove-block'; label: string } | null;
  };
  canTurnOff: boolean;
  protectionNote: string | null;
  unsavedNote: string | null;
  serve: readonly ({ requestId: string } & ServePromptWords)[];
  approved: readonly { id: string; text: string; forget: string }[];
  connect: {
    open: boolean;
    code: {
      url: string;
      display: QrDisplay;
      /** Null while it is hidden, and while no phone could use it. */
      qr: QrMatrix | null;
      /** Why no phone can use the code now. */
      note: string | null;
      secondsLeft: number;
      show: string | null;
    } | null;
    pending: readonly PendingRequest[];
    devices: readonly {
      deviceId: string;
      name: string;
      role: DeviceRole;
      connected: boolean;
      gps: 'picked' | 'can-pick' | null;
    }[];
    captainCandidates: readonly {
      deviceId: string;
      name: string;
      /** Why the captain should look twice; null when there is no reason. */
      note: string | null;
    }[];
  };
}

export type Tone = 'quiet' | 'live' | 'caution' | 'alarm';

export interface HostViewInputs {
  mechanism: HostMechanism;
  joinOrigin: string;
  state: HostState;
  identity: HubIdentity;
  protection: FileProtection;
  hasUnsaved: boolean;
  requests: readonly ServeRequest[];
  approvals: readonly ApprovalRow[];
  code: OpenCode | null;
  isQrRevealed: boolean;
  look: HostLook;
  pending: readonly PendingRequest[];
  devices: readonly PairedDevice[];
  captainCandidates: readonly PairedDevice[];
  connected: ReadonlySet<string>;
  picked: PickedGps | null;
  crewMaySave: boolean;
  formatDate(ms: number): string;
}

export function hostView(inputs: HostViewInputs): HostView {
  const { mechanism, state, code, pending, picked, crewMaySave } = inputs;
  const { on, off, turnOn, turnOff } = CREW_SAVE_WORDS;
  return {
    ...noHost(mechanism),
    hostName: inputs.identity.name,
    gps: picked && { line: pickedGpsLine(picked), stop: GPS_PICK_WORDS.stop },
    crewSave: crewMaySave
      ? { on: true, line: on, press: turnOff }
      : { on: false, line: off, press: turnOn },
    banner: bannerOf(state, stateWords(state, mechanism.words)),
    canTurnOff: isHostOn(state),
    protectionNote: inputs.protection === 'os' ? null : PROTECTION_NOTE,
    unsavedNote: inputs.hasUnsaved ? UNSAVED_NOTE : null,
    serve: inputs.requests.map((request) => ({
      requestId: request.id,
      ...servePromptWords(request, mechanism.words),
    })),
    approved: inputs.approvals.map((row) => ({
      id: row.id,
      ...approvalRowWords(row, inputs.formatDate(row.approvedAt)),
    })),
    connect: {
      open: code !== null,
      code: code && { ...codeView(inputs, code.code), secondsLeft: code.secondsLeft },
      pending,
      devices: inputs.devices.map(({ deviceId, name, role }) => {
        const connected = inputs.connected.has(deviceId);
        const other = connected ? 'can-pick' : null;
        const gps = picked?.deviceId === deviceId ? 'picked' : other;
        return { deviceId, name, role, connected, gps };
      }),
      captainCandidates: inputs.captainCandidates.map(({ deviceId, name, passVerified }) => ({
        deviceId,
        name,
        note: passVerified ? null : ACCOUNT_NOT_VERIFIED,
      })),
    },
  };
}

/** Without a Host: not offered here, or a run in which the application looks at itself. */
export function staticHostView(mechanism: HostMechanism): HostView {
  const { title, body } = TURN_ON;
  const shown = mechanism.supported ? body : UNAVAILABLE;
  return { ...noHost(mechanism), banner: { tone: 'quiet', title, body: shown, action: null } };
}

const noHost = (mechanism: HostMechanism): Omit<HostView, 'banner'> => ({
  notForNavigation: NOT_FOR_NAVIGATION,
  testBuild: null,
  unavailable: mechanism.supported ? null : UNAVAILABLE,
  hostName: '',
  gps: null,
  crewSave: null,
  canTurnOff: false,
  protectionNote: null,
  unsavedNote: null,
  serve: [],
  approved: [],
  connect: { open: false, code: null, pending: [], devices: [], captainCandidates: [] },
});

function codeView(
  { joinOrigin, identity, state, look, isQrRevealed }: HostViewInputs,
  code: string,
) {
  const hint = hintOf(state);
  const url = joinUrlFor(joinOrigin, identity, code, hint);
  const display = qrDisplay(look, isQrRevealed);
  const show = { hidden: QR_WORDS.show, revealed: QR_WORDS.hide, standing: null }[display];
  const qr = hint && display !== 'hidden' ? qrFor(url) : null;
  const why = state.phase === 'serving' ? NO_CODE_HERE : NO_USE_YET;
  return { url, display, qr, show, note: hint ? null : why };
}

/** Where a phone may look first; the name finds the Host when this has changed. */
function hintOf(state: HostState): AddressHint | null {
  if (state.phase !== 'serving') return null;
  const address = addressForCode(state.addresses);
  return address === undefined ? null : { address, port: state.port };
}

function bannerOf(state: HostState, words: BannerLine | null): HostView['banner'] {
  const { title, body, action } = words ?? TURN_ON;
  return { tone: tone(state), title, body, action: bannerAction(action, state) };
}

function bannerAction(label: string | null, { phase }: HostState): HostView['banner']['action'] {
  const kind = phase === 'explain-block' ? 'remove-block' : 'turn-on';
  return label === null ? null : { kind, label };
}

export function tone(state: HostState): Tone {
  switch (state.phase) {
    case 'off':
      return 'quiet';
    case 'serving':
      return state.advertising === 'on' || state.advertising === 'restarting' ? 'live' : 'caution';
    case 'stopped':
      return state.reason.why === 'cancelled' ? 'caution' : 'alarm';
    default:
      return 'caution';
  }
}
