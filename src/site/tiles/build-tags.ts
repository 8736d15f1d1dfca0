/** The build of each tile set that a token reaches, by tile set id. */
export type BuildTags = Readonly<Record<string, string>>;

/** Ids of tile sets hold no hyphen: caches are named "<set>-<build>". */
const TILE_SET_ID = /^\w+$/;

/** Reads the broker's list of builds; the answered region's own tag is known in any case. */
export function parseBuildTags(value: unknown, region: string, buildTag: string): BuildTags {
  const listed = typeof value === 'object' && value !== null ? Object.entries(value) : [];
  return Object.fromEntries(
    [[region, buildTag], ...listed].filter(
      (entry): entry is [string, string] =>
        TILE_SET_ID.test(entry[0]) && typeof entry[1] === 'string' && entry[1] !== '',
    ),
  );
}
