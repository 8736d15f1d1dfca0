/*
 * Holds the fixed texts for the settings and for the notices about online and downloaded charts,
 * kept as literal types by `as const`; `absentEyebrow` is taken from the menu's words, so a change
 * there shows here too.
 */
import { MENU_COPY } from '../menu/menu-words.ts';

export const SETTINGS_COPY = {
  title: 'SETTINGS',
  buttonLabel: 'Settings',
  chartSourceFellBackBanner:
    'OFFLINE CHARTS UNAVAILABLE — NO DOWNLOADED REGION ON THIS DEVICE COULD BE DRAWN FROM. SWITCHED TO ONLINE CHARTS.',
  chartSourceFellBackDismiss: 'Dismiss the offline charts notice',
  chartSourceReconnectBanner:
    'CONNECTION IS BACK — THE CHART IS STILL DRAWING FROM THE REGION DOWNLOADED ON THIS DEVICE.',
  chartSourceReconnectLoad: 'LOAD THE CHART',
  chartSourceReconnectLoadSpoken: 'Load the chart from ZAVO now that the connection is back',
  chartSourceReconnectDismiss: 'Keep drawing from the downloaded region',
  footerEyebrow: 'THIS CHART',
  officeLabel: 'ISSUED BY',
  officeUnknown: 'Not yet reported',
  bandLabel: 'SCALE BAND',
  soundingsLabel: 'SOUNDINGS',
  absentEyebrow: MENU_COPY.absentEyebrow,
} as const;
