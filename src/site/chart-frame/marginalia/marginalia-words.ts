/** The small print around the chart. */
export const MARGINALIA_WORDS = {
  awareness: 'SITUATIONAL AWARENESS ONLY',
  notForNavigation: 'NOT FOR NAVIGATION',
  incomplete: 'SOME CHART TILES DID NOT LOAD — TREAT GAPS AS UNCHARTED',
  stalled: 'CHART TILES HAVE STOPPED ARRIVING — TREAT GAPS AS UNCHARTED',
  officeLabel: 'ISSUING OFFICE',
  officeUnknown: 'ISSUING OFFICE NOT STATED BY ZAVO',
  issuedBy: (office: string) => `Charts issued by ${office}.`,
} as const;
