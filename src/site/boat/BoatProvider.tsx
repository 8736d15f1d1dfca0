import type { ReactNode } from 'react';
import { type FollowBoat, FollowBoatProvider } from './follow/use-follow-boat.ts';
import { NavigatorProvider, useNavigatorSource } from './navigation/use-navigator.ts';
import { type BoatPosition, BoatPositionProvider } from './position/use-boat-position.ts';

/** What the chart screen knows of the boat: where she is, whether it stays with her, where she goes. */
export function BoatProvider({
  position,
  follow,
  children,
}: {
  position: BoatPosition;
  follow: FollowBoat;
  children: ReactNode;
}) {
  const navigator = useNavigatorSource(position, follow.toggle);
  return (
    <BoatPositionProvider value={position}>
      <FollowBoatProvider value={follow}>
        <NavigatorProvider value={navigator}>{children}</NavigatorProvider>
      </FollowBoatProvider>
    </BoatPositionProvider>
  );
}
