import { createValueStore } from '../../lib/value-store.ts';

/** Files that were let go over the chart's page. They wait until what reads them has been loaded. */
const waiting = createValueStore<readonly File[]>([]);

/** Keeps the browser from leaving the chart to show a dropped file, until the returned function is called. */
export function catchDroppedFiles(): () => void {
  const allow = (event: DragEvent) => {
    if (!event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
  };
  const drop = (event: DragEvent) => {
    const files = [...(event.dataTransfer?.files ?? [])];
    if (files.length === 0 || event.defaultPrevented) return;
    event.preventDefault();
    waiting.set([...waiting.get(), ...files]);
  };
  window.addEventListener('dragover', allow);
  window.addEventListener('drop', drop);
  return () => {
    window.removeEventListener('dragover', allow);
    window.removeEventListener('drop', drop);
  };
}

/** Hands over what waits, and what comes, until the returned function is called. */
export function takeDroppedFiles(take: (file: File) => void): () => void {
  const pass = () => {
    const files = waiting.get();
    if (files.length === 0) return;
    waiting.set([]);
    for (const file of files) take(file);
  };
  pass();
  return waiting.subscribe(pass);
}
