import { err, ok } from '../../../src/desktop-bridge/bridge-result.ts';
import { DISPLAY_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import type { Display, Displays } from '../../shell/shell.ts';
import type { HandlersOf } from '../channels/page-handlers.ts';

const EINK_NAME = /\b(boox|onyx|mira|dasung|paperlike|e-?ink|e-?paper)(?![a-z])/i;

export interface EinkCandidate {
  label: string;
  monochrome: boolean;
}

const mayBeEink = ({ label, monochrome }: Display): boolean => monochrome || EINK_NAME.test(label);

/** Displays that may be e-paper, so that the page can offer its colours for it. */
export const einkDisplayCandidates = (displays: readonly Display[]): EinkCandidate[] =>
  displays
    .filter(mayBeEink)
    .map(({ label, monochrome }) => ({ label: label.trim() || 'unnamed display', monochrome }));

export const describeDisplays = (displays: readonly Display[]): string[] =>
  displays.map((display) => {
    const { id, label, size, scaleFactor, displayFrequency, monochrome } = display;
    const depths = `colorDepth=${display.colorDepth} depthPerComponent=${display.depthPerComponent}`;
    return `id=${id} label=${JSON.stringify(label)} ${size.width}x${size.height}@${scaleFactor}x ${displayFrequency}Hz ${depths} monochrome=${monochrome} eink-candidate=${mayBeEink(display)}`;
  });

export async function logDisplays(displays: Displays): Promise<void> {
  try {
    for (const line of describeDisplays(await displays.list())) console.log(`[display] ${line}`);
  } catch (failure) {
    console.log(`[display] could not read the displays: ${failureMessage(failure)}`);
  }
}

export const displayHandlers = (displays: Displays): HandlersOf<typeof DISPLAY_CHANNELS> => ({
  [DISPLAY_CHANNELS.einkCandidates]: () =>
    displays.list().then(
      (all) => ok(einkDisplayCandidates(all)),
      (failure) => err('DisplayReadFailed', failureMessage(failure)),
    ),
});
