// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { type ChartScreen, ChartScreenProvider } from '../../chart-frame/chart-screen.ts';
import { fixedReading, trialPosition } from '../position-reading.fixture.ts';
import { BoatPositionProvider } from '../use-boat-position.ts';
import { MotionReadout } from './MotionReadout.tsx';
import { WhereAmIPanel } from './WhereAmIPanel.tsx';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it('tells neither speed nor course once the GPS is silent, and still where the boat was', () => {
  const boat = trialPosition();
  const root = createRoot(document.body);
  act(() =>
    root.render(
      <ChartScreenProvider value={{ map: null } as ChartScreen}>
        <BoatPositionProvider value={boat.position}>
          <MotionReadout />
          <WhereAmIPanel />
        </BoatPositionProvider>
      </ChartScreenProvider>,
    ),
  );
  const figures = () => document.body.textContent.match(/5\.8|090|0°00\.0′ N/g);
  // Over the chart, then in the panel.
  expect(figures()).toEqual(['5.8', '090', '0°00.0′ N', '5.8', '090']);
  act(() => boat.set(fixedReading({}, { stale: true })));
  expect(figures()).toEqual(['0°00.0′ N']);
  act(() => root.unmount());
});
