/*
 * Turns one charted feature into a section of words, with a builder for each kind of object. A
 * builder gathers a type, a title and a list of facts and hands them to section(), which drops the
 * facts that have nothing to tell and adds the kind, class and distance. Cables, objects and areas
 * get their words from describeObject(), while dangers, aids and bridges pick their own facts. The
 * builders see one feature at a time; markLowerSpans() compares finished sections, so it needs the
 * bridges of a place together.
 */
import { describeNavAid } from '../../portrayal/aids/aid-description.ts';
import { describeDayboard } from '../../portrayal/aids/aid-words.ts';
import { readNumber, readText } from '../../portrayal/aids/feature-readers.ts';
import type { LampClass } from '../../portrayal/aids/light-colours.ts';
import type { RhythmDisclosure } from '../../portrayal/aids/rhythm-disclosure.ts';
import { readBridgeAttributes } from '../../portrayal/words/bridges.ts';
import { describeChartObject } from '../../portrayal/words/charted-objects.ts';
import { objectClassName } from '../../portrayal/words/class-names.ts';
import { chartedWords, firstWord } from './charted-words.ts';
import type { InspectFeature } from './inspect-feature.ts';
import type { InspectKind } from './inspect-kinds.ts';
import { ROW_WORDS } from './inspect-words.ts';

/** One charted object in words. */
export interface InspectSection {
  kind: InspectKind;
  objectClass: string;
  type: string;
  title: string | null;
  rows: readonly InspectRow[];
  /**
   * Sections are sorted by this, but it is left out when two sections are compared for saying the
   * same.
   */
  distanceMetres: number;
  /** The chart refers to a text that is not served with it. */
  lacksNote: boolean;
  /** A fog signal, by the code of its sort where that is charted. */
  soundSignal?: { code: number | null };
  /**
   * The builders here leave this and the sectors out; buildLightGroupSection() adds them for a
   * group of lights.
   */
  light?: InspectLight;
  sectors?: readonly InspectSectorRow[];
  /**
   * Set for bridges and for overhead cables (CBLOHD), absent for the rest.
   */
  airGap?: AirGapTerms;
}

/** A number is in metres, to be written in the user's units. */
export interface InspectRow {
  label: string;
  value: string | number;
}

export interface InspectLight {
  /**
   * Null where the description of the light comes out empty.
   */
  notation: string | null;
  notationInFeet: string | null;
  rhythm: RhythmDisclosure;
  /** Such as "WR". */
  colours: string | null;
}

/** In degrees true from seaward. */
export interface InspectSectorRow {
  start: number;
  end: number;
  /**
   * Lamp and colour both come from the first colour code of the light, and are null together where
   * no colour is charted.
   */
  lamp: LampClass | null;
  colour: string | null;
  /**
   * Null where no range is charted; dedupeSectorRows() may fill it from a matching row.
   */
  rangeNm: number | null;
  /** The light is hidden there, or hardly seen. */
  isObscured: boolean;
}

/** What the room under a span is worked out from. */
export interface AirGapTerms {
  /**
   * Null where no usable clearance is charted, which must not be read as zero.
   */
  clearanceMetres: number | null;
  /** Such as "Under construction". */
  condition: string | null;
  /**
   * Starts as false; only markLowerSpans() turns it on, once the other spans are known.
   */
  otherSpansLower: boolean;
}

/**
 * A depth below zero stands above the datum and is told as a positive height under "Dries": -1.2
 * gives "Dries" 1.2. Zero stays a charted depth, and a missing depth gives a null fact that
 * section() drops.
 */
export function buildDangerSection(feature: InspectFeature): InspectSection {
  const { objectClass, attributes } = feature;
  // With ?? a VALSOU of 0 counts as charted; DEPTH is asked only where VALSOU gives no number.
  const depth = readNumber(attributes.VALSOU) ?? readNumber(attributes.DEPTH);
  return section('danger', feature, {
    type: objectClassName(objectClass),
    title: readText(attributes.OBJNAM),
    facts: [
      [ROW_WORDS.wreck, firstWord(attributes, 'CATWRK')],
      [ROW_WORDS.obstruction, firstWord(attributes, 'CATOBS')],
      [ROW_WORDS.waterLevel, firstWord(attributes, 'WATLEV')],
      depth !== null && depth < 0 ? [ROW_WORDS.dries, -depth] : [ROW_WORDS.chartedDepth, depth],
      [ROW_WORDS.soundingQuality, firstWord(attributes, 'QUASOU')],
      [ROW_WORDS.status, chartedWords(attributes, 'STATUS').join(', ')],
      [ROW_WORDS.information, readText(attributes.INFORM)],
    ],
  });
}

/**
 * An empty name becomes null and not '', because buildLightGroupSection() puts the name of the
 * structure in only where the title is null.
 */
export function buildNavAidSection(feature: InspectFeature): InspectSection {
  const { objectClass, attributes } = feature;
  const aid = describeNavAid(objectClass, attributes);
  // A fog signal may be a feature of its own or an attribute of another aid. In the first case
  // CATFOG can be missing, and soundSignal is then present with a null code.
  const isSignal = objectClass === 'FOGSIG' || readText(attributes.CATFOG) !== null;
  return section('navaid', feature, {
    type: aid.type,
    title: aid.fullName ?? (aid.name || null),
    facts: [
      [ROW_WORDS.light, aid.lightCharacterFull ?? aid.lightCharacter],
      [ROW_WORDS.period, aid.period === null ? null : `${aid.period} s`],
      [ROW_WORDS.colour, aid.colour],
      [ROW_WORDS.pattern, aid.colourPattern],
      [ROW_WORDS.shape, aid.shape],
      [ROW_WORDS.construction, aid.construction],
      [ROW_WORDS.dayboard, aid.dayboard && describeDayboard(aid.dayboard)],
      [ROW_WORDS.topmark, aid.topmarkMeaning ?? aid.topmark],
      [ROW_WORDS.soundSignal, aid.fogSignal],
      // What a racon paints on the radar: "(Q)".
      [ROW_WORDS.morse, objectClass === 'RTPBCN' ? bare(attributes.SIGGRP) : null],
      [ROW_WORDS.category, aid.category],
      [ROW_WORDS.status, aid.status],
      [ROW_WORDS.markingSystem, aid.markingSystem],
      [ROW_WORDS.depth, aid.depth],
      [ROW_WORDS.information, aid.information],
    ],
    ...(isSignal && { soundSignal: { code: readNumber(attributes.CATFOG) } }),
  });
}

/**
 * The three vertical clearances keep rows of their own, while the air gap needs a single number.
 * The open clearance is never used for it, so a bridge with only that charted has a null air gap
 * clearance.
 */
export function buildBridgeSection(feature: InspectFeature): InspectSection {
  const bridge = readBridgeAttributes(feature.attributes);
  return section('bridge', feature, {
    type: bridge.categoryLabel ?? 'Bridge',
    title: bridge.name ?? bridge.nationalName,
    facts: [
      [ROW_WORDS.verticalClearance, bridge.verticalClearance],
      [ROW_WORDS.clearanceClosed, bridge.verticalClearanceClosed],
      [ROW_WORDS.clearanceOpen, bridge.verticalClearanceOpen],
      [ROW_WORDS.horizontalClearance, bridge.horizontalClearance],
      [ROW_WORDS.condition, bridge.condition],
      [ROW_WORDS.status, bridge.status],
      [ROW_WORDS.information, bridge.information],
    ],
    airGap: {
      // For a span that opens, only the clearances closed and open are charted.
      clearanceMetres: bridge.verticalClearance ?? bridge.verticalClearanceClosed,
      condition: bridge.condition,
      otherSpansLower: false,
    },
  });
}

/**
 * Only CBLOHD gets an air gap. VERCSA goes before VERCLR, so the plain clearance counts only where
 * no safe one is charted.
 */
export function buildCableSection(feature: InspectFeature): InspectSection {
  const { objectClass, attributes } = feature;
  return section('cable', feature, {
    ...describeObject(feature),
    ...(objectClass === 'CBLOHD' && {
      airGap: {
        // A spark leaps from a power line to what comes nearer than the safe clearance.
        clearanceMetres: readNumber(attributes.VERCSA) ?? readNumber(attributes.VERCLR),
        condition: null,
        otherSpansLower: false,
      },
    }),
  });
}

export const buildObjectSection = (feature: InspectFeature): InspectSection =>
  section('object', feature, describeObject(feature));

/**
 * The facts are taken out of the words so that the survey quality can be put after them; for an
 * area without CATZOC it adds no row.
 */
export function buildAreaSection(feature: InspectFeature): InspectSection {
  const { facts, ...words } = describeObject(feature);
  const quality = firstWord(feature.attributes, 'CATZOC');
  return section('area', feature, {
    ...words,
    facts: [...facts, [ROW_WORDS.surveyQuality, quality]],
  });
}

/** Tells of each span whether another one of the same bridge leaves less room. */
export function markLowerSpans(bridges: readonly InspectSection[]): InspectSection[] {
  // Of two spans titled "Old Bridge" with 12 m and 9 m, the one with 12 m is marked. Spans without
  // a title are never matched, since nothing shows that they are one bridge. A span also meets
  // itself here, which does no harm because its clearance isn't less than its own.
  return bridges.map((span) => {
    const clearance = span.airGap?.clearanceMetres ?? null;
    // An unknown clearance of another span is taken as equal to this one, so it never counts as
    // lower.
    const isHigher = bridges.some(
      ({ title, airGap }) =>
        title !== null &&
        title === span.title &&
        clearance !== null &&
        (airGap?.clearanceMetres ?? clearance) < clearance,
    );
    // A marked span is a new object; the sections passed in stay as they were.
    return span.airGap && isHigher
      ? { ...span, airGap: { ...span.airGap, otherSpansLower: true } }
      : span;
  });
}

/**
 * Null or an empty string means that there is nothing to tell, so builders can list facts without
 * checking them first.
 */
type Fact = readonly [label: string, value: string | number | null];

/**
 * The optional part lets a builder pass extras such as airGap or soundSignal straight through to
 * the section.
 */
type Words = Pick<InspectSection, 'type' | 'title'> &
  Partial<InspectSection> & { facts: readonly Fact[] };

/**
 * The one place where facts become rows. It keeps their order, so the order in a builder is the
 * order of the rows.
 */
function section(
  kind: InspectKind,
  { objectClass, attributes, distanceMetres }: InspectFeature,
  { facts, ...words }: Words,
): InspectSection {
  const { title } = words;
  // Besides empty facts, this drops a text that the title already begins with as a whole word, and
  // a text that is only a file name. With the title "Green 7" the colour "Green" gets no row.
  // Numbers are never taken as said by the title.
  const rows = facts.flatMap(([label, value]) =>
    value === null || value === '' || isSaid(title, value) || isNoteFile(value)
      ? []
      : [{ label, value }],
  );
  // Only these two attributes count as references to a note; a file name in another fact loses its
  // row but doesn't set this.
  const lacksNote = [attributes.TXTDSC, attributes.NTXTDS].some(isNoteFile);
  // The rows come last so that they stand over any rows among the words.
  return { kind, objectClass, distanceMetres, lacksNote, ...words, rows };
}

/** An object without a name is titled by its category, which then needs no row. */
const isSaid = (title: string | null, value: string | number): boolean =>
  typeof value === 'string' &&
  title !== null &&
  title.startsWith(value) &&
  // "Greenwood Creek Buoy" doesn't say that it is green.
  !/^\p{L}/u.test(title.slice(value.length));

/**
 * "(Q)" becomes "Q", and "()" becomes an empty string, for which section() makes no row.
 */
const bare = (group: unknown): string | null => readText(group)?.replace(/[()]/g, '') ?? null;

/**
 * Goes by the ending alone, in capitals or not: "NOTE1.TXT" is a file, and a sentence that merely
 * mentions one is not.
 */
const isNoteFile = (value: unknown): boolean =>
  typeof value === 'string' && /\.(txt|html?|pdf|xml)$/i.test(value.trim());

/**
 * Where the description only repeats the class code as the type, the name of the class is used
 * instead. A title that repeats the type or the code becomes null, so that it isn't shown twice. A
 * value known in metres is passed on as that number and not as text, since only numbers can be
 * converted to the user's units.
 */
function describeObject({ objectClass, attributes }: InspectFeature) {
  const { type, title, properties } = describeChartObject(objectClass, attributes);
  return {
    type: type === objectClass ? objectClassName(objectClass) : type,
    title: title === type || title === objectClass ? null : title,
    facts: properties.map(({ label, value, metres }): Fact => [label, metres ?? value]),
  };
}
