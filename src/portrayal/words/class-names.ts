import { OBJECT_CLASSES } from '../catalogue/object-classes.ts';

/** What an object class is called; its code when the catalogue doesn't have it. */
export const objectClassName = (acronym: string): string =>
  OBJECT_CLASSES.get(acronym)?.name ?? acronym;
