/** Whether the chart is drawn for electronic paper, and for which kind. */
export const EINK_MODES = ['off', 'colour', 'mono'] as const;
export type EinkMode = (typeof EINK_MODES)[number];
