/** What is set up before the chart is shown for the first time, each step once. */
export interface OnboardingFacts {
  boatPrompted: boolean;
  hasBoat: boolean;
  complexityPrompted: boolean;
  complexityChosen: boolean;
  syncOffered: boolean;
}

export type OnboardingStep = 'boat' | 'complexity' | 'syncOffer';

export function nextOnboardingStep(facts: OnboardingFacts): OnboardingStep | null {
  if (!facts.boatPrompted && !facts.hasBoat) return 'boat';
  if (!facts.complexityPrompted && !facts.complexityChosen) return 'complexity';
  return facts.syncOffered ? null : 'syncOffer';
}
