import { useCallback } from 'react';
import { DropCard, type DroppedMark } from '../marks/DropCard.tsx';
import { useStoreValue } from '../ui/use-store-value.ts';
import { useSavedItems } from './saved-items-context.tsx';

/** The card of the mark that was just dropped; it offers the route that is open. */
export function DropCardPlace({ dropped }: { dropped: DroppedMark }) {
  const { markChanges, routeChanges, building, dismissDropped } = useSavedItems();
  const route = useStoreValue(building).open?.route;
  const dismiss = useCallback(() => dismissDropped(dropped.id), [dismissDropped, dropped.id]);
  return (
    <DropCard
      key={dropped.id}
      mark={dropped}
      route={
        route ? { name: route.name, append: (id) => routeChanges.appendMark(route.id, id) } : null
      }
      changes={markChanges}
      onDismiss={dismiss}
    />
  );
}
