import { isFilledText, membersOf } from '../../../lib/unknown-values.ts';
import { GARAGE_CHANGE_EVENT } from '../../boats/garage-events.ts';
import { onLineMaybeBack } from '../../device/line-back.ts';
import { isPageHidden, onPageVisible } from '../../device/page-hidden.ts';
import { SettingsCatalogue } from './settings-catalogue.ts';
import { currentGroupMode, syncsUnder } from './settings-groups.ts';

/** A chart at the wheel is in sight all day, while settings and boats are changed on a phone. */
const LOOK_MS = 15 * 60_000;

/** Loaded when first needed: most pages are left before anything changes. */
const run = () =>
  import('./request-settings-sync.ts').then((module) => module.requestSettingsSync());

/**
 * Syncs the settings whenever one that travels or a boat changes in this page, when the page or the
 * connection comes back, again after a failure, and now and then. The returned function ends it.
 */
export function startSettingsSyncTrigger({
  atOnce = false,
  /** Under the eyes of whoever steers, no soundings may turn from metres to feet. */
  isUnderWay = (): boolean => false,
  mode = currentGroupMode(),
  sync = run,
} = {}): () => void {
  const travelling = SettingsCatalogue.filter((setting) => syncsUnder(setting, mode));
  const keys = new Set(travelling.map(({ preference }) => preference.key));
  const events = new Set(travelling.map(({ preference }) => preference.event));
  let hasFailed = false;
  const start = () => {
    hasFailed = false;
    // Whoever shows how it stands asks for a run of their own.
    sync().then(
      ({ ok }) => {
        hasFailed = !ok;
      },
      () => {
        hasFailed = true;
      },
    );
  };
  const onChange = (event: Event) => {
    const { key } = membersOf(Reflect.get(event, 'detail'));
    if (isFilledText(key) && keys.has(key)) start();
  };
  for (const event of events) window.addEventListener(event, onChange);
  window.addEventListener(GARAGE_CHANGE_EVENT, start);
  window.addEventListener('online', start);
  const endVisibility = onPageVisible(start);
  const endLooks = onLineMaybeBack(() => hasFailed && start());
  const looking = setInterval(() => {
    if (!isPageHidden() && !isUnderWay()) start();
  }, LOOK_MS);
  if (atOnce) start();
  return () => {
    for (const event of events) window.removeEventListener(event, onChange);
    window.removeEventListener(GARAGE_CHANGE_EVENT, start);
    window.removeEventListener('online', start);
    endVisibility();
    endLooks();
    clearInterval(looking);
  };
}
