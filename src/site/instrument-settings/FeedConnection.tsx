/*
 * Offers the buttons that apply or clear the feed settings, and below them the state of the feed
 * as a headline, a body and advice. Everything shown derives from the state passed in, the current
 * time and the position source of the chart; the buttons only call the settings object.
 */
import { NMEA_SETTINGS as WORDS } from '../../instruments/feeds/nmea-words.ts';
import type { PositionSourceDescriptor } from '../position/sources/position-source.ts';
import { Button } from '../ui/Button.tsx';
import { Alert } from '../ui/Message.tsx';
import { useNow } from '../ui/use-now.ts';
import { FeedNote } from './FeedNote.tsx';
import type { FeedSettings, FeedSettingsState } from './feed-settings.ts';
import {
  FEED_TAKES_EFFECT,
  feedStatusAdvice,
  feedStatusBody,
  feedStatusHeadline,
  feedStatusTone,
} from './feed-settings-words.ts';

interface FeedConnectionProps {
  state: FeedSettingsState;
  settings: FeedSettings;
  chartUses: PositionSourceDescriptor['kind'];
}

/** Takes the fields into use, and tells how the feed in use is doing. */
export function FeedConnection({ state, settings, chartUses }: FeedConnectionProps) {
  // The kind is the one chosen in the form and the source the one in use, so the two buttons come
  // and go independently: with automatic chosen and no source, neither is there.
  const { kind, problem, source, status } = state;
  const now = useNow(1000);
  return (
    <section className="mirl-feed-part">
      <Alert>{problem}</Alert>
      {kind !== 'automatic' && <Button onClick={() => settings.apply()}>{WORDS.save}</Button>}
      {source && (
        <Button look="outline" onClick={() => settings.clear()}>
          {WORDS.clear}
        </Button>
      )}
      <h4 className="mirl-feed-heading">{WORDS.statusHeading}</h4>
      <div className="mirl-feed-state" data-tone={feedStatusTone(status)}>
        <strong role="status">{feedStatusHeadline(status)}</strong>
        <p>{feedStatusBody(status, source, now)}</p>
        <p>{feedStatusAdvice(status, source)}</p>
      </div>
      <FeedNote>{FEED_TAKES_EFFECT[chartUses]}</FeedNote>
    </section>
  );
}
