import { leadingCode, leadingWord, listedNames } from '../aids/attribute-readings.ts';
import { type FeatureAttributes, readNumber, readText } from '../aids/feature-readers.ts';
import { attributeValueNames } from '../catalogue/attribute-names.ts';
import type { CodeTexts } from '../catalogue/code-texts.ts';
import {
  AIRFIELDS,
  BRIDGE_CONDITIONS,
  BRIDGE_KINDS,
  BUILDING_FUNCTIONS,
  BUILT_UP_AREAS,
  COASTS,
  GATES,
  HULKS,
  PIPES,
  PYLONS,
  SHORELINE_CONSTRUCTIONS,
  SILOS,
} from './value-words.ts';

/** A charted object in words: what it is, what it is called, and labelled facts. */
export interface ChartObjectDescription {
  type: string;
  title: string;
  /** What is a length is also there in metres, for those who write it in other units. */
  properties: { label: string; value: string; metres?: number }[];
}

/** Describes an object by its class, or by the style layer that draws it ("enc-WRECKS-point"). */
export function describeChartObject(
  objectClass: string,
  attributes: FeatureAttributes,
): ChartObjectDescription {
  const words = CLASS_WORDS.get(objectClass);
  const type = words?.specificType?.(attributes) ?? words?.type ?? objectClass;
  const title = readText(attributes.OBJNAM) ?? words?.title?.(attributes) ?? type;
  const properties = [...(words?.facts ?? []), ...COMMON_FACTS].flatMap(([label, read, length]) => {
    const value = read(attributes);
    const metres = length === undefined ? null : readNumber(attributes[length]);
    return value === null ? [] : [{ label, value, ...(metres !== null && { metres }) }];
  });
  return { type, title, properties };
}

/** What one attribute, or a few together, say; null when they say nothing. */
type Reading = (attributes: FeatureAttributes) => string | null;

/** `length`: the attribute, when the fact is nothing but a length in metres. */
type Fact = readonly [label: string, read: Reading, length?: string];

interface ClassWords {
  type: string;
  /** A type that an attribute makes more exact. */
  specificType?: Reading;
  facts?: readonly Fact[];
  /** What to call an object that has no name. */
  title?: Reading;
}

const COMMON_FACTS: readonly Fact[] = [
  ['Information', (attributes) => readText(attributes.INFORM)],
  ['Text Description', (attributes) => readText(attributes.TXTDSC)],
  ['Status', (attributes) => listedNames('STATUS', attributes.STATUS)],
];

const RESTRICTIONS: Fact = [
  'Restrictions',
  (attributes) => listedNames('RESTRN', attributes.RESTRN, '; '),
];
const TRAFFIC: Fact = ['Traffic', named('TRAFIC')];
const ORIENTATION: Fact = ['Orientation', measured('ORIENT', '°')];
const CONDITION: Fact = ['Condition', worded('CONDTN', BRIDGE_CONDITIONS)];
const WATER_LEVEL: Fact = ['Water Level', named('WATLEV')];
const DEPTH: Fact = lengthOf('Depth', 'VALSOU');
const LEAST_DEPTH: Fact = lengthOf('Least Depth', 'VALSOU');
const SOUNDING_QUALITY: Fact = ['Sounding Quality', named('QUASOU')];
const VERTICAL_CLEARANCE: Fact = lengthOf('Vertical Clearance', 'VERCLR');
const HEIGHT: Fact = lengthOf('Height', 'VERLEN');

const depthRange: Reading = ({ DRVAL1, DRVAL2 }) => {
  const [least, greatest] = [readNumber(DRVAL1), readNumber(DRVAL2)];
  return least === null || greatest === null ? null : `${least}m – ${greatest}m`;
};

const leastDepthAlone: Reading = (attributes) =>
  depthRange(attributes) === null ? measured('DRVAL1', 'm')(attributes) : null;

const CLASS_WORDS: ReadonlyMap<string, ClassWords> = new Map<string, ClassWords>([
  [
    'DEPARE',
    {
      type: 'Depth Area',
      facts: [
        ['Depth Range', depthRange],
        ['Min Depth', leastDepthAlone],
        ['Quality', named('QUASOU')],
      ],
      title: depthRange,
    },
  ],
  ['OBSTRN', categorised('Obstruction', 'CATOBS', [DEPTH, WATER_LEVEL, SOUNDING_QUALITY])],
  ['WRECKS', categorised('Wreck', 'CATWRK', [DEPTH, WATER_LEVEL, SOUNDING_QUALITY])],
  ['RESARE', categorised('Restricted Area', 'CATREA', [RESTRICTIONS])],
  ['ACHARE', categorised('Anchorage Area', 'CATACH', [RESTRICTIONS])],
  ['CTNARE', { type: 'Caution Area' }],
  [
    'DRGARE',
    {
      type: 'Dredged Area',
      facts: [
        ['Maintained Depth', (attributes) => depthRange(attributes) ?? leastDepthAlone(attributes)],
        ['Quality', named('QUASOU')],
      ],
    },
  ],
  ['FAIRWY', { type: 'Fairway', facts: [TRAFFIC, ORIENTATION] }],
  ['DMPGRD', categorised('Dumping Ground', 'CATDPG', [])],
  ['MIPARE', { type: 'Military Practice Area', facts: [RESTRICTIONS] }],
  ['PRCARE', { type: 'Precautionary Area', facts: [TRAFFIC, ORIENTATION] }],
  ['TSSLPT', { type: 'TSS Lane', facts: [TRAFFIC, ORIENTATION] }],
  ['TSELNE', { type: 'TSS Boundary' }],
  ['ISTZNE', { type: 'Inshore Traffic Zone' }],
  ['OSPARE', { type: 'Offshore Production Area', facts: [RESTRICTIONS] }],
  ['MARCUL', categorised('Marine Farm / Culture', 'CATMFA', [LEAST_DEPTH, RESTRICTIONS])],
  ['CBLARE', categorised('Cable Area', 'CATCBL', [RESTRICTIONS], (name) => `${name} area`)],
  ['PIPARE', categorised('Pipeline Area', 'CATPIP', [RESTRICTIONS], (name) => `${name} area`)],
  [
    'BRIDGE',
    {
      type: 'Bridge',
      specificType: bridgeType,
      facts: [
        ['Category', worded('CATBRG', BRIDGE_KINDS)],
        lengthOf('Vertical Clearance', 'VERCLR', ' m'),
        lengthOf('Clearance (closed)', 'VERCCL', ' m'),
        lengthOf('Clearance (open)', 'VERCOP', ' m'),
        lengthOf('Horizontal Clearance', 'HORCLR', ' m'),
        ['Construction', (attributes) => listedNames('NATCON', attributes.NATCON)],
        CONDITION,
        ['National Name', (attributes) => readText(attributes.NOBJNM)],
      ],
    },
  ],
  ['CBLSUB', cable('Submarine Cable', 'submarine')],
  ['CBLOHD', cable('Overhead Cable', 'overhead')],
  ['PIPSOL', pipeline('Submarine Pipeline', 'submarine')],
  ['PIPOHD', pipeline('Overhead Pipeline', 'overhead')],
  ['BERTHS', { type: 'Berth' }],
  ['DAMCON', { type: 'Dam', facts: [VERTICAL_CLEARANCE] }],
  ['DYKCON', { type: 'Dyke', facts: [CONDITION, HEIGHT] }],
  ['CAUSWY', { type: 'Causeway', facts: [CONDITION, WATER_LEVEL] }],
  ['TUNNEL', { type: 'Tunnel', facts: [VERTICAL_CLEARANCE, lengthOf('Buried Depth', 'BURDEP')] }],
  [
    'LOKBSN',
    {
      type: 'Lock Basin',
      facts: [
        lengthOf('Length', 'HORLEN'),
        lengthOf('Width', 'HORWID'),
        lengthOf('Horizontal Clearance', 'HORCLR'),
      ],
    },
  ],
  ['FERYRT', { type: 'Ferry Route' }],
  ['RECTRC', { type: 'Recommended Track', facts: [TRAFFIC, ORIENTATION] }],
  ['NAVLNE', { type: 'Navigation Line', facts: [ORIENTATION] }],
  [
    'BUISGL',
    {
      type: 'Building',
      facts: [
        ['Category', worded('CATBUA', BUILT_UP_AREAS)],
        ['Function', worded('FUNCTN', BUILDING_FUNCTIONS)],
        HEIGHT,
      ],
      title: worded('CATBUA', BUILT_UP_AREAS),
    },
  ],
  [
    'SILTNK',
    {
      type: 'Silo / Tank',
      specificType: worded('CATSIL', SILOS),
      facts: [['Visibility', worded('CONVIS', { 1: 'Conspicuous from seaward' })], HEIGHT],
    },
  ],
  ['HULKES', kinded('Hulk', 'Use', worded('CATHLK', HULKS))],
  ['DRYDOC', { type: 'Dry Dock' }],
  [
    'FLODOC',
    {
      type: 'Floating Dock',
      facts: [lengthOf('Length', 'VERLEN'), lengthOf('Horiz. Length', 'HORLEN')],
    },
  ],
  ['PONTON', { type: 'Pontoon' }],
  ['PYLONS', kinded('Pylon / Bridge Support', 'Type', worded('CATPYL', PYLONS), [HEIGHT])],
  ['GATCON', kinded('Gate', 'Type', worded('CATGAT', GATES))],
  ['LOGPON', { type: 'Log Pond' }],
  ['AIRARE', kinded('Airport / Airfield', 'Type', worded('CATAIR', AIRFIELDS))],
  [
    'SLCONS',
    kinded('Shoreline Construction', 'Type', worded('CATSLC', SHORELINE_CONSTRUCTIONS), [
      WATER_LEVEL,
      CONDITION,
    ]),
  ],
  ['COALNE', kinded('Coastline', 'Type', worded('CATCOA', COASTS))],
  [
    'DEPCNT',
    {
      type: 'Depth Contour',
      facts: [lengthOf('Depth', 'VALDCO')],
      title: measured('VALDCO', 'm contour'),
    },
  ],
  ['RIVERS', { type: 'River' }],
  ['CANALS', { type: 'Canal', facts: [lengthOf('Width', 'HORWID')] }],
  ['LAKARE', { type: 'Lake' }],
  ['RAPIDS', { type: 'Rapids' }],
  ['WATFAL', { type: 'Waterfall', facts: [lengthOf('Height', 'HEIGHT')] }],
  ['LNDARE', { type: 'Land Area' }],
  ['SISTAW', { type: 'Warning Signal Station' }],
]);

/** A number as the chart has it, with its unit. */
function measured(acronym: string, unit: string): Reading {
  return ({ [acronym]: value }) =>
    readNumber(value) === null ? null : `${String(value).trim()}${unit}`;
}

function lengthOf(label: string, acronym: string, unit = 'm'): Fact {
  return [label, measured(acronym, unit), acronym];
}

/** The catalogue's name of an attribute's first code. */
function named(acronym: string): Reading {
  return worded(acronym, attributeValueNames(acronym));
}

function worded(acronym: string, words: CodeTexts): Reading {
  return (attributes) => leadingWord(attributes[acronym], words);
}

/** An object whose kind is its first fact, and its title while it has no name. */
function kinded(type: string, label: string, kind: Reading, facts: readonly Fact[] = []) {
  return { type, facts: [[label, kind] as const, ...facts], title: kind };
}

function categorised(
  type: string,
  acronym: string,
  facts: readonly Fact[],
  titleOf = (name: string) => name,
): ClassWords {
  const category = named(acronym);
  return { ...kinded(type, 'Category', category, facts), title: retitled(category, titleOf) };
}

function cable(type: string, where: string): ClassWords {
  const facts: Fact[] = [VERTICAL_CLEARANCE, lengthOf('Clearance (safe)', 'VERCSA'), RESTRICTIONS];
  return categorised(type, 'CATCBL', facts, (name) => `${name} (${where})`);
}

function pipeline(type: string, where: string): ClassWords {
  const pipe = worded('CATPIP', PIPES);
  return {
    ...kinded(type, 'Category', pipe, [VERTICAL_CLEARANCE, RESTRICTIONS]),
    title: retitled(pipe, (name) => `${name} (${where})`),
  };
}

function retitled(read: Reading, titleOf: (name: string) => string): Reading {
  return (attributes) => {
    const name = read(attributes);
    return name === null ? null : titleOf(name);
  };
}

/** "Swing Bridge", but plain "Viaduct": footbridges, viaducts and aqueducts are named whole. */
function bridgeType({ CATBRG }: FeatureAttributes): string | null {
  const kind = leadingWord(CATBRG, BRIDGE_KINDS);
  if (kind === null) return null;
  const isWhole = [9, 10, 11].includes(leadingCode(CATBRG) ?? 0);
  return isWhole ? kind : `${kind} Bridge`;
}
