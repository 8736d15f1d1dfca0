/** Where the boat's server stands. */
export type HostState =
  | { phase: 'off' }
  | { phase: 'checking-firewall' }
  /** A rule of the firewall blocks it: the captain decides. */
  | { phase: 'explain-block' }
  /** The system's own question is open. */
  | { phase: 'asking'; prompt: 'add-rule' | 'remove-block' }
  | { phase: 'waiting-for-network' }
  | ServingState
  | { phase: 'stopped'; reason: StopReason };

export interface ServingState {
  phase: 'serving';
  addresses: readonly string[];
  port: number;
  /** Whether phones find it by its name. */
  advertising: 'on' | 'restarting' | 'failed' | 'denied';
}

export type StopReason =
  | {
      why: 'managed' | 'all-inbound-blocked' | 'cancelled' | 'failed' | 'still-blocked' | 'error';
    }
  | { why: 'unsupported'; rules: readonly string[] }
  | { why: 'port-moved'; port: number };

/** Phones are served, or will be as soon as there is a network. */
export const isHostOn = ({ phase }: HostState): boolean => phase !== 'off' && phase !== 'stopped';

/** The state as the log words it. */
export function describeHostState(state: HostState): string {
  switch (state.phase) {
    case 'off':
      return 'off';
    case 'checking-firewall':
      return 'checking the firewall';
    case 'explain-block':
      return 'a firewall rule blocks this app: waiting for the captain';
    case 'asking':
      return `asking the captain: ${state.prompt}`;
    case 'waiting-for-network':
      return 'waiting for an approved network';
    case 'serving': {
      const { addresses, port, advertising } = state;
      return `serving on ${addresses.join(', ')} port ${port}, advertising ${advertising}`;
    }
    case 'stopped':
      return `stopped: ${describeReason(state.reason)}`;
  }
}

function describeReason(reason: StopReason): string {
  if (reason.why === 'port-moved') return `port-moved (port ${reason.port})`;
  if (reason.why === 'unsupported') return `unsupported (${reason.rules.length} rules)`;
  return reason.why;
}

const LONGEST_CAUSE = 300;

/** A failure in one line of the log. */
export function describeCause(cause: unknown): string {
  const code = cause instanceof Object && 'code' in cause ? cause.code : null;
  const said = cause instanceof Error ? cause.message : String(cause);
  const isNew = typeof code === 'string' && !said.includes(code);
  const text = `${isNew ? `${code}: ` : ''}${said}`.replace(/\s+/g, ' ').trim();
  return text.length > LONGEST_CAUSE ? `${text.slice(0, LONGEST_CAUSE - 1)}…` : text;
}

/** The one of a computer's addresses that a code can name; undefined where it has IPv6 ones only. */
export const addressForCode = (addresses: readonly string[]): string | undefined =>
  addresses.find((address) => !address.includes(':'));
