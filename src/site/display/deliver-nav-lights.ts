import { readNavLightsBridge } from '../../desktop-bridge/desktop-bridge.ts';
import type { NavLightsLead } from '../daylight/nav-lights.ts';
import { navLightsNotification, type SunsetNews } from '../daylight/nav-lights-words.ts';

/** Tells of the lights outside the chart: by the desktop application, or by a browser that may. */
export function deliverNavLights(news: SunsetNews, leadMinutes: NavLightsLead): void {
  const desktop = readNavLightsBridge();
  if (desktop) {
    void desktop.notify({ sunsetAt: news.sunsetMs, leadMinutes });
    return;
  }
  if (typeof Notification === 'undefined' || Notification.permission !== 'granted') return;
  const { title, body } = navLightsNotification(news);
  try {
    new Notification(title, { body, tag: 'zavo-nav-lights' });
  } catch {
    // Some browsers let only a worker notify; the banner on the chart remains.
  }
}
