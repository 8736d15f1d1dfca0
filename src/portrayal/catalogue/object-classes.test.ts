/*
 * Checks the catalogue of object classes as a whole, and the order in which they are drawn. Counts
 * and paired fields catch a class that was lost or half filled in, and the samples pin single
 * entries. Paint is checked against the colour tables, and the pipeline's expressions are
 * evaluated with attributes in the forms a feature may carry. The last group checks that each
 * class has exactly one place in the draw order.
 */
import { describe, expect, it } from 'vitest';
import { evaluate } from '../language/evaluate.fixture.ts';
import { S52_COLOUR_TABLES } from './colour-tables.ts';
import { completeDrawOrder, DRAW_ORDER, drawOrderClasses } from './draw-order.ts';
import { type ClassCategory, OBJECT_CLASSES, type ObjectClassEntry } from './object-classes.ts';

/**
 * Taken in the order of the map, so lists filtered from it can be compared with each other
 * directly.
 */
const entries = [...OBJECT_CLASSES.values()];
const classesWhere = (test: (entry: ObjectClassEntry) => boolean) =>
  entries.filter(test).map((entry) => entry.objectClass);

describe('the object classes', () => {
  it('are 139, in their seven categories', () => {
    const count = (category: ClassCategory) =>
      classesWhere((entry) => entry.category === category).length;
    expect(OBJECT_CLASSES.size).toBe(139);
    expect(count('Depths')).toBe(9);
    expect(count('Hazards')).toBe(8);
    expect(count('Land')).toBe(22);
    expect(count('Infrastructure')).toBe(33);
    expect(count('Regulated Areas')).toBe(32);
    expect(count('Navigation Aids')).toBe(25);
    // The seven counts add up to 139, so no class lies outside these categories.
    expect(count('Meta')).toBe(10);
  });

  it('have scale limit and viewing group together, or neither', () => {
    const unlimited = classesWhere((entry) => entry.viewingGroup === undefined);
    // Equal lists mean that the same classes lack both fields; a class with just one of them would
    // appear on one side only.
    expect(unlimited).toEqual(classesWhere((entry) => entry.scamin === undefined));
    expect(unlimited.join(' ')).toBe(
      'SLOTOP SNDWAV CTRPNT M_COVR M_NPUB M_NSYS M_QUAL M_SDAT M_SREL DSID m_nsys',
    );
    const conditional = classesWhere((entry) => entry.hasConditional === true);
    expect(conditional).toHaveLength(33);
    expect(conditional).toEqual(classesWhere((entry) => entry.conditionalAttributes !== undefined));
    expect(classesWhere((entry) => entry.int1Ref === undefined)).toHaveLength(17);
    expect(classesWhere((entry) => entry.auditIgnore === true)).toHaveLength(17);
  });

  it('paint in tokens that every colour table has', () => {
    const tokens = entries.flatMap(({ style }) =>
      Object.entries(style.paint).flatMap(([key, value]) =>
        key.endsWith('-color') ? [value] : [],
      ),
    );
    // Guards the loop below: an empty token list would be contained in every table and prove
    // nothing.
    expect(tokens.length).toBeGreaterThan(90);
    for (const table of Object.values(S52_COLOUR_TABLES)) {
      expect(Object.keys(table)).toEqual(expect.arrayContaining(tokens));
    }
  });

  it.each<[string, Partial<ObjectClassEntry>]>([
    ['DEPARE', { style: { type: 'fill', paint: { 'fill-color': 'DEPMD', 'fill-opacity': 0.7 } } }],
    [
      'lokbsn',
      {
        name: 'Lock Basin (Inland)',
        scamin: 45000,
        style: {
          type: 'fill',
          paint: { 'fill-color': 'DEPVS', 'fill-opacity': 0.35, 'fill-outline-color': 'CHGRD' },
        },
      },
    ],
    [
      'NEWOBJ',
      {
        viewingGroup: 24020,
        style: {
          type: 'circle',
          paint: {
            'circle-color': 'CHMGD',
            'circle-radius': 5,
            'circle-stroke-color': 'CHBLK',
            'circle-stroke-width': 1.2,
            'circle-opacity': 0.85,
          },
        },
      },
    ],
    [
      'VEGATN',
      {
        style: {
          type: 'fill',
          paint: { 'fill-color': 'LANDF', 'fill-opacity': 0.6, 'fill-pattern': 'AP:VEGATN03' },
        },
      },
    ],
    [
      'CBLSUB',
      {
        style: { type: 'line', paint: { 'line-pattern': 'LC:CBLSUB06', 'line-width': 18.226154 } },
      },
    ],
    [
      'BOYLAT',
      {
        name: 'Buoy, Lateral (Can/Nun)',
        int1Ref: 'Q130.1',
        conditionalAttributes: ['BOYSHP', 'CATLAM', 'COLOUR'],
        style: {
          type: 'symbol',
          paint: {},
          layout: { 'icon-size': 0.7, 'icon-allow-overlap': true },
          iconImage: 'BOYDEF03',
        },
      },
    ],
  ])('describe %s', (objectClass, entry) => {
    // Compares only the properties given, at each depth, but arrays such as conditionalAttributes
    // must match in full.
    expect(OBJECT_CLASSES.get(objectClass)).toMatchObject(entry);
  });

  it('keep the inland twin of a class apart from it', () => {
    // Class names are case-sensitive keys. The name is taken out of both entries, so the rest may
    // differ only in objectClass and viewingGroup.
    const { name: _, ...coastal } = OBJECT_CLASSES.get('RESARE')!;
    const { name, ...inland } = OBJECT_CLASSES.get('resare')!;
    expect(name).toBe('Restricted Area (Inland)');
    expect(inland).toEqual({ ...coastal, objectClass: 'resare', viewingGroup: 26010 });
  });

  // An attribute may arrive as a list in JSON text, as a number or as plain text. A feature
  // without either attribute gets the default style.
  it.each([
    [{ CATPIP: '["3"]' }, 'LC:PIPSOL06', 4.5],
    [{ CATPIP: 5 }, 'LC:PIPSOL06', 4.5],
    [{ PRODCT: '3' }, 'LC:PIPSOL06', 4.5],
    [{ CATPIP: '["6"]' }, 'LC:PIPSOL05', 6.964527],
    [{}, 'LC:PIPSOL05', 6.964527],
  ])('draw a pipeline by what it carries: %o', (attributes, pattern, width) => {
    const paint: Record<string, unknown> = { ...OBJECT_CLASSES.get('PIPSOL')!.style.paint };
    expect(evaluate(paint['line-pattern'], attributes)).toBe(pattern);
    // The width must switch together with the pattern, or the picture would repeat at the wrong
    // length.
    expect(evaluate(paint['line-width'], attributes)).toBe(width);
  });
});

describe('drawOrderClasses', () => {
  it('places every class, those without a place of their own just under the soundings', () => {
    const order = drawOrderClasses();
    expect(new Set(order)).toEqual(new Set(OBJECT_CLASSES.keys()));
    // Equal sets alone would let a class appear twice; the length rules that out.
    expect(order).toHaveLength(139);
    // DRAW_ORDER places 133 of the 139 classes. The other six, RADRFL to M_SDAT, are put in at
    // positions 90 to 95, right before SOUNDG at 96.
    expect(order.slice(87, 98).join(' ')).toBe(
      'cblohd berths bridge RADRFL RETRFL SLOTOP SNDWAV CTRPNT M_SDAT SOUNDG MORFAC',
    );
    expect([order[0], order.at(-1)]).toEqual(['DSID', 'WATTUR']);
  });

  it('hands out a list that the caller may change', () => {
    // Setting the length to 0 empties the array in place, so a list shared between calls would
    // come back empty on the next line.
    drawOrderClasses().length = 0;
    expect(drawOrderClasses()).toHaveLength(139);
    expect(DRAW_ORDER).toHaveLength(133);
  });

  it('puts the rest on top where there are no soundings', () => {
    // LNDARE already has its place and is not repeated; the others follow in the order in which
    // they were passed.
    expect(completeDrawOrder(['LNDARE'], ['DEPARE', 'LNDARE', 'LIGHTS'])).toEqual([
      'LNDARE',
      'DEPARE',
      'LIGHTS',
    ]);
  });
});
