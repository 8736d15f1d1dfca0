/*
 * Shows a pill that opens the current chart view in the installed application. The device is
 * classified after mounting; that kind, the preferences, the pressing matters and the desktop
 * presence then decide on each render whether the pill appears. A press starts a timer and follows
 * the link. If the page is still in sight when the timer ends, a note appears under the pill,
 * since a page isn't told whether such a link opened anything.
 */
import { type CSSProperties, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { readDesktopBridge } from '../../../desktop-bridge/desktop-bridge.ts';
import { appChartLink } from '../../addresses/chart-address.ts';
import { chromeSpace } from '../../chart-frame/chrome-space.ts';
import { useIsPressing } from '../../chart-frame/pressing-matters.ts';
import {
  classifyDevice,
  type DeviceKind,
  type DeviceTraits,
  readDeviceTraits,
} from '../../device/device-kind.ts';
import { isAppOffered, NOTHING_OPENED_NOTE, openInAppRoute } from '../../device/open-in-app.ts';
import { isPageHidden, onPageVisibilityChange } from '../../device/page-hidden.ts';
import { DESKTOPS, useDesktopPresence } from '../../device/use-desktop-presence.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { IconButton } from '../../ui/IconButton.tsx';
import { Icon } from '../../ui/icons/Icon.tsx';
import styles from './OpenInAppControl.module.css';

const HINT_DELAY_MS = 3_000;

const WORDS = {
  desktop: {
    open: 'OPEN IN DUDARIVA DESKTOP',
    spoken: 'Open this chart view in DUDAriva for desktop',
  },
  phone: { open: 'OPEN IN APP', spoken: 'Open this chart view in the DUDAriva app' },
  dismiss: 'Dismiss — stay in the browser',
  isOpenHere:
    'DUDAriva is open on this computer. If the chart did not appear there, check its window.',
} as const;

/** Offers the same chart view in the application of this device. */
export function OpenInAppControl({
  search,
  urlForcesRedNight,
  signals,
  navigate = (link) => window.location.assign(link),
}: {
  search: string;
  urlForcesRedNight: boolean;
  /**
   * Used in place of the traits read from the device when given.
   */
  signals?: DeviceTraits;
  navigate?: (link: string) => void;
}) {
  // Stays `unknown` until the effect below has run, and also when no traits can be read.
  const [device, setDevice] = useState<DeviceKind>('unknown');
  const [isDismissed, setDismissed] = usePreference(PREFERENCES.openInAppDismissed);
  const [redNight] = usePreference(PREFERENCES.redNight);
  const [einkMode] = usePreference(PREFERENCES.einkMode);
  const isPressing = useIsPressing();
  const presence = useDesktopPresence(device);
  // Passed on as a CSS variable, so that the stylesheet can place the pill by the height of the
  // chrome above it.
  const { topChromeHeight } = useSyncExternalStore(chromeSpace.subscribe, chromeSpace.get);
  const { hint, startHint } = useHint();
  useEffect(() => {
    const traits = signals ?? readDeviceTraits();
    if (traits) setDevice(classifyDevice(traits));
  }, [signals]);

  const link = appChartLink(search);
  // Any one of these hides the pill: it was dismissed, red night is on by preference or by
  // address, something more pressing is on screen, or the page already runs inside the desktop
  // application.
  const isUnwanted =
    isDismissed || redNight || urlForcesRedNight || isPressing || readDesktopBridge() !== null;
  // Either is enough: the application is offered for this kind of device, or a desktop presence
  // was found.
  const isThere = isAppOffered(device) || presence !== null;
  // Comes after all the hooks, since React needs them to run in the same order on every render,
  // also when nothing is shown.
  if (isUnwanted || link === null || openInAppRoute(device) === null || !isThere) return null;
  const words = DESKTOPS.includes(device) ? WORDS.desktop : WORDS.phone;
  return (
    <div
      className={styles.place}
      style={{ '--chrome-top': `${topChromeHeight}px` } as CSSProperties}
      data-eink={einkMode === 'off' ? undefined : einkMode}
    >
      <div className={styles.pill} data-testid="chart.openInApp">
        <button
          type="button"
          className={styles.open}
          aria-label={words.spoken}
          onClick={() => {
            // Started before the link is followed, so that the timer and the visibility listener
            // are in place when the page loses sight.
            startHint();
            navigate(link);
          }}
        >
          <Icon name="square-arrow-out-up-right" size={16} />
          {words.open}
        </button>
        <IconButton
          icon="xmark"
          size={16}
          label={WORDS.dismiss}
          onClick={() => setDismissed(true)}
        />
      </div>
      {hint && (
        <p role="status" className={styles.hint}>
          {presence ? WORDS.isOpenHere : NOTHING_OPENED_NOTE}
        </p>
      )}
    </div>
  );
}

/** Shows a while after the link was followed, unless the application has come to the front. */
function useHint() {
  const [hint, setHint] = useState(false);
  // Kept in a ref, as a change of timer needs no render and the listener must see the current one.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => {
    const onVisibility = () => {
      // Only going out of sight matters: it is taken as the application having come forward.
      // Coming back neither restarts the timer nor brings the hint back.
      if (!isPageHidden()) return;
      clearTimeout(timer.current);
      setHint(false);
    };
    const endSight = onPageVisibilityChange(onVisibility);
    return () => {
      // Without this, a timer still running after the pill's component is gone would set state on
      // it.
      clearTimeout(timer.current);
      endSight();
    };
  }, []);
  const startHint = () => {
    // A second press starts the wait afresh: pressed at 0 s and again at 2 s, the hint is due at 5
    // s, not at 3 s.
    clearTimeout(timer.current);
    setHint(false);
    // Visibility is asked again when the time is up, so a page that is hidden by then gets no
    // hint.
    timer.current = setTimeout(() => setHint(!isPageHidden()), HINT_DELAY_MS);
  };
  return { hint, startHint };
}
