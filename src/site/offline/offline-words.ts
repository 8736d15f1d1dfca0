/*
 * Holds the English texts for offline charts, both fixed strings and small functions that work
 * numbers into a sentence. Texts that differ between browser and desktop sit in
 * OFFLINE_HOST_WORDS; one of the two sets is chosen when the module loads and copied into
 * OFFLINE_CHARTS, so callers needn't ask which host they run in. Sizes are passed as raw bytes and
 * formatted here. offline-sentences.ts chooses among the failure, outline and overnight entries.
 */
import { formatBytes } from '../../lib/format-bytes.ts';
import { SITE_DOMAIN } from '../addresses/site-links.ts';
import { DESKTOP_WORDS, hostWords, registryClient } from '../device/host-words.ts';

/**
 * The locale is fixed because the sentences around the number are English: 1234 reads "1,234"
 * whatever language the browser is set to.
 */
const count = (value: number): string => value.toLocaleString('en-US');

/** What differs between a browser, which may forget packs, and the desktop application. */
export const OFFLINE_HOST_WORDS = {
  web: {
    storage: `Packs live in this browser's storage. It is not a backup: the browser may discard it if the machine runs short of space, it is in no device backup, and clearing site data for ${SITE_DOMAIN} removes it. Nothing is lost for good — you can download the region again.`,
    durability: {
      granted:
        'This browser has agreed to keep these packs when space runs short. It is still not a backup — clearing site data removes them.',
      bestEffort:
        'This browser would not promise to keep these packs if the machine runs short of space, so it may discard one. Nothing is lost for good; you can download the region again.',
    },
    storageFailure: 'This browser would not store the pack.',
    evicted:
      'This pack is no longer on this device — the browser reclaimed the space, or site data was cleared. Download the region again.',
    background:
      'A browser tab cannot download in the background. Closing this tab, or letting the computer sleep, stops the download, and what had arrived may not be kept — so keep the tab open until the region says it is on this device. The DUDAriva desktop app can wait for mains power and wifi and download a region overnight.',
  },
  desktop: {
    storage: `Packs are ordinary files in this app's own data folder on this computer — not a cache: nothing reclaims them when the disk runs short, and a pack stays until you remove it here. ${DESKTOP_WORDS.clearingLocalData}. Nothing is lost for good — you can download the region again.`,
    durability: null,
    storageFailure: 'This app could not write the pack to disk.',
    evicted:
      "This pack is no longer on this computer — its file is gone from the app's data folder. Download the region again.",
    background:
      "Download overnight waits until this computer is on mains power and on a network that is not metered, then downloads. If the power or the network goes, it pauses and carries on from where it stopped. It keeps the computer awake only while data is arriving. It cannot wake a computer that is already asleep, and this app has to be left running. A network the computer cannot recognise as metered — a boat's satellite router usually looks like any wifi — is treated as unmetered.",
  },
} as const;

/**
 * Looked up once, at load. The value of registryClient has to be a key of OFFLINE_HOST_WORDS, and
 * both sets need the same fields, since OFFLINE_CHARTS reads them without asking which host it
 * got.
 */
const HOST = OFFLINE_HOST_WORDS[registryClient];

/**
 * The fields taken from HOST are plain copies. Of these, durability is null on the desktop, so
 * whoever shows it has to allow for there being no such text.
 */
export const OFFLINE_CHARTS = {
  eyebrow: 'OFFLINE CHARTS',
  title: 'Charts on this device',
  intro: `Download a region's charts into ${hostWords.thisHost} so they are here when the signal is not. Each download is checked against the digest ZAVO published for that build, and a pack that does not match is discarded rather than kept.`,
  drawsOffline:
    "The chart draws from a downloaded pack with no signal at all. Open the chart once while you still have one, so the chart's symbols and labels are stored here too — those come from ZAVO and are not inside the pack.",
  freshnessRule:
    'While you have a signal, the chart uses whichever is current: a pack of the published build is drawn straight from this device, and a pack ZAVO has since rebuilt steps aside for the newer charts until you download it again.',
  storage: HOST.storage,
  durability: HOST.durability,
  background: HOST.background,
  signedOut: 'Sign in to see which regions your account can take offline.',
  noRegions: 'Your account does not cover any regions for offline download yet.',
  unreadable:
    'The offline service did not answer as expected, so we cannot list your regions. Nothing is wrong with your charts or your account.',
  unavailable: 'Offline downloads are not available from this site.',
  awaitingRepublish:
    "Not ready for browsers yet — this region's current build was packaged before the browser format was carried. It becomes available on its next rebuild. Nothing for you to do.",
  downloadAction: 'Download',
  updateAction: 'Download newer charts',
  resumeAction: 'Resume',
  retryAction: 'Try again',
  pauseAction: 'Pause',
  withdrawn: 'No longer offered for download. These charts stay until you remove them.',
  removeAction: 'Remove',
  removeConfirmAction: 'Remove',
  keepAction: 'Keep',
  downloadingLabel: 'Downloading',
  isElsewhere: 'Another tab or window is downloading this region, and can pause it.',
  // Both arguments are bytes, what is here first and the whole size second. Swapped, they would
  // still compile and read wrongly.
  pausedLabel: (soFar: number, total: number) =>
    `Paused — ${formatBytes(soFar)} of ${formatBytes(total)} is on this device. Downloading again picks up from here.`,
  readyLabel: 'On this device',
  outdated: 'Newer charts have been published. These stay until the new ones are here.',
  verified: "Downloaded and checked against ZAVO's published digest.",
  removeConfirmTitle: (label: string) => `Remove ${label} from this device?`,
  // Losing the last usable region costs more than its bytes, so that case gets the longer warning.
  // The drawsOffline flag counts only there: while another usable region remains, the short text
  // is returned whatever the flag says.
  removeConfirmBody: (size: number, isLastUsable: boolean, drawsOffline: boolean) => {
    const bytes = formatBytes(size);
    if (!isLastUsable) {
      return `Removes ${bytes} of offline charts from this device. You can download the region again later.`;
    }
    // Begins with a space because it is joined straight onto the full stop of the sentence before;
    // the empty string leaves no trailing gap.
    const switches = drawsOffline
      ? ' The chart is set to Offline, so it will switch back to online charts.'
      : '';
    return `This is the only region ready for offline use. Removing it deletes ${bytes} from this device, and offline charts become unavailable until you download it again.${switches}`;
  },

  overnight: {
    action: 'Download overnight',
    windowLabel: 'Only between 22:00 and 06:00',
    queued: 'Queued to download overnight.',
    waitingPower: 'Waiting for power — plug this computer in and the download starts.',
    waitingWifiOffline: 'Waiting for wifi — this computer has no connection.',
    waitingWifiMetered:
      'Waiting for wifi — this network looks metered, so nothing is downloaded on it.',
    waitingWindow: 'Waiting for the download hours — it starts at 22:00.',
    waitingApp: `Waiting for ${DESKTOP_WORDS.thisHost} to be open and signed in, so it can start the download.`,
    downloading: 'Downloading',
    awake: 'Keeping this computer awake until the data stops arriving.',
    // Takes bytes on disk, then bytes expected, in the order overnightSentence passes them.
    paused: (onDisk: number, expected: number) =>
      `Paused — ${formatBytes(onDisk)} of ${formatBytes(expected)} is on this computer. Resume carries on from here.`,
    checking: "Checking the download against ZAVO's published digest…",
    verified: 'Verified — on this device.',
    failed: 'The overnight download stopped.',
    pauseAction: 'Pause',
    resumeAction: 'Resume',
    retryAction: 'Try again',
    cancelAction: 'Remove from queue',
  },

  outline: {
    mapTitle: 'Regions on the chart',
    mapIntro:
      "Each outline is the coverage ZAVO published with the build you would download — where that build has chart data, drawn from its cells' own coverage records. It is not a statement about the water inside it.",
    viewMap: 'On the chart',
    viewList: 'List',
    viewLabel: 'Offline charts view',
    showOnChart: 'Show on chart',
    loading: "Loading this build's outline…",
    unpublished:
      "ZAVO has not published an outline for this region's current build, so none is drawn. It arrives with the region's next rebuild. The region can still be downloaded.",
    refused:
      'The outline that came back did not match this build, so it is not drawn. The region can still be downloaded.',
    unreadable:
      'The outline could not be fetched, so none is drawn. The region can still be downloaded.',
    // The uncovered cells are part of the total and not added to it. With 1200 and 1 this reads
    // "Outline from the 1,200 cells in this build. 1 of them publishes no coverage record and is
    // not drawn."
    drawn: (cells: number, uncovered: number) => {
      const from = `Outline from the ${count(cells)} ${cells === 1 ? 'cell' : 'cells'} in this build.`;
      if (uncovered === 0) return from;
      // Verb and pronoun change together with the number, so the two endings are written out whole
      // instead of being pieced together.
      const publish =
        uncovered === 1
          ? 'publishes no coverage record and is not drawn.'
          : 'publish no coverage record and are not drawn.';
      return `${from} ${count(uncovered)} of them ${publish}`;
    },
    // For an outline that did arrive but has no polygons. That differs from the unpublished text
    // above, where there is no outline for the build at all.
    empty: (cells: number) =>
      `None of the ${count(cells)} ${cells === 1 ? 'cell' : 'cells'} in this build publishes a coverage record, so there is no outline to draw.`,
  },

  picker: {
    intro:
      'Tap an area on the chart, or its card, to add it to the download. Selecting a coast selects every area on it. An area downloads every chart your account includes for it, whichever office issued it, and the land base for the same area. Areas are cut from the same builds as the whole producers, so a tile on the seam between two areas is in both and is drawn once.',
    wholeHeading: 'Whole coverage',
    ungroupedHeading: 'Other areas',
    wholeExcludesAreas:
      'Choosing a whole producer clears every selected area that includes part of it — the whole already holds those tiles, and both together would be charged twice. Choosing such an area clears the whole.',
    selectAction: 'Select',
    deselectAction: 'Selected',
    selectGroupAction: (label: string) => `Select all of ${label}`,
    deselectGroupAction: (label: string) => `Clear ${label}`,
    // Expects a known number of bytes; an account without a cap gets budgetUnknown instead.
    budgetLine: (remaining: number) => `Your account can take ${formatBytes(remaining)} more.`,
    budgetUnknown: 'ZAVO has not set a download cap for this account.',
    // Names the selection's size and the allowance side by side, not the difference: the reader
    // sees both figures and decides what to deselect.
    overBudget: (size: number, remaining: number) =>
      `This selection is ${formatBytes(size)} and your account can take ${formatBytes(remaining)} more, so the download would be refused. Deselect something.`,
    // Wants at least one name. An empty list would leave the sentence starting at its colon.
    unsized: (names: readonly string[]) =>
      `${names.join(', ')}: not ready for browsers yet, so not counted and not downloaded.`,
    queuedLabel: 'Queued — downloads run one at a time.',
    cutOffLabel:
      'The download has stopped. Your connection dropped, or ours did. It goes on by itself once it can.',
    notOnChart:
      'No outline is published for this bundle, so it cannot be picked on the chart. Select it here instead.',
    wholeNotOnChart:
      'Spans the areas below, so it is selected here rather than on the chart. Its outline is drawn while it is selected.',
    // Known producers have a name of their own and other ids are shown raw: NOAA_ENC gives "All
    // NOAA coverage", while an id of X would give "All of X". WHOLES is declared below this
    // object, which works because the lookup waits for a call; calling allOf while the module
    // still loads would throw.
    allOf: (id: string) => WHOLES[id] ?? `All of ${id}`,
    // The size is in bytes and is ignored when nothing is picked, so an empty selection never
    // shows a zero size.
    totals: (picked: number, size: number) => {
      if (picked === 0) return 'Nothing selected.';
      return `${picked} ${picked === 1 ? 'bundle' : 'bundles'} selected · ${formatBytes(size)}`;
    },
    // The number appears only from two upwards. Both 0 and 1 give "Download selected", so the
    // label alone doesn't tell whether there is anything to download.
    downloadSelected: (picked: number) =>
      picked > 1 ? `Download ${picked} selected` : 'Download selected',
    // Here too the second number is a share of the first: 1200 and 3 give "1,200 cells, 3 of them
    // straddling the area boundary", with the explanation in brackets after it. With no straddling
    // cells the bare count is enough.
    cellsLine: (total: number, partial: number) => {
      const cells = `${count(total)} ${total === 1 ? 'cell' : 'cells'}`;
      if (partial === 0) return cells;
      return `${cells}, ${count(partial)} of them straddling the area boundary (their tiles inside the area are included; the cell is not altered)`;
    },
  },

  land: {
    included:
      'Includes the ZEREvore land base for the same area. It is not chart data, and the chart does not draw it from this download yet.',
    attribution: 'Land data © OpenStreetMap contributors, Open Database License (ODbL).',
  },

  failure: {
    unreachable: 'The download did not finish. Your connection dropped, or ours did.',
    // The detail lands in brackets in the middle of the sentence, so it should be a short phrase
    // without a full stop.
    notStarted: (detail: string) =>
      `The download could not start (${detail}). Nothing was downloaded, and trying again will not help until this is fixed on our side.`,
    // Sorts refusals by what the reader can do: wait after 429, sign in again after 401, and
    // otherwise nothing, since a retry would meet the same answer.
    refused: (status: number, code: string | null) => {
      // The service's own code is the more exact reason. Without one the status stands in, so a
      // 403 with a null code shows as "HTTP 403".
      const reason = code ?? `HTTP ${status}`;
      if (status === 429) {
        return `ZAVO is limiting how often this account can start downloads (${reason}). Wait a few minutes, then try again.`;
      }
      if (status === 401) {
        return `ZAVO did not accept this sign-in for the download (${reason}). Sign out and back in, then try again.`;
      }
      return `ZAVO refused the request to start this download (${reason}). It was not your connection, and trying again will not help until this is fixed on our side. It is worth reporting.`;
    },
    short: 'The download stopped early, so it was discarded rather than kept.',
    digestMismatch:
      'The downloaded file did not match the digest ZAVO published for this build, so it was discarded. This is worth reporting.',
    noDigest:
      "ZAVO has not published a digest for this region's current build, so the download cannot be checked and was refused. The region needs rebuilding.",
    storage: HOST.storageFailure,
    // Null means that nobody knows how much is missing, and reads "Free some more". Only null is
    // tested, so a 0 would be formatted as an amount.
    full: (missing: number | null) =>
      `${hostWords.ThisHost} ran out of room. Free ${missing === null ? 'some' : formatBytes(missing)} more, then download the region again.`,
    evicted: HOST.evicted,
    // The kept bytes decide whether there is anything to go on from. settleInterrupted marks a
    // record partial when they are above 0 and failed when they are 0, and only the second case
    // tells the reader to download the region again.
    interrupted: (kept: number) =>
      kept > 0
        ? 'The download was interrupted before it finished — the app closed, or the machine slept.'
        : `The download was interrupted before it finished, and nothing of it could be kept on ${hostWords.thisHost}. Download the region again.`,
  },
} as const;

/** Whole producers whose tiles are offered by areas as well. */
const WHOLES: Readonly<Record<string, string>> = {
  NOAA_ENC: 'All NOAA coverage',
  USACE_IENC: 'All USACE inland waterways',
  ZAVO_LAND: 'All ZEREvore land base',
};
