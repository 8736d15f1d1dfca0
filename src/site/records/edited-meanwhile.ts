import { isSameData } from '../../lib/same-data.ts';

/** A record may change, or go, in another tab or on another device while a form here is filled in. */

/** What was changed in the form. Only this is written, since all else may be newer by now. */
export const changedFields = <Fields extends object>(
  opened: Fields,
  filledIn: Fields,
): Partial<Fields> =>
  Object.fromEntries(
    Object.entries(filledIn).filter(
      ([name, value]) => !isSameData(value, opened[name as keyof Fields]),
    ),
  ) as Partial<Fields>;

/** A list in which the edited record keeps its place, and so its form what was typed, though it is gone. */
export const withEdited = <Kept extends { id: string }>(
  records: readonly Kept[],
  edited: Kept | null,
  inOrder: (records: readonly Kept[]) => readonly Kept[],
): readonly Kept[] =>
  !edited || records.some(({ id }) => id === edited.id) ? records : inOrder([...records, edited]);

/** Follows the sentence that the record is gone; the form is then that of a new one. */
export const SAVE_AS_NEW = 'What you typed is still here: save again to keep it as a new one.';
