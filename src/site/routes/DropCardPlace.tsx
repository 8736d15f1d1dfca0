import { DropCard, type DroppedMark } from '../marks/DropCard.tsx';
import { useMarkDrop, useSavedMarks } from '../marks/marks-contexts.ts';
import { useBuiltRoute, useSavedRoutes } from './routes-contexts.ts';

/** The card of the mark that was just dropped; it offers the route that is open. */
export function DropCardPlace({ dropped }: { dropped: DroppedMark }) {
  const { changes } = useSavedMarks();
  const { appendMark } = useSavedRoutes().changes;
  const { dismiss } = useMarkDrop();
  const route = useBuiltRoute().open?.route;
  return (
    <DropCard
      key={dropped.id}
      mark={dropped}
      route={route ? { name: route.name, append: (id) => appendMark(route.id, id) } : null}
      onName={changes.rename}
      onDiscard={changes.remove}
      onDismiss={dismiss}
    />
  );
}
