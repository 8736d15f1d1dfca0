import { describe, expect, it } from 'vitest';
import { type BoatEntry, newBoatFrom } from './new-boat.ts';
import { nextOnboardingStep } from './onboarding-steps.ts';

const NEW = {
  boatPrompted: false,
  hasBoat: false,
  complexityPrompted: false,
  complexityChosen: false,
  syncOffered: false,
};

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
    draft: '',
    margin: '',
    airDraft: '',
    name: '',
  };

  it.each([
    [{ draft: '25' }, 'meters', 20],
    [{ draft: '0.05' }, 'meters', 0.1],
    [{ draft: '1,8' }, 'meters', 1.8],
    [{ draft: '6.5' }, 'feet', 1.981],
  ] as const)('of %o %s draws %s m', (entry, unit, metres) => {
    expect(newBoatFrom({ ...typed, ...entry }, unit)?.draftMeters).toBeCloseTo(metres, 3);
  });

  it('is nobody until something was said of her', () => {
    expect(newBoatFrom({ ...typed, name: '  ' }, 'meters')).toBeNull();
    expect(newBoatFrom({ ...typed, name: 'Tern' }, 'meters')?.draftMeters).toBeNull();
  });

  it('has no air draught as a motorboat, whatever was typed before', () => {
    const boat = newBoatFrom({ ...typed, kind: 'motor', draft: '1', airDraft: '12' }, 'meters');
    expect(boat).toMatchObject({ airDraftMeters: null, propulsion: 'power', name: 'My boat' });
  });
});
