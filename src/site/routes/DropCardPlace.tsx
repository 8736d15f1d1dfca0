import { DropCard, type DroppedMark } from '../marks/DropCard.tsx';
import { useMarkDrop, useSavedItems } from './saved-items.tsx';

/** The card of the mark that was just dropped; it offers the route that is open. */
export function DropCardPlace({ dropped }: { dropped: DroppedMark }) {
  const { marks, routes, building } = useSavedItems();
  const { dismiss } = useMarkDrop();
  const route = building.open?.route;
  return (
    <DropCard
      key={dropped.id}
      mark={dropped}
      route={
        route ? { name: route.name, append: (id) => routes.changes.appendMark(route.id, id) } : null
      }
      onName={marks.changes.rename}
      onDiscard={marks.changes.remove}
      onDismiss={dismiss}
    />
  );
}
