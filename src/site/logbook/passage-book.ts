import { heardElsewhere } from '../../lib/dropped-failures.ts';
import { workFor } from '../records/account-work.ts';
import { OneWriter } from '../records/one-writer.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { mintRowId } from '../storage/uuid.ts';
import type { PassageTuning } from './passage-model.ts';
import type { PassagePoint, PassageRecord } from './passage-record.ts';
import type { PassageWriter } from './passage-writer.ts';
import type {
  PassageAnswer,
  PassageBook,
  PassageBookListener,
  PassageNews,
  PassageRequest,
} from './recording.ts';
import { RecordingClock } from './recording-clock.ts';

/** To other pages only the new points are sent. */
interface SentNews extends Omit<PassageNews, 'open'> {
  passage: Omit<PassageRecord, 'points'> | null;
  /** The number of points that come before those that are sent. */
  from: number;
  points: PassagePoint[];
}

/** One page writes for all pages of the account. What writes is loaded once it is needed. */
export function passageBook(
  userId: string,
  tuning: () => PassageTuning,
  platform: HostPlatform = hostPlatform,
): PassageBook {
  const page = mintRowId();
  const clock = new RecordingClock();
  let shared: OneWriter<PassageRequest, PassageAnswer> | null = null;

  function open(listener: PassageBookListener): () => void {
    /** Undefined until another page has told of it. */
    let seen: PassageRecord | null | undefined;
    let writer: PassageWriter | null = null;
    let told = { id: '', points: 0 };
    /** While the account's records are being removed, what comes to be written waits. */
    let mayWrite: Promise<void> = Promise.resolve();
    let goOn = () => {};
    let writing: Promise<unknown> = Promise.resolve();

    const tell = (news: PassageNews) => {
      seen = news.open;
      if (!seen) clock.reset();
      listener.hear(news);
      const { open: passage, ...others } = news;
      if (!passage) return work.tell({ ...others, passage, from: 0, points: [] });
      const { points, ...rest } = passage;
      const from = told.id === passage.id ? Math.min(told.points, points.length) : 0;
      told = { id: passage.id, points: points.length };
      work.tell({ ...others, passage: rest, from, points: points.slice(from) });
    };

    const hear = ({ passage, from, points, ...others }: SentNews) => {
      const known = seen && seen.id === passage?.id ? seen.points : [];
      // This page has come later, or has missed something.
      if (from > known.length) return void work.ask({ act: 'show' }).catch(() => undefined);
      const before = from === known.length ? known : known.slice(0, from);
      const isNew = passage?.id !== seen?.id;
      seen = passage && { ...passage, points: before.concat(points) };
      // From then on the clock of this page goes on by itself.
      if (isNew) clock.goWith(others.aheadMs);
      listener.hear({ ...others, open: seen });
    };

    const work = new OneWriter<PassageRequest, PassageAnswer>({
      name: `dudariva.passage.writer.${userId}`,
      async takeUp() {
        const { PassageWriter } = await import('./passage-writer.ts');
        const takenUp = listener.takeUp;
        const taken = new PassageWriter({
          platform,
          userId,
          clock,
          // A write that was under way when another page took over ends later.
          tell: (news) => void (writer === taken && tell(news)),
          takenUp,
          get tuning() {
            return tuning();
          },
        });
        writer = taken;
        await taken.takeUp(seen);
        return async (request) => {
          if (request.act === 'show') told = { id: '', points: 0 };
          await mayWrite;
          const answer = taken.serve(request);
          writing = answer.catch(heardElsewhere);
          return answer;
        };
      },
      lose() {
        writer?.lose();
        writer = null;
      },
      hear: (news) => hear(news as SentNews),
    });
    shared = work;
    void work.ask({ act: 'show' }).catch(() => undefined);

    const endWork = workFor(userId, {
      writer: 'recording',
      rest() {
        mayWrite = new Promise((resolve) => {
          goOn = resolve;
        });
        return writing.then(() => writer?.leaveFixes());
      },
      async goOn() {
        await writer?.takeUp(null);
        goOn();
      },
    });
    const leaveFixes = () => void writer?.leaveFixes();
    globalThis.addEventListener?.('pagehide', leaveFixes);
    return () => {
      globalThis.removeEventListener?.('pagehide', leaveFixes);
      endWork();
      writer?.end();
      work.end();
      if (shared === work) shared = null;
    };
  }

  const ask = (request: PassageRequest): Promise<PassageAnswer> =>
    shared?.ask(request) ?? Promise.reject(new Error('The book of passages is closed'));
  return {
    open,
    // A passage has no time of its own before it has begun.
    ask: (act, at) => ask({ act, at: act === 'start' ? at : clock.timeOf(at) }),
    fix: (point) => ask({ act: 'fix', page, point: { ...point, at: clock.timeOf(point.at) } }),
  };
}
