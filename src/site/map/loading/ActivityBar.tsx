/*
 * Draws a summary of running work as a bar whose fill follows the progress, or is marked
 * indeterminate when there is no usable total. The same summary feeds a hidden status text, and
 * data attributes hand the state and the wish for less motion to the styles.
 */
import { useReducedMotion } from '../../ui/use-reduced-motion.ts';
import './activity.css';
import type { ActivitySummary } from './milestones.ts';

/** A thin bar while something is at work, and the same in words for those who listen. */
export function ActivityBar({ summary }: { summary: ActivitySummary }) {
  const still = useReducedMotion();
  const { bar, progress, busy, announcement } = summary;
  // A total of 0 counts as unknown, which avoids dividing by it. 3 of 8 gives 38, and a settled
  // count above the total stops at 100.
  const percent =
    progress && progress.total > 0
      ? Math.min(100, Math.max(0, Math.round((progress.settled / progress.total) * 100)))
      : null;
  // The run is the key, so a new run gets a fresh element instead of pulling the old fill back.
  const fill = (
    <span
      key={progress?.run ?? 'indeterminate'}
      className="mirl-activity-fill"
      data-testid="activity.fill"
      data-fill={percent === null ? 'indeterminate' : 'determinate'}
      data-motion={still ? 'static' : 'sweep'}
      style={percent === null ? undefined : { width: `${percent}%` }}
    />
  );
  // The status paragraph stays in place in every state, since screen readers announce changes
  // within a live region that already exists.
  return (
    <div className="mirl-activity" data-state={bar} data-testid="activity.bar">
      {bar === 'busy' && (
        <div
          className="mirl-activity-track"
          data-testid="activity.track"
          role="progressbar"
          aria-label={busy.find((milestone) => milestone.progress)?.label ?? 'Loading'}
          aria-valuemin={0}
          aria-valuemax={100}
          aria-valuenow={percent ?? undefined}
        >
          {fill}
        </div>
      )}
      {bar === 'failed' && (
        <div className="mirl-activity-track" data-testid="activity.track" aria-hidden="true">
          {fill}
        </div>
      )}
      <p className="mirl-hidden" role="status" data-testid="activity.words">
        {announcement}
      </p>
    </div>
  );
}
