import { type ReactNode, useId, useLayoutEffect, useState } from 'react';
import { EscapeKey } from '../../ui/escape-stack.tsx';
import './context-menu.css';
import { type ContextMenuItem, type MenuReserve, menuCorrection } from './menu-highlight.ts';
import type { ContextMenuApi } from './use-context-menu.ts';

/** The small menu at a point of the chart. */
export function ContextMenu({
  api,
  items,
  label,
  header,
  footer,
  reserve,
}: {
  api: ContextMenuApi;
  items: readonly ContextMenuItem[];
  label: string;
  header?: ReactNode;
  footer?: ReactNode;
  reserve: MenuReserve;
}) {
  const { state, current } = api;
  const { open, at } = state;
  const id = useId();
  const [moved, setMoved] = useState({ dx: 0, dy: 0 });
  const menu = api.menuProps.ref;

  // After each drawing: whatever the menu shows may have made it larger.
  useLayoutEffect(() => {
    const element = menu.current;
    if (!element) return;
    const { clientWidth: width, clientHeight: height } = document.documentElement;
    const { offsetWidth, offsetHeight } = element;
    const size = { width: offsetWidth, height: offsetHeight };
    const { dx, dy } = menuCorrection(at, size, { width, height }, reserve);
    setMoved((before) => (before.dx === dx && before.dy === dy ? before : { dx, dy }));
  });
  useLayoutEffect(() => {
    if (!open || current < 0) return;
    const item = menu.current?.querySelector<HTMLElement>(`[data-index="${current}"]`);
    item?.focus({ preventScroll: true });
  }, [open, current, menu]);

  if (!open) return null;
  const described = items.filter(({ description }) => description);
  return (
    <div
      role="menu"
      {...api.menuProps}
      aria-label={label}
      className="mirl-menu"
      style={{
        left: at.x + moved.dx,
        top: at.y + moved.dy,
        maxWidth: `min(20rem, 100vw - 1rem - ${reserve.right ?? 0}px)`,
      }}
    >
      <EscapeKey onPress={api.leave} />
      {header && (
        <div role="presentation" className="mirl-menu-header">
          {header}
        </div>
      )}
      {items.map((item, index) => (
        <button
          key={item.id}
          type="button"
          {...api.itemProps(index)}
          className="mirl-menu-item"
          data-index={index}
          data-active={state.activeIndex === index}
          disabled={item.disabled}
          aria-label={item.ariaLabel}
          aria-describedby={item.description ? `${id}-${item.id}` : undefined}
        >
          {item.label}
        </button>
      ))}
      {footer && (
        <div role="presentation" className="mirl-menu-footer">
          {footer}
        </div>
      )}
      {described.length > 0 && (
        <div hidden>
          {described.map((item) => (
            <span key={item.id} id={`${id}-${item.id}`}>
              {item.description}
            </span>
          ))}
        </div>
      )}
    </div>
  );
}
