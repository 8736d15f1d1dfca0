import { isWebPage } from '../../lib/web-page.ts';

export type NetRequest = {
  url: string;
  method: string;
  headers?: Record<string, string>;
  body?: string;
};

export type NetAnswer = {
  status: number;
  /** True for a status from 200 to 299. */
  ok: boolean;
  /** The body read as JSON, or null when it is empty or is not JSON. */
  json: unknown;
  text: string;
};

/** Requests to the backend's tables and functions; they fail only when no answer arrives. */
export type NetClient = { request(request: NetRequest): Promise<NetAnswer> };

/** A dead line behind a living router says nothing at all, for minutes. */
export const SILENCE_MAX_MS = 15_000;
/** A poor line at sea still sends this fast: a request gets more time the longer it is. */
const SLOWEST_BYTES_PER_MS = 5;

export const webNet: NetClient = {
  async request({ url, method, headers, body }) {
    const silence = new AbortController();
    const giveUp = () => silence.abort(new Error('The server has not answered.'));
    const sendingMs = (body?.length ?? 0) / SLOWEST_BYTES_PER_MS;
    let patience = setTimeout(giveUp, SILENCE_MAX_MS + sendingMs);
    try {
      const answer = await fetch(url, { method, headers, body, signal: silence.signal });
      const decoder = new TextDecoder();
      const reader = answer.body?.getReader();
      let text = '';
      for (let part = await reader?.read(); part && !part.done; part = await reader?.read()) {
        clearTimeout(patience);
        patience = setTimeout(giveUp, SILENCE_MAX_MS);
        text += decoder.decode(part.value, { stream: true });
      }
      text += decoder.decode();
      // Taken for the backend's word, it would say that a deletion or a consent was recorded.
      if (answer.ok && isWebPage(text)) throw new Error('A login page of this network answered.');
      return { status: answer.status, ok: answer.ok, json: parseJson(text), text };
    } finally {
      clearTimeout(patience);
    }
  },
};

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
