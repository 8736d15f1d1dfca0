/*
 * Works out whether to offer e-ink mode and supplies the message and the two answers. While the
 * mode is 'off' and no answer is stored, an effect asks the desktop bridge for candidate displays.
 * The hook returns null until a candidate arrives or the screen's own features report slow
 * updates. Accepting or dismissing stores the answer, which closes the offer and keeps the effect
 * from asking again.
 */
import { useEffect, useState } from 'react';
import { readDisplaysBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { listOf, membersOf, textOrNull } from '../../lib/unknown-values.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { DISPLAY_WORDS } from './display-words.ts';
import { readScreenFeatures } from './screen-features.ts';

interface Candidate {
  label: string;
  monochrome: boolean;
}

/** Offers e-ink mode once, where the screen looks like electronic paper. */
export function useEinkOffer() {
  const [mode, setMode] = usePreference(PREFERENCES.einkMode);
  const [isAnswered, setAnswered] = usePreference(PREFERENCES.einkOffered);
  const [features] = useState(readScreenFeatures);
  const [candidate, setCandidate] = useState<Candidate | null>(null);
  const isOpen = mode === 'off' && !isAnswered;
  useEffect(() => {
    if (!isOpen) return;
    // A promise can't be cancelled, so an answer that comes after unmounting or after the offer
    // has closed is dropped here.
    let isGone = false;
    readDisplaysBridge()
      ?.einkCandidates()
      .then((answer) => {
        if (!isGone && answer.status === 'ok') setCandidate(firstCandidate(answer.value));
      });
    return () => {
      isGone = true;
    };
  }, [isOpen]);

  if (!isOpen || !(candidate || features.update === 'slow')) return null;
  return {
    message: candidate
      ? DISPLAY_WORDS.einkOffer.display(candidate.label)
      : DISPLAY_WORDS.einkOffer.slow,
    accept() {
      setMode(features.monochrome || candidate?.monochrome ? 'mono' : 'colour');
      setAnswered(true);
    },
    dismiss: () => setAnswered(true),
  };
}

/**
 * The bridge's answer is untyped, so it is taken apart step by step. Just the first display
 * counts: without a text label it gives null, even if a second display has one.
 */
function firstCandidate(displays: unknown): Candidate | null {
  const [first] = listOf(displays);
  const { label, monochrome } = membersOf(first);
  const name = textOrNull(label);
  return name === null ? null : { label: name, monochrome: monochrome === true };
}
