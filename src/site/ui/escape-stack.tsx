import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';

interface Entry {
  isActive: boolean;
  handle(): void;
}

/** Everything on the page that may close on Escape, the latest last. */
const entries: Entry[] = [];

/** Escape goes to the active handler that was mounted last, and to no other. */
export function useEscapeHandler(active: boolean, handler: () => void): void {
  const latest = useRef(handler);
  useLayoutEffect(() => {
    latest.current = handler;
  });
  const [entry] = useState<Entry>(() => ({ isActive: false, handle: () => latest.current() }));
  useEffect(() => enter(entry), [entry]);
  const scope = useContext(Scope);
  useEffect(() => {
    entry.isActive = active;
    return active ? scope?.retain() : undefined;
  }, [entry, active, scope]);
}

/** Has Escape while it is mounted, before all that was there already. */
export function EscapeKey({ onPress }: { onPress(): void }) {
  useEscapeHandler(true, onPress);
  return null;
}

function enter(entry: Entry): () => void {
  entries.push(entry);
  // Before the focused control sees the key: the stack decides first.
  if (entries.length === 1) document.addEventListener('keydown', onKey, true);
  return () => {
    entries.splice(entries.indexOf(entry), 1);
    if (entries.length === 0) document.removeEventListener('keydown', onKey, true);
  };
}

function onKey(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.defaultPrevented) return;
  const top = entries.findLast(({ isActive }) => isActive);
  if (!top) return;
  event.preventDefault();
  event.stopPropagation();
  top.handle();
}

/** Lets a container know that something inside it has the Escape key. */
export interface RetainScope {
  /** Keeps Escape from the layers below; returns the function that gives it back. */
  retain(): () => void;
}

const Scope = createContext<RetainScope | null>(null);

/** The handlers inside retain the scope while they are active, and the scopes around it. */
export function RetainScopeProvider(props: { scope: RetainScope; children: ReactNode }) {
  return <Scope value={props.scope}>{props.children}</Scope>;
}

export function useRetainScope(): { scope: RetainScope; descendantActive: boolean } {
  const outer = useContext(Scope);
  const [retains, setRetains] = useState(0);
  const scope = useMemo<RetainScope>(
    () => ({
      retain() {
        setRetains((count) => count + 1);
        const releaseOuter = outer?.retain();
        let isHeld = true;
        return () => {
          if (!isHeld) return;
          isHeld = false;
          setRetains((count) => count - 1);
          releaseOuter?.();
        };
      },
    }),
    [outer],
  );
  return { scope, descendantActive: retains > 0 };
}
