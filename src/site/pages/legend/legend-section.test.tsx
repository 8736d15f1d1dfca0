// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { expect, it, vi } from 'vitest';
import { LegendSection } from './LegendSection.tsx';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

vi.mock('./SymbolLegend.tsx', () => {
  throw new Error('no connection');
});

it('leaves the page standing when the symbols do not come', async () => {
  const root = createRoot(document.body);
  await act(async () =>
    root.render(
      <MemoryRouter>
        <LegendSection />
      </MemoryRouter>,
    ),
  );
  await vi.waitFor(() => expect(document.body.textContent).toContain('could not be loaded'));
  expect(document.body.textContent).toContain('Every symbol the chart can draw');
  act(() => root.unmount());
});
