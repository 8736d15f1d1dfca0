import { type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import styles from './Dialog.module.css';
import { useEscapeHandler } from './escape-stack.tsx';

/**
 * A question that must be answered before anything else; Escape answers with `onClose`. Where a page has
 * a place for questions, what is marked as `data-in-reach` can be used all the same.
 */
export function Dialog({
  title,
  actions,
  onClose,
  isAlert = false,
  children,
}: {
  title: string;
  actions: ReactNode;
  onClose: () => void;
  isAlert?: boolean;
  children: ReactNode;
}) {
  const id = useId();
  const dialog = useRef<HTMLDialogElement>(null);
  const [place] = useState(() => document.querySelector<HTMLElement>('[data-question-place]'));
  useEscapeHandler(place !== null, onClose);
  // Closed while it still stands in the page, a dialog gives the focus back to where it was.
  useLayoutEffect(() => {
    const element = dialog.current;
    if (!place) {
      element?.showModal();
      return () => element?.close();
    }
    element?.show();
    const wake = stillAround(place);
    return () => {
      wake();
      element?.close();
    };
  }, [place]);
  const question = (
    <dialog
      ref={dialog}
      className={styles.dialog}
      role={isAlert ? 'alertdialog' : undefined}
      aria-labelledby={id}
      aria-describedby={`${id}text`}
      onCancel={(event) => {
        event.preventDefault();
        onClose();
      }}
    >
      <h2 id={id} className={styles.title}>
        {title}
      </h2>
      <div id={`${id}text`}>{children}</div>
      <div className={styles.actions}>{actions}</div>
    </dialog>
  );
  return place ? createPortal(question, place) : question;
}

/** Makes everything around the place inert but what must stay in reach; returns what ends it. */
function stillAround(place: HTMLElement): () => void {
  const stilled: HTMLElement[] = [];
  let inner: HTMLElement | null = place;
  while (inner && inner !== document.body) {
    const around: HTMLElement | null = inner.parentElement;
    for (const other of around?.children ?? []) {
      if (other === inner || !(other instanceof HTMLElement) || other.inert) continue;
      if (other.querySelector('[data-in-reach]')) continue;
      other.inert = true;
      stilled.push(other);
    }
    inner = around;
  }
  return () => {
    for (const element of stilled) element.inert = false;
  };
}
