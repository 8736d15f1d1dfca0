import { useState } from 'react';
import { pageFunctions } from '../auth/page-functions.ts';
import { createSearchTransport } from '../backend/transports/search-transport.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { SidePanel } from '../chart-frame/panels/SidePanel.tsx';
import { useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
import { loadedLater } from '../ui/loaded-later.tsx';
import { PLACE_SEARCH_WORDS } from './search-words.ts';

const transport = pageFunctions && createSearchTransport(pageFunctions);

const PlaceSearchPanel = loadedLater(() =>
  import('./PlaceSearchPanel.tsx').then((module) => module.PlaceSearchPanel),
);

export function SearchSidePanel() {
  const { panels } = useChartScreen();
  const isOpen = useIsOpen(panels, 'search');
  // Once opened, the panel stays mounted and keeps its results.
  const [wasOpened, setOpened] = useState(isOpen);
  if (isOpen && !wasOpened) setOpened(true);
  return (
    transport && (
      <SidePanel
        open={isOpen}
        title={PLACE_SEARCH_WORDS.title}
        onRequestClose={() => panels.closeThis('search')}
      >
        {wasOpened && <PlaceSearchPanel transport={transport} isOpen={isOpen} />}
      </SidePanel>
    )
  );
}
