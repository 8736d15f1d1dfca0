// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { FunctionAccess } from '../backend/function-exchange.ts';
import { ReportForm } from './ReportForm.tsx';
import { REPORT_OUTBOX } from './report-outbox.ts';
import { useReportOutbox } from './use-report-outbox.ts';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let root: Root;
let status: number | null;
const posted = vi.fn();

const access: FunctionAccess = {
  functionsUrl: 'https://b.example/functions/v1',
  anonKey: 'public',
  accessToken: async () => 'mine',
  fetch: async (_url, init) => {
    if (status === null) throw new TypeError('no network');
    posted(JSON.parse(String(init?.body)));
    return new Response('', { status });
  },
};

const ignore = () => {};

function Page({ userId }: { userId: string }) {
  const outbox = useReportOutbox(access, userId);
  return (
    <ReportForm chartContext={null} outbox={outbox} signedIn onTyped={ignore} onClose={ignore} />
  );
}

beforeEach(async () => {
  status = 201;
  posted.mockReset();
  localStorage.clear();
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await open('ann');
});
afterEach(async () => {
  await act(async () => root.unmount());
  document.body.replaceChildren();
});

const open = (userId: string) =>
  act(async () => root.render(<Page key={userId} userId={userId} />));

const find = (name: string) =>
  document.querySelector<HTMLButtonElement>(`[data-testid="report.${name}"]`);

const press = (name: string) => act(async () => find(name)?.click());

async function type(name: string, text: string) {
  const field = find(name);
  if (!field) throw new Error(`There is no "${name}".`);
  const prototype = Object.getPrototypeOf(field);
  Object.getOwnPropertyDescriptor(prototype, 'value')?.set?.call(field, text);
  await act(async () => field.dispatchEvent(new Event('input', { bubbles: true })));
}

async function write(subject: string, message: string) {
  await type('subject', subject);
  await type('message', message);
  await press('send');
}

it('stops a call for help, and keeps what was written', async () => {
  await write('Engine', 'pan-pan, we have no engine');
  expect(find('distress')?.textContent).toContain('VHF channel 16');
  expect(posted).not.toHaveBeenCalled();
  await press('distress.back');
  expect(find('message')?.value).toBe('pan-pan, we have no engine');
  await press('send');
  await press('distress.send');
  expect(posted).toHaveBeenCalledOnce();
});

it('says that a report was sent only when it was', async () => {
  status = null;
  await write('Idea', 'More cowbell');
  expect(find('confirmation')?.textContent).toContain(
    'Saved. It will send when you have a connection.',
  );
  status = 201;
  await act(async () => window.dispatchEvent(new Event('online')));
  expect(find('confirmation')?.textContent).toContain('Sent.');
  expect(localStorage.getItem(REPORT_OUTBOX.key)).toBe('[]');
});

it("never sends one user's report as another's", async () => {
  status = null;
  await write('Private', 'From Ann');
  status = 201;
  await open('ben');
  expect(find('pending')).toBeNull();
  expect(posted).not.toHaveBeenCalled();
  await open('ann');
  expect(posted).toHaveBeenCalledWith(expect.objectContaining({ subject: 'Private' }));
});

it('keeps the text of a report for which there is no room', async () => {
  const waiting = Array.from({ length: 50 }, (_, index) => ({
    client_report_id: `r${index}`,
    subject: 'Old',
    message: 'Old',
    attempts: 8,
  }));
  localStorage.setItem(REPORT_OUTBOX.key, JSON.stringify(waiting));
  await open('ben');
  await write('New', 'Text');
  expect(find('error')?.textContent).toContain('There are already 50 reports');
  expect(find('message')?.value).toBe('Text');
  await act(async () => document.querySelector<HTMLButtonElement>('li button')?.click());
  await press('send');
  expect(posted).toHaveBeenCalledWith(expect.objectContaining({ subject: 'New' }));
});
