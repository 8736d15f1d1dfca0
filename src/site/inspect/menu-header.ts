import type { DistanceUnits } from '../../lib/units.ts';
import { lightNotationFor } from './card/card-words.ts';
import type { InspectReport } from './inspect-report.ts';
import type { InspectSection } from './inspect-sections.ts';
import { INSPECT_WORDS } from './inspect-words.ts';
import { rhythmCaption } from './rhythm/rhythm-bar.ts';

/** What a point is known by, the first before all others. */
const KINDS: readonly InspectSection['kind'][] = ['navaid', 'bridge', 'cable', 'danger', 'object'];

/** The object that heads the menu of a point; areas never do. */
export function pickMenuHeaderSection({ sections }: InspectReport): InspectSection | null {
  const [heading] = sections
    .filter(({ kind }) => KINDS.includes(kind))
    .sort(
      (one, other) =>
        KINDS.indexOf(one.kind) - KINDS.indexOf(other.kind) ||
        one.distanceMetres - other.distanceMetres,
    );
  if (!heading?.light || heading.title === null || flashes(heading)) return heading ?? null;
  // For a light in several parts, the part whose rhythm can be shown.
  const { title } = heading;
  return sections.find((other) => other.title === title && flashes(other)) ?? heading;
}

const flashes = ({ light }: InspectSection): boolean => light?.rhythm.kind === 'animated';

/** The heading as a text for screen readers. */
export function menuHeaderText(
  { title, type, light, soundSignal }: InspectSection,
  units: DistanceUnits,
): string {
  const { rhythm } = light ?? {};
  return [
    title,
    type,
    light && lightNotationFor(light, units),
    rhythm?.kind === 'animated' && rhythmCaption(rhythm.phases),
    soundSignal && INSPECT_WORDS.soundSignal.toLowerCase(),
  ]
    .filter(Boolean)
    .join(', ');
}
