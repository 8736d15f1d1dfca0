import { ABSENT_APPLICATIONS } from '../addresses/site-links.ts';
import type { LoadScreen } from './lazy-screen.tsx';

export type SiteRoute =
  | {
      path: string;
      screen: LoadScreen;
      /** The screen may ask who is signed in, and sign people in and out. */
      auth?: true;
      /** The screen stands between the site's header and footer. */
      site?: true;
      /** The screen itself says when there is time to fetch others. */
      loadsAhead?: true;
    }
  | { path: string; redirect: string };

/**
 * Every address that has a page. Menus, header and footer show the links whose address is listed
 * here, so a screen appears everywhere by being added to this table.
 */
const TABLE: readonly SiteRoute[] = [
  { path: '/signin', auth: true, screen: () => import('./SignInScreen.tsx') },
  { path: '/signup', auth: true, screen: () => import('../pages/sign-in/SignUp.tsx') },
  {
    path: '/forgot-password',
    auth: true,
    screen: () => import('../pages/sign-in/ForgotPassword.tsx'),
  },
  {
    path: '/reset-password',
    auth: true,
    screen: () => import('../pages/sign-in/ResetPassword.tsx'),
  },
  { path: '/auth/callback', auth: true, screen: () => import('../pages/sign-in/AuthCallback.tsx') },
  { path: '/app/auth', auth: true, screen: () => import('../pages/sign-in/AppAuthReturn.tsx') },
  { path: '/account', auth: true, site: true, screen: () => import('../account/Account.tsx') },
  {
    path: '/account/delete',
    auth: true,
    site: true,
    screen: () => import('../account/deletion/AccountDelete.tsx'),
  },
  { path: '/crew', auth: true, site: true, screen: () => import('../pages/Crew.tsx') },
  { path: '/crew/:token', site: true, screen: () => import('../pages/CrewInvite.tsx') },
  { path: '/i/:token', site: true, screen: () => import('../pages/CrewInvite.tsx') },
  { path: '/', site: true, screen: () => import('../pages/Home.tsx') },
  { path: '/mirl', site: true, screen: () => import('../pages/MirlOverview.tsx') },
  { path: '/mirl/iphone', site: true, screen: () => import('../pages/MirlIphone.tsx') },
  { path: '/mirl/ipad', site: true, screen: () => import('../pages/MirlIpad.tsx') },
  { path: '/mirl/web', site: true, screen: () => import('../pages/MirlWeb.tsx') },
  { path: '/mirl/desktop', site: true, screen: () => import('../pages/MirlDesktop.tsx') },
  { path: '/mirl/ai-agent', site: true, screen: () => import('../pages/MirlAiAgent.tsx') },
  { path: '/developers', site: true, screen: () => import('../pages/Developers.tsx') },
  { path: '/navigational-charts', site: true, screen: () => import('../pages/MirlCharts.tsx') },
  { path: '/about', site: true, screen: () => import('../pages/About.tsx') },
  { path: '/philosophy', site: true, screen: () => import('../pages/Philosophy.tsx') },
  { path: '/trust', site: true, screen: () => import('../pages/Trust.tsx') },
  { path: '/press', site: true, screen: () => import('../pages/Press.tsx') },
  { path: '/data-sources', site: true, screen: () => import('../pages/DataSources.tsx') },
  { path: '/contact', site: true, screen: () => import('../pages/Contact.tsx') },
  { path: '/blog', site: true, screen: () => import('../pages/Blog.tsx') },
  { path: '/blog/:slug', site: true, screen: () => import('../pages/BlogPost.tsx') },
  { path: '/privacy', site: true, screen: () => import('../pages/Privacy.tsx') },
  { path: '/terms', site: true, screen: () => import('../pages/Terms.tsx') },
  {
    path: '/confirm-subscription',
    site: true,
    screen: () => subscriptionPage('ConfirmSubscription'),
  },
  {
    path: '/unsubscribe-marketing',
    site: true,
    screen: () => subscriptionPage('UnsubscribeMarketing'),
  },
  { path: '/unsubscribe', site: true, screen: () => subscriptionPage('Unsubscribe') },
  {
    path: '/app/chart',
    auth: true,
    loadsAhead: true,
    screen: () => import('../chart-screen/ChartPage.tsx'),
  },
  { path: '/chart', redirect: '/app/chart' },
];

export const ROUTES: readonly SiteRoute[] = TABLE.map((route) =>
  ABSENT_APPLICATIONS.includes(route.path) ? { path: route.path, redirect: '/mirl' } : route,
);

const SCREENS = new Set(ROUTES.flatMap((route) => ('screen' in route ? [route.path] : [])));

/** True when the address of a link, less its query and fragment, leads to a screen. */
export const hasScreen = (to: string): boolean => SCREENS.has(to.replace(/[?#].*$/, ''));

/** Three pages that letters lead to share one module. */
async function subscriptionPage(
  name: 'ConfirmSubscription' | 'UnsubscribeMarketing' | 'Unsubscribe',
) {
  const pages = await import('../pages/SubscriptionPages.tsx');
  return { default: pages[name] };
}
