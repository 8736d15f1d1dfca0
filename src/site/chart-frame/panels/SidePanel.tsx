/*
 * Draws the sliding panel and decides which gestures may ask for it to close. The panel never
 * closes itself: Escape, the close button, the shade and a click on the chart all end in
 * `onRequestClose`, and the owner then changes `open`. Content that has unsaved edits registers
 * through the `HoldRegistry` context, and a click on the chart is refused while a holder is
 * registered. The refusal turns on a notice that goes away with the last holder or when the panel
 * closes.
 */
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import { RetainScopeProvider, useEscapeHandler, useRetainScope } from '../../ui/escape-stack.tsx';
import { IconButton } from '../../ui/IconButton.tsx';
import { ChromeLayer } from '../ChromeLayer.tsx';
import { usePressing } from '../pressing-matters.ts';
import { type Holders, HoldRegistry } from './hold-panel.tsx';
import './side-panel.css';
import { useClickOff } from './use-click-off.ts';
import { useFocusTrap } from './use-focus-trap.ts';

export const SIDE_PANEL_COPY = {
  close: (title: string) => `Close ${title}`,
  heldTitle: 'Not saved',
  heldBody:
    "Save or cancel what you typed. A click on the chart won't close this panel until you do.",
} as const;

export interface SidePanelProps {
  open: boolean;
  title: string;
  side?: 'trailing' | 'leading';
  /** Puts a shade between the panel and the chart. */
  modal?: boolean;
  trapFocus?: boolean;
  closeOnClickOff?: boolean;
  onRequestClose(): void;
  footer?: ReactNode;
  children: ReactNode;
}

/** Slides in over the chart. A closed one stays, so that what was typed or scrolled is kept. */
export function SidePanel({
  open,
  title,
  side = 'trailing',
  modal = false,
  trapFocus = false,
  closeOnClickOff = true,
  onRequestClose,
  footer,
  children,
}: SidePanelProps) {
  const panel = useRef<HTMLElement>(null);
  const { holders, isHeld, refuse } = useHolds(open);
  const { scope, descendantActive } = useRetainScope();
  // The panel's own Escape handler stands down while the scope reports an active descendant, so
  // that one key press does not also ask the whole panel to close.
  useEscapeHandler(open && !descendantActive, onRequestClose);
  usePressing(open);
  useFocusTrap(open, trapFocus, panel);
  // With `modal` the shade has its own click handler, so the listener for clicks on the chart is
  // switched off.
  useClickOff(open && !modal && closeOnClickOff, panel, () => {
    // The size is read when the click arrives, not when the panel was drawn: a holder joining or
    // leaving does not draw the panel again.
    if (holders.size > 0) refuse();
    else onRequestClose();
  });
  return (
    <ChromeLayer layer="panel" anchor={side === 'leading' ? 'top-leading' : 'top-trailing'}>
      {modal && (
        <div
          className="mirl-panel-scrim"
          aria-hidden="true"
          data-open={open}
          data-testid="chart.panelScrim"
          onClick={onRequestClose}
        />
      )}
      <aside
        ref={panel}
        className="mirl-chrome-panel"
        data-open={open}
        data-side={side}
        data-testid="chart.sidePanel"
        tabIndex={-1}
        aria-label={title}
        aria-hidden={!open}
        inert={!open}
      >
        <header className="mirl-panel-head">
          <h2>{title}</h2>
          <IconButton
            icon="xmark"
            label={SIDE_PANEL_COPY.close(title)}
            aria-keyshortcuts="Escape"
            data-testid="chart.sidePanelClose"
            onClick={onRequestClose}
          />
        </header>
        <div role="status">
          {isHeld && (
            <div className="mirl-panel-held" data-testid="chart.sidePanelHeld">
              <strong>{SIDE_PANEL_COPY.heldTitle}</strong>
              <p>{SIDE_PANEL_COPY.heldBody}</p>
            </div>
          )}
        </div>
        <div className="mirl-panel-body">
          <HoldRegistry value={holders}>
            <RetainScopeProvider scope={scope}>{children}</RetainScopeProvider>
          </HoldRegistry>
        </div>
        {footer && (
          <footer className="mirl-panel-foot" data-testid="chart.sidePanelFoot">
            {footer}
          </footer>
        )}
      </aside>
    </ChromeLayer>
  );
}

/** Who in the panel has unsaved edits, and whether the user has been told. */
function useHolds(open: boolean) {
  const [isHeld, setHeld] = useState(false);
  const [holders] = useState(() => new Set<symbol>());
  // Built once, because this object is the context value and `useHoldPanel` has it among its
  // effect's dependencies. A new object on each render would make the holders release and register
  // over and over.
  const [registry] = useState<Holders>(() => ({
    get size() {
      return holders.size;
    },
    hold(holder) {
      holders.add(holder);
      // Two forms may hold at once. If one is saved, the size goes from 2 to 1 and the notice
      // stays; it goes when the second release brings the size to 0.
      return () => {
        holders.delete(holder);
        if (holders.size === 0) setHeld(false);
      };
    },
  }));
  // Escape and the close button do not ask the holders, so the panel can close while the notice
  // shows. A closed panel stays mounted, and without this the old notice would be there when it
  // opens again.
  useEffect(() => {
    if (!open) setHeld(false);
  }, [open]);
  return { holders: registry, isHeld, refuse: useCallback(() => setHeld(true), []) };
}
