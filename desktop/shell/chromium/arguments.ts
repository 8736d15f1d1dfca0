import { BOX_HOST, PAGE_HOST } from './origin.ts';

export interface BrowserSetup {
  dataFolder: string;
  /** Where reports of crashed processes go, or null for the browser's own place. */
  crashFolder: string | null;
  /** Port of the page server and of the gate for plain WebSockets, both on 127.0.0.1. */
  pagePort: number;
  gatePort: number;
  hidden: boolean;
  /** Running as root, where the engine's sandbox can't work. */
  root: boolean;
  engineSwitches: readonly string[];
  /** The only hosts that may be looked up, or null when any may. */
  reachable: readonly string[] | null;
}

const THIS_MACHINE = ['localhost', '127.0.0.1', '[::1]'];
/** Where the browser asks for the machine's position, when a page has asked it. */
const POSITION_SERVICE = 'www.googleapis.com';

/** The browser's command line, up to the window that it opens first. */
export function browserArguments(setup: BrowserSetup): string[] {
  return [
    '--remote-debugging-pipe',
    `--user-data-dir=${setup.dataFolder}`,
    // Beside the rest, and not in a folder of the system's choice: it goes when the profile goes.
    `--disk-cache-dir=${setup.dataFolder}`,
    `--host-resolver-rules=${resolverRules(setup)}`,
    // Only plain WebSockets take the way through the gate, which sees where they want to go.
    `--proxy-server=127.0.0.1:${setup.gatePort}`,
    `--proxy-bypass-list=<-loopback>;http://*;https://*;wss://*;ws://${PAGE_HOST}`,
    '--class=DUDAriva',
    // Without it the browser puts a warning about the rules above over the chart.
    '--test-type',
    // Data that a newer browser has used, or a power cut has torn, is no news to put over the chart.
    '--noerrdialogs',
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-sync',
    // On a boat every byte costs.
    '--disable-background-networking',
    // Else the system may ask for the password of its key ring before the chart appears.
    '--password-store=basic',
    '--disable-component-update',
    '--disable-domain-reliability',
    '--no-pings',
    // It says there when a helper process has crashed, and nowhere else.
    '--enable-logging=stderr',
    '--log-level=2',
    // The core watches pages itself and speaks to the user about them.
    '--disable-hang-monitor',
    // Alarms must sound before anybody has touched the page, and on time in a covered window.
    '--autoplay-policy=no-user-gesture-required',
    '--disable-background-timer-throttling',
    '--disable-renderer-backgrounding',
    '--disable-backgrounding-occluded-windows',
    // The chart is drawn even where there is no graphics card to draw it.
    '--enable-unsafe-swiftshader',
    // Else a page loses its graphics for good when their process has died twice in two minutes.
    '--disable-domain-blocking-for-3d-apis',
    // Page processes are looked up in traces; those need no process of their own.
    '--enable-features=TracingServiceInProcess',
    `--disable-features=${[
      'Translate',
      'BackForwardCache',
      'MediaRouter',
      'GlobalMediaControls',
      'AutofillServerCommunication',
      'OptimizationHints',
      // Pages of an address bar that these windows don't have.
      'WebUIOmniboxAimPopup',
      'WebUIOmniboxPopup',
    ].join(',')}`,
    ...(setup.hidden ? ['--headless'] : []),
    ...(setup.root ? ['--no-sandbox'] : []),
    ...setup.engineSwitches,
  ];
}

/** The browser would call its maker too, for updates, the time and accounts; no switch keeps it quiet. */
function resolverRules({ pagePort, reachable }: BrowserSetup): string {
  return [
    ...[PAGE_HOST, BOX_HOST].map((host) => `MAP ${host} 127.0.0.1:${pagePort}`),
    ...(reachable === null
      ? []
      : [
          'MAP * ~NOTFOUND',
          ...[...THIS_MACHINE, POSITION_SERVICE, ...reachable].map((host) => `EXCLUDE ${host}`),
        ]),
  ].join(', ');
}

/** The command line that makes a running browser open one more window. */
export function moreWindowArguments(
  setup: Pick<BrowserSetup, 'dataFolder' | 'root'>,
  address: string,
): string[] {
  return [
    `--user-data-dir=${setup.dataFolder}`,
    '--test-type',
    ...(setup.root ? ['--no-sandbox'] : []),
    `--app=${address}`,
  ];
}
