import { useCallback, useState } from 'react';

/** A sentence for a live region; one that is said twice gets a blank, or nobody would hear it again. */
export function useAnnouncement() {
  const [announcement, setAnnouncement] = useState('');
  const announce = useCallback(
    (sentence: string) => setAnnouncement((before) => saidAnew(before, sentence)),
    [],
  );
  return { announcement, announce };
}

export const saidAnew = (before: string, sentence: string): string =>
  before.trimEnd() === sentence ? `${sentence} ` : sentence;
