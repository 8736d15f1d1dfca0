import { isWebPage } from '../../lib/web-page.ts';
import { fetchWhole } from './fetch-whole.ts';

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

export const webNet: NetClient = {
  async request({ url, method, headers, body }) {
    // Else the browser writes every answer to the disk, and never reads it again.
    const answer = await fetchWhole(url, { method, headers, body, cache: 'no-store' });
    const text = await answer.text();
    // Taken for the backend's word, it would say that a deletion or a consent was recorded.
    if (answer.ok && isWebPage(text)) throw new Error('A login page of this network answered.');
    return { status: answer.status, ok: answer.ok, json: parseJson(text), text };
  },
};

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
