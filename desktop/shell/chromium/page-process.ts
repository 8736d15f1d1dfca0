import { isRecord, listOf, membersOf } from '../../../src/lib/unknown-values.ts';
import { waiting } from '../waiting.ts';
import type { Session } from './pipe.ts';

const TRACE_MS = 5_000;
/** The trace's first entry names the process of every frame. */
const FIRST_ENTRY = 'TracingStartedInBrowser';

/** The process that draws a page. The browser tells it in a trace only, and while the page answers. */
export async function processOf(session: Session, frame: string): Promise<number | null> {
  let found: number | null = null;
  const over = waiting<void>();
  setTimeout(over.resolve, TRACE_MS).unref();
  const completed = session.on('Tracing.tracingComplete', () => over.resolve());
  const read = session.on('Tracing.dataCollected', ({ value }) => {
    for (const entry of value) {
      if (entry.name !== FIRST_ENTRY) continue;
      const { frames } = membersOf(membersOf(entry.args).data);
      const own = listOf(frames).find((each) => isRecord(each) && each.frame === frame);
      const { processId } = membersOf(own);
      if (typeof processId === 'number') found = processId;
    }
  });
  try {
    await session.send('Tracing.start', {
      transferMode: 'ReportEvents',
      traceConfig: {
        includedCategories: ['disabled-by-default-devtools.timeline'],
        excludedCategories: ['*'],
      },
    });
    await session.send('Tracing.end');
    await over.promise;
  } finally {
    completed();
    read();
  }
  return found;
}
