import { basename } from 'node:path';

/** Who made the tiles of a set, and what the user must know about them. */
export interface TileNotice {
  attribution: string;
  disclaimer?: string;
}

const NOTICES: Readonly<Record<string, TileNotice>> = {
  NOAA_ENC: {
    attribution: 'Sample charts of an invented harbour',
    disclaimer: 'Invented sample data. Not for navigation.',
  },
  ZAVO_LAND: { attribution: 'Sample land of an invented harbour' },
  ZAVO_BASE: { attribution: 'Made with Natural Earth' },
  ZAVO_RELIEF: { attribution: 'Sample heights of an invented harbour' },
};

/** Charts that the user brought along are named beside the sample. */
export function noticeOf(set: string, ownFiles: readonly string[]): TileNotice | undefined {
  const notice = NOTICES[set];
  if (!notice || set !== 'NOAA_ENC' || ownFiles.length === 0) return notice;
  const cells = ownFiles.map((file) => basename(file).split('.')[0]).join(', ');
  return {
    attribution: `${notice.attribution}, and ${cells}`,
    disclaimer: 'Sample data and charts of your own. Not for navigation.',
  };
}
