/** The card and its tab replace each other, and the keyboard's focus goes along. */
type Heir = 'card' | 'chip';

let heir: Heir | null = null;

export const handFocusTo = (next: Heir): void => {
  heir = next;
};

const takenBy = (own: Heir) => (element: HTMLElement | null) => {
  if (!element || heir !== own) return;
  heir = null;
  element.focus();
};
export const takeFocusToCard = takenBy('card');
export const takeFocusToChip = takenBy('chip');
