import { pageFunctions } from '../auth/page-functions.ts';
import { createSearchTransport } from '../backend/transports/search-transport.ts';
import { PlaceSearchPanel } from './PlaceSearchPanel.tsx';

const transport = pageFunctions && createSearchTransport(pageFunctions);

export const LiveSearchPanel = ({ isOpen }: { isOpen: boolean }) =>
  transport && <PlaceSearchPanel transport={transport} isOpen={isOpen} />;
