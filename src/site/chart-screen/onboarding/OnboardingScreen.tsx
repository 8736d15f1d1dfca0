/*
 * Maps the name of a step to the component that asks it, passing `onDone` through; only the boat
 * step needs the user's id.
 */
import { BoatOnboardingStep } from './BoatOnboardingStep.tsx';
import { ComplexityOnboardingStep } from './ComplexityOnboardingStep.tsx';
import type { OnboardingStep } from './onboarding-steps.ts';
import { SyncOnboardingStep } from './SyncOnboardingStep.tsx';

/** One step of setting the chart up. */
export default function OnboardingScreen({
  step,
  userId,
  onDone,
}: {
  step: OnboardingStep;
  userId: string;
  onDone(): void;
}) {
  // There is no default case: a new member of `OnboardingStep` needs its own case here, or nothing
  // would be drawn for it.
  switch (step) {
    case 'boat':
      return <BoatOnboardingStep userId={userId} onDone={onDone} />;
    case 'complexity':
      return <ComplexityOnboardingStep onDone={onDone} />;
    case 'syncOffer':
      return <SyncOnboardingStep onDone={onDone} />;
  }
}
