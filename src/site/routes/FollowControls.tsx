import panels from '../marks/panels.module.css';
import type { RouteFollower } from '../navigation/route-following.ts';
import { StopNavigatingConfirm, useStopConfirm } from '../navigation/StopNavigatingConfirm.tsx';
import { useNavigator } from '../navigation/use-navigator.ts';
import { Button } from '../ui/Button.tsx';
import { IconButton } from '../ui/IconButton.tsx';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import styles from './Routes.module.css';
import type { RouteRecord } from './route-model.ts';
import { FOLLOW_WORDS as WORDS } from './routes-words.ts';

/** Which leg is under way, and the way to the ones beside it. */
export function FollowSteps({ follower }: { follower: RouteFollower }) {
  const { legIndex, legCount, next, previous } = follower;
  return (
    <div className={styles.steps}>
      <IconButton
        icon="chevron.up"
        label={WORDS.previous}
        disabled={legIndex === 0}
        onClick={previous}
      />
      <strong role="status">{WORDS.leg(legIndex + 1, legCount)}</strong>
      <IconButton
        icon="chevron.down"
        label={WORDS.next}
        disabled={legIndex === legCount - 1}
        onClick={next}
      />
    </div>
  );
}

export function FollowControls({
  route: { id, name },
  isFollowed,
  canFollow,
}: {
  route: RouteRecord;
  isFollowed: boolean;
  canFollow: boolean;
}) {
  const { start, stop } = useNavigator().route;
  const question = useStopConfirm(isFollowed ? id : null);
  const { asker, isAsking, ask } = question;
  return (
    <>
      {isAsking ? (
        <StopNavigatingConfirm kind="route" question={question} onStop={stop} />
      ) : (
        <div className={styles.follow}>
          <Button
            ref={asker}
            wide
            aria-pressed={isFollowed}
            aria-label={(isFollowed ? WORDS.stopLabel : WORDS.startLabel)(name)}
            disabled={!canFollow}
            onClick={() => (isFollowed ? ask() : start(id))}
          >
            <SfIcon name={isFollowed ? 'stop.circle' : 'play.fill'} size={16} />
            {isFollowed ? WORDS.stop : WORDS.start}
          </Button>
        </div>
      )}
      <p className={panels.note}>{WORDS.hint}</p>
    </>
  );
}
