/** The hydrographic offices that issue the charts of each tile set. */
export const CHART_SOURCE_CREDITS: Readonly<Record<string, { name: string; site: string }>> = {
  NOAA_ENC: { name: 'NOAA Office of Coast Survey', site: 'https://nauticalcharts.noaa.gov/' },
  USACE_IENC: { name: 'US Army Corps of Engineers', site: 'https://www.usace.army.mil/' },
  CHS_ENC: { name: 'Canadian Hydrographic Service', site: 'https://www.charts.gc.ca/' },
  UKHO_ENC: { name: 'UK Hydrographic Office', site: 'https://www.gov.uk/ukho' },
  ECC_ENC: { name: 'Electronic Chart Centre', site: 'https://www.ecc.no/' },
  SHOM_ENC: { name: 'Shom', site: 'https://www.shom.fr/' },
  NHS_NO: { name: 'Norwegian Hydrographic Service', site: 'https://www.kartverket.no/' },
  EVA_EE: { name: 'Estonian Transport Administration', site: 'https://transpordiamet.ee/' },
};
