import type { ReactNode } from 'react';
import type { BoatPosition } from '../position/boat-position.ts';
import { BoatPositionProvider } from '../position/use-boat-position.ts';
import { type FollowBoat, FollowBoatProvider } from './follow/use-follow-boat.ts';

/** What the chart screen knows of the boat: where she is, and whether it stays with her. */
export const BoatProvider = ({
  position,
  follow,
  children,
}: {
  position: BoatPosition;
  follow: FollowBoat;
  children: ReactNode;
}) => (
  <BoatPositionProvider value={position}>
    <FollowBoatProvider value={follow}>{children}</FollowBoatProvider>
  </BoatPositionProvider>
);
