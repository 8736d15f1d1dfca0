/** What a vessel is coloured by, in the order of the legend. */
export const AIS_CATEGORIES = [
  'passenger',
  'cargo',
  'tanker',
  'highSpeed',
  'special',
  'fishing',
  'pleasure',
  'unspecified',
] as const;
export type AisCategory = (typeof AIS_CATEGORIES)[number];

const BY_TENS: Readonly<Record<number, AisCategory>> = {
  4: 'highSpeed',
  5: 'special',
  6: 'passenger',
  7: 'cargo',
  8: 'tanker',
};
const BY_TYPE: Readonly<Record<number, AisCategory>> = {
  30: 'fishing',
  31: 'special',
  32: 'special',
  33: 'special',
  34: 'special',
  35: 'special',
  36: 'pleasure',
  37: 'pleasure',
};

export const aisCategoryOf = (shipType: number | null): AisCategory =>
  shipType === null || !Number.isInteger(shipType)
    ? 'unspecified'
    : (BY_TYPE[shipType] ?? BY_TENS[Math.floor(shipType / 10)] ?? 'unspecified');
