/*
 * Builds the top of the home page on a chart backdrop: coverage and disclaimer first, then the
 * headline with its changing last word, where the product runs, the start button and the promise.
 * Everything is laid out from fixed parts but the button, which picks its target from the device
 * once it has mounted.
 */
import { useEffect, useState } from 'react';
import { Link } from 'react-router';
import { APP_STORE_URL } from '../../addresses/site-links.ts';
import { BUILD_SETTINGS } from '../../build-settings.ts';
import { classifyDevice, readDeviceTraits } from '../../device/device-kind.ts';
import { buttonClass } from '../../ui/Button.tsx';
import { classes } from '../../ui/classes.ts';
import { WarningGlyph } from '../../ui/glyphs.tsx';
import { NAV_DISCLAIMER_TEXT } from '../../ui/NavDisclaimer.tsx';
import { HAS_PHONE_APP } from '../common/site-map.ts';
import { ChartBackdrop } from '../live-charts/ChartBackdrop.tsx';
import { HeadlineTicker } from './HeadlineTicker.tsx';
import styles from './HomeHero.module.css';
import { WhereItRunsSection } from './WhereItRuns.tsx';

/** What this is, and the device in hand with a chart on it. */
export const HomeHero = () => (
  <ChartBackdrop className={styles.hero} maker={`Made by ${BUILD_SETTINGS.makerName}`}>
    <div className={styles.pills}>
      <span data-hero-pill="coverage">
        <span aria-hidden="true">🇺🇸</span> USA & Territories — only, for now
      </span>
      <Link to="/trust" data-hero-pill="disclaimer">
        <WarningGlyph size={14} />
        {NAV_DISCLAIMER_TEXT}
      </Link>
    </div>
    <h1 className={styles.headline}>
      DUDAriva: Maritime navigation for <HeadlineTicker />
    </h1>
    <WhereItRunsSection />
    <StartButton />
    <h2 className={styles.promise}>
      Better charts. Better software. Better weather. Better routes.
    </h2>
  </ChartBackdrop>
);

/** Leads to the app where there is one for the device, else to an account. */
function StartButton() {
  // False until the effect has run, so the first render leads to the sign-up and an iPhone or iPad
  // changes to the store link right after it.
  const [hasApp, setHasApp] = useState(false);
  useEffect(() => {
    const traits = readDeviceTraits();
    // The null check has to come before classifyDevice, which gets the traits as they are. The
    // pattern is anchored at both ends: 'iphone' and 'ipad' match, a longer kind that merely
    // contains one of them doesn't.
    setHasApp(HAS_PHONE_APP && traits !== null && /^ip(hone|ad)$/.test(classifyDevice(traits)));
  }, []);
  // Shared by both links, so the change of target doesn't alter the look.
  const look = classes(buttonClass('filled'), styles.start);
  return hasApp ? (
    <a href={APP_STORE_URL} className={look}>
      Start with DUDAriva
    </a>
  ) : (
    <Link to="/signup" className={look}>
      Start with DUDAriva
    </Link>
  );
}
