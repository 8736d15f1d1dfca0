import { expect, it } from 'vitest';
import { completeAid } from './complete-aid.ts';

const AT = [0, 0] as const;
const near = (objectClass: string, properties: Record<string, unknown>, longitude = 0) => ({
  objectClass,
  properties,
  geometry: { type: 'Point' as const, coordinates: [longitude, 0] },
});
const nothing = () => [];

it('names a light after the mark that carries it, never after the water around it', () => {
  const around = [
    near('SEAARE', { OBJNAM: 'Wide Bay' }),
    near('BOYLAT', { OBJNAM: 'Buoy 7', COLOUR: '4' }),
    near('LIGHTS', { LITCHR: '2' }),
  ];
  expect(completeAid('LIGHTS', { LITCHR: '2' }, AT, around, nothing)).toMatchObject({
    OBJNAM: 'Buoy 7',
    COLOUR: '4',
  });
  const elsewhere = (objectClass: string) =>
    objectClass === 'LNDMRK' ? [near('LNDMRK', { OBJNAM: 'Old Tower' }, 0.001)] : [];
  expect(completeAid('LIGHTS', {}, AT, around.slice(0, 1), elsewhere).OBJNAM).toBe('Old Tower');
  expect(completeAid('LIGHTS', {}, AT, [], nothing).OBJNAM).toBeUndefined();
});

it('lends a buoy its light, topmark and daymark, and takes none of a stranger', () => {
  const buoy = { OBJNAM: 'Buoy 7', COLOUR: '4', LNAM_REFS: '["b"]' };
  const around = [
    near('LIGHTS', { LITCHR: '1', SECTR1: '0', SECTR2: '9', COLOUR: '3' }, 0.001),
    near('LIGHTS', { LITCHR: '2', SIGPER: '4', COLOUR: '1', HEIGHT: 6 }, 0.002),
    near('TOPMAR', { TOPSHP: '1', LNAM: 'A' }),
    near('TOPMAR', { TOPSHP: '5', LNAM: 'B' }, 0.01),
    near('DAYMAR', { TOPSHP: '12', LNAM: 'C' }),
  ];
  const aid = completeAid('BOYLAT', buoy, AT, around, nothing);
  expect(aid).toMatchObject({
    COLOUR: '4',
    LITCHR: '2',
    SIGPER: '4',
    LIGHT_COLOUR: '1',
    LIGHT_HEIGHT: 6,
    TOPSHP: '5',
  });
  expect(aid).not.toHaveProperty('_daymark_topshp');
});
