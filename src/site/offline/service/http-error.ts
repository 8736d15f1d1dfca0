import { membersOf, parseJson } from '../../../lib/unknown-values.ts';

/** A service has answered, and refused. */
export class HttpError extends Error {
  override name = 'HttpError';
  readonly status: number;
  /** The service's own word for it. */
  readonly code: string | null;

  constructor(message: string, status: number, code: string | null = null) {
    super(message);
    this.status = status;
    this.code = code;
  }
}

/** Thrown when nobody is signed in, so that the service can't be asked. */
export class OfflineUnavailableError extends Error {
  override name = 'OfflineUnavailableError';

  constructor() {
    super('Not signed in.');
  }
}

const SERVICE_CODE = /^[a-z][a-z\d_]{0,63}$/;

export const asServiceCode = (value: unknown): string | null =>
  typeof value === 'string' && SERVICE_CODE.test(value) ? value : null;

/** The failure that a service's answer tells of. Never fails itself. */
export async function refusedAnswer(what: string, answer: Response): Promise<HttpError> {
  const body = parseJson(await answer.text().catch(() => null));
  const code = asServiceCode(membersOf(body).error);
  return new HttpError(`${what} failed (${answer.status})`, answer.status, code);
}

/** Whether the service lacks what was asked for, or just didn't give it. */
export const classifyOfflineFailure = (failure: unknown): 'missing' | 'indeterminate' =>
  failure instanceof HttpError && (failure.status === 404 || failure.status === 405)
    ? 'missing'
    : 'indeterminate';
