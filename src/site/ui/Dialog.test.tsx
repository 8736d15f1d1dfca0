// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { Dialog } from './Dialog.tsx';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it('is closed while it still stands in the page, which gives the focus back', async () => {
  const standing: boolean[] = [];
  vi.spyOn(HTMLDialogElement.prototype, 'close').mockImplementation(function (
    this: HTMLDialogElement,
  ) {
    standing.push(this.isConnected);
  });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () =>
    root.render(
      <Dialog title="Delete this mark?" actions={null} onClose={() => {}}>
        It goes from every device.
      </Dialog>,
    ),
  );
  await act(async () => root.render(null));
  expect(standing).toEqual([true]);
});

it('leaves in reach what the page says must be, and nothing else, until it is answered', async () => {
  document.body.innerHTML = `
    <main><button data-in-reach></button></main>
    <div><aside></aside><div data-question-place></div></div>
    <nav></nav>`;
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const stilled = () => [...document.querySelectorAll<HTMLElement>('*')].filter((one) => one.inert);
  await act(async () =>
    root.render(
      <Dialog title="Leave?" actions={null} onClose={() => {}}>
        Something ends.
      </Dialog>,
    ),
  );
  expect(stilled().map(({ tagName }) => tagName)).toEqual(['ASIDE', 'NAV', 'DIV']);
  expect(document.querySelector('[data-question-place]')?.textContent).toContain('Leave?');
  await act(async () => root.render(null));
  expect(stilled()).toEqual([]);
});
