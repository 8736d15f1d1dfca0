import { randomBytes } from 'node:crypto';
import { isRecord } from '../../../src/lib/unknown-values.ts';

export interface AccountService {
  backendUrl: string;
  siteUrl: string;
  anonKey: string;
}

/** Signs in by e-mail address, as the local provider page does, and asks for the phone's pass. */
export async function passFor(
  email: string,
  thumbprint: string,
  { backendUrl, siteUrl, anonKey }: AccountService,
): Promise<string> {
  const verifier = randomBytes(32).toString('hex');
  const chosen = await reach(`${backendUrl}/auth/v1/callback`, {
    method: 'POST',
    redirect: 'manual',
    body: new URLSearchParams({
      provider: 'apple',
      email,
      name: email.replace(/@.*/, ''),
      redirect_to: `${siteUrl}/app/auth`,
      code_challenge: verifier,
      code_challenge_method: 'plain',
    }),
  });
  const code = new URL(chosen.headers.get('location') ?? siteUrl).searchParams.get('code');
  const session = await ask(`${backendUrl}/auth/v1/token?grant_type=pkce`, {
    headers: { apikey: anonKey },
    body: { auth_code: code, code_verifier: verifier },
  });
  const { pass } = await ask(`${backendUrl}/functions/v1/mint-mirl-device-pass`, {
    headers: { authorization: `Bearer ${session.access_token}` },
    body: { jkt: thumbprint },
  });
  return String(pass);
}

async function ask(
  url: string,
  { headers, body }: { headers: Record<string, string>; body: object },
): Promise<Readonly<Record<string, unknown>>> {
  const answer = await reach(url, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...headers },
    body: JSON.stringify(body),
  });
  const said: unknown = await answer.json();
  if (!answer.ok || !isRecord(said)) {
    throw new Error(`The account service refuses the phone: ${JSON.stringify(said)}`);
  }
  return said;
}

async function reach(url: string, request: RequestInit): Promise<Response> {
  return fetch(url, request).catch((cause) => {
    throw new Error('The account service does not answer. `npm start` must run first.', { cause });
  });
}
