/** The light that the chart and everything around it are drawn for, from bright to dark. */
export const CHART_THEMES = ['day', 'dusk', 'night'] as const;
export type ChartTheme = (typeof CHART_THEMES)[number];

/** Whether the theme follows the sun, only offers to, or stays as it was picked. */
export const THEME_AUTOMATION_MODES = ['auto', 'popupOnly', 'off'] as const;
export type ThemeAutomationMode = (typeof THEME_AUTOMATION_MODES)[number];
