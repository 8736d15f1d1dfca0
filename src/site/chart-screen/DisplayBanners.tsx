import { useSyncExternalStore } from 'react';
import { BannerAction, ChartBanner } from '../chart-frame/controls/ChartBanner.tsx';
import { NAV_LIGHTS_WORDS, navLightsBannerMessage } from '../daylight/nav-lights-words.ts';
import { useDisplay } from '../display/display-context.ts';
import { DISPLAY_WORDS, themePopupWords } from '../display/display-words.ts';
import { useEinkOffer } from '../display/use-eink-offer.ts';

/** What the light and the screen have to say over the chart. */
export const DisplayBanners = () => (
  <>
    <NavLightsBanner />
    <EinkOfferBanner />
    <ThemeBanner />
  </>
);

function NavLightsBanner() {
  const { navLights } = useDisplay();
  const { banner } = useSyncExternalStore(navLights.state.subscribe, navLights.state.get);
  if (!banner) return null;
  return (
    <ChartBanner
      tone="notice"
      icon="sunset.fill"
      message={navLightsBannerMessage(banner)}
      onDismiss={() => navLights.closeBanner()}
      dismissLabel={NAV_LIGHTS_WORDS.dismiss}
      testId="chart.navLightsBanner"
    />
  );
}

function EinkOfferBanner() {
  const offer = useEinkOffer();
  if (!offer) return null;
  const { accept, dismiss } = DISPLAY_WORDS.einkOffer;
  return (
    <ChartBanner
      tone="notice"
      message={offer.message}
      onDismiss={offer.dismiss}
      dismissLabel={dismiss}
      testId="chart.einkOffer"
      action={
        <BannerAction label={accept} testId="chart.einkOffer.accept" onClick={offer.accept} />
      }
    />
  );
}

function ThemeBanner() {
  const { sun, autoTheme } = useDisplay();
  if (!sun.popup) return null;
  const { message, action, spoken, icon } = themePopupWords(sun.popup);
  return (
    <ChartBanner
      tone="notice"
      icon={icon}
      message={message}
      onDismiss={() => autoTheme.closePopup()}
      dismissLabel={DISPLAY_WORDS.dismiss}
      testId="chart.themeBanner"
      action={
        <BannerAction
          label={action}
          spoken={spoken}
          testId="chart.themeBanner.action"
          onClick={() => autoTheme.acceptPopup()}
        />
      }
    />
  );
}
