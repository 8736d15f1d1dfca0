/*
 * Checks the two pure functions behind the setup: which step comes next, and what is saved of a
 * typed boat. Neither needs a screen or storage, so plain objects go in and results are compared.
 */
import { describe, expect, it } from 'vitest';
import { type BoatEntry, newBoatFrom } from './new-boat.ts';
import { nextOnboardingStep } from './onboarding-steps.ts';

/**
 * A device where nothing has been done yet. Each row below states only the facts that differ from
 * it.
 */
const NEW = {
  boatPrompted: false,
  hasBoat: false,
  complexityPrompted: false,
  complexityChosen: false,
  syncOffered: false,
};

// Any one reason is enough to pass a step: having a boat skips the boat question even if it was
// never asked.
it.each([
  [{}, 'boat'],
  [{ hasBoat: true }, 'complexity'],
  [{ boatPrompted: true, complexityChosen: true }, 'syncOffer'],
  [{ boatPrompted: true, complexityPrompted: true, syncOffered: true }, null],
] as const)('with %o the next step is %s', (facts, step) => {
  expect(nextOnboardingStep({ ...NEW, ...facts })).toBe(step);
});

describe('the first boat', () => {
  const typed: BoatEntry = {
    kind: 'sail',
    workboatPropulsion: 'power',
    draft: null,
    margin: null,
    airDraft: null,
    name: '',
  };

  // Figures outside the range are moved to its nearest end, not refused: 25 becomes 20, and 0.05
  // becomes 0.1.
  it.each([
    [25, 20],
    [0.05, 0.1],
    [1.8, 1.8],
  ])('of %s m draws %s m', (draft, metres) => {
    expect(newBoatFrom({ ...typed, draft })?.draftMeters).toBe(metres);
  });

  // A name of spaces is trimmed to nothing and doesn't count. A real name is enough by itself, and
  // the draught then stays null.
  it('is nobody until something was said of her', () => {
    expect(newBoatFrom({ ...typed, name: '  ' })).toBeNull();
    expect(newBoatFrom({ ...typed, name: 'Tern' })?.draftMeters).toBeNull();
  });

  it('has no air draught as a motorboat, whatever was typed before', () => {
    const boat = newBoatFrom({ ...typed, kind: 'motor', draft: 1, airDraft: 12 });
    expect(boat).toMatchObject({ airDraftMeters: null, propulsion: 'power', name: 'My boat' });
  });
});
