/*
 * Gives the texts for coded attribute values of bridges, pipes, built-up areas, buildings, shore
 * works and coasts, each group in tables of its own. The same number can mean different things: 4
 * is a sewer among the pipes and a lock gate among the gates, so a caller has to choose the table
 * before it looks up the code. A few tables leave codes out, and a lookup of such a code gives
 * undefined.
 */
import type { CodeTexts } from '../catalogue/code-texts.ts';

/** Words for attribute values that descriptions put their own way, by code. */

export const BRIDGE_KINDS: CodeTexts = {
  1: 'Fixed',
  2: 'Opening',
  3: 'Swing',
  4: 'Lifting',
  5: 'Bascule',
  6: 'Pontoon',
  7: 'Draw',
  8: 'Transporter',
  9: 'Footbridge',
  10: 'Viaduct',
  11: 'Aqueduct',
  12: 'Suspension',
};

/**
 * Takes the same codes as BRIDGE_KINDS, so a kind added to one table belongs in the other too.
 * Code 3 is "Swing" there and "Swing bridge" here, while 9, 10 and 11 are whole nouns already and
 * read the same in both.
 */
export const BRIDGE_CATEGORY_WORDS: CodeTexts = {
  1: 'Fixed bridge',
  2: 'Opening bridge',
  3: 'Swing bridge',
  4: 'Lifting bridge',
  5: 'Bascule bridge',
  6: 'Pontoon bridge',
  7: 'Drawbridge',
  8: 'Transporter bridge',
  9: 'Footbridge',
  10: 'Viaduct',
  11: 'Aqueduct',
  12: 'Suspension bridge',
};

/**
 * Code 4 has no entry, so the keys can't be taken as an unbroken run from 1 to 5.
 */
export const BRIDGE_CONDITIONS: CodeTexts = {
  1: 'Under construction',
  2: 'Ruined',
  3: 'Under reclamation',
  5: 'Planned',
};

/**
 * Starts at 2: code 1 finds no text here.
 */
export const PIPES: CodeTexts = {
  2: 'Outfall pipe',
  3: 'Intake pipe',
  4: 'Sewer',
  5: 'Bubbler system',
  6: 'Supply pipe',
};

export const BUILT_UP_AREAS: CodeTexts = {
  1: 'Urban area',
  2: 'Settlement',
  3: 'Village',
  4: 'Town',
  5: 'City',
  6: 'Holiday village',
};

/**
 * Code 1 has no text, so the 32 entries run from 2 to 33.
 */
export const BUILDING_FUNCTIONS: CodeTexts = {
  2: "Harbour master's office",
  3: 'Customs office',
  4: 'Health office',
  5: 'Hospital',
  6: 'Post office',
  7: 'Hotel',
  8: 'Railway station',
  9: 'Police station',
  10: 'Water-police station',
  11: 'Pilot office',
  12: 'Pilot lookout',
  13: 'Bank',
  14: 'Headquarters',
  15: 'Transit shed/warehouse',
  16: 'Factory',
  17: 'Power station',
  18: 'Administration',
  19: 'Education',
  20: 'Church',
  21: 'Chapel',
  22: 'Temple',
  23: 'Pagoda',
  24: 'Shinto shrine',
  25: 'Buddhist temple',
  26: 'Mosque',
  27: 'Marabout',
  28: 'Lookout',
  29: 'Communication',
  30: 'Television',
  31: 'Radio',
  32: 'Radar',
  33: 'Light support',
};

export const SILOS: CodeTexts = {
  1: 'Silo',
  2: 'Tank',
  3: 'Grain elevator',
  4: 'Water tower',
};

export const HULKS: CodeTexts = {
  1: 'Floating restaurant',
  2: 'Historic ship',
  3: 'Museum',
  4: 'Accommodation',
  5: 'Floating breakwater',
};

export const PYLONS: CodeTexts = {
  1: 'Power transmission pylon',
  2: 'Telecom pylon',
  3: 'Aerial cableway pylon',
  4: 'Bridge pylon',
  5: 'Bridge pier',
  6: 'Chimney',
  7: 'Flare stack',
};

export const GATES: CodeTexts = {
  1: 'General gate',
  2: 'Flood barrage gate',
  3: 'Caisson',
  4: 'Lock gate',
  5: 'Dyke gate',
};

/**
 * Code 7 is left out, and 8 keeps its own number.
 */
export const AIRFIELDS: CodeTexts = {
  1: 'Military airport',
  2: 'Civil airport',
  3: 'Military heliport',
  4: 'Civil heliport',
  5: 'Glider airfield',
  6: 'Small-plane airfield',
  8: 'Emergency airfield',
};

export const SHORELINE_CONSTRUCTIONS: CodeTexts = {
  1: 'Breakwater',
  2: 'Groyne',
  3: 'Mole',
  4: 'Pier',
  5: 'Promenade pier',
  6: 'Wharf',
  7: 'Training wall',
  8: 'Rip rap',
  9: 'Revetment',
  10: 'Sea wall',
  11: 'Landing stairs',
  12: 'Ramp',
  13: 'Slipway',
  14: 'Fender',
  15: 'Solid-face wharf',
  16: 'Open-face wharf',
  17: 'Log ramp',
};

export const COASTS: CodeTexts = {
  1: 'Steep coast',
  2: 'Flat coast',
  3: 'Sandy shore',
  4: 'Stony shore',
  5: 'Shingly shore',
  6: 'Glacier',
  7: 'Mangrove',
  8: 'Marshy shore',
  9: 'Coral reef',
  10: 'Ice coast',
  11: 'Shelly shore',
};
