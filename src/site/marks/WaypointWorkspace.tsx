import { type KeyboardEvent, useEffect, useRef } from 'react';
import { Button } from '../ui/Button.tsx';
import { bringIntoSight } from '../ui/bring-into-sight.ts';
import { classes } from '../ui/classes.ts';
import { useEscapeHandler } from '../ui/escape-stack.tsx';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import { Alert } from '../ui/Message.tsx';
import { usePointerCapabilities } from '../ui/use-pointer-capabilities.ts';
import { useStoreValue } from '../ui/use-store-value.ts';
import { MarkRemovalQuestion, useMarkRemoval } from './mark-removal.tsx';
import { WAYPOINT_WORKSPACE as WORDS } from './marks-words.ts';
import styles from './panels.module.css';
import { WaypointsPanel, type WaypointsPanelProps } from './WaypointsPanel.tsx';

/** The list of marks together with what is done to the selected ones and to the chart. */
export function WaypointWorkspace(props: WaypointsPanelProps & { isOpen: boolean }) {
  const { marks, selection, isOpen, actions } = props;
  const { records } = useStoreValue(marks);
  const { selectedIds, deletableIds, dropArmed, error } = useStoreValue(selection);
  // Escape goes to the last handler first: it ends the dropping, then the selection, then closes the panel.
  useEscapeHandler(isOpen && selectedIds.size > 0, selection.clear);
  useEscapeHandler(isOpen && dropArmed, selection.cancelDrop);
  const { canHover: hasKeys } = usePointerCapabilities();
  const removal = useMarkRemoval(actions.changes, selection.clear);
  const { keep } = removal;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the question is about the marks that were selected when it was asked
  useEffect(() => keep, [selectedIds, keep]);
  const removeSelected = () => {
    const byId = new Map(records.map((mark) => [mark.id, mark]));
    void removal.remove(deletableIds.flatMap((id) => byId.get(id) ?? []));
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (isTyping(event.target)) return;
    if ((event.key === 'Delete' || event.key === 'Backspace') && selectedIds.size > 0) {
      event.preventDefault();
      removeSelected();
    } else if ((event.metaKey || event.ctrlKey) && event.key.toLowerCase() === 'a') {
      event.preventDefault();
      selection.selectAll();
    }
  };
  const workspace = useRef<HTMLDivElement>(null);
  const [pickedId = null] = selectedIds.size === 1 ? selectedIds : [];
  useEffect(() => {
    // The row may be out of sight: its mark was picked on the chart, or the panel became lower.
    const row = workspace.current?.querySelector<HTMLElement>(`li[data-mark="${pickedId}"]`);
    if (row) bringIntoSight(row);
  }, [pickedId]);
  const counts = [WORDS.count(records.length)];
  if (selectedIds.size > 0) counts.push(WORDS.selectedCount(selectedIds.size));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys for the list within
    <div
      ref={workspace}
      className={styles.workspace}
      data-drop={dropArmed}
      data-yields={selectedIds.size > 0}
      onKeyDown={onKeyDown}
    >
      <div className={styles.bar}>
        <p className={styles.counts} role="status">
          {counts.join('  ·  ')}
        </p>
        <Button
          look={dropArmed ? 'outline' : 'filled'}
          aria-pressed={dropArmed}
          onClick={selection.toggleDrop}
        >
          <SfIcon name={dropArmed ? 'xmark' : 'mappin.and.ellipse'} size={16} />
          {dropArmed ? WORDS.dropCancel : WORDS.drop}
        </Button>
      </div>
      {selectedIds.size > 0 && (
        <div className={classes(styles.actions, styles.selection)}>
          {!removal.asked && (
            <>
              <Button look="outline" onClick={selection.clear}>
                {WORDS.clearSelection}
              </Button>
              {deletableIds.length > 0 && (
                <Button look="outline" className={styles.destructive} onClick={removeSelected}>
                  <SfIcon name="trash" size={16} />
                  {WORDS.deleteSelected(deletableIds.length)}
                </Button>
              )}
            </>
          )}
          <MarkRemovalQuestion removal={removal} />
        </div>
      )}
      {dropArmed && <p className={styles.note}>{WORDS.dropHint(hasKeys)}</p>}
      <Alert>{error}</Alert>
      <section aria-label={WORDS.listLabel}>
        <WaypointsPanel {...props} />
      </section>
      {records.length > 0 && <p className={styles.note}>{WORDS.moveHint(hasKeys)}</p>}
    </div>
  );
}

const isTyping = (target: EventTarget): boolean =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.matches('input:not([type="checkbox"]), textarea, select'));
