import { Icon, type IconLook } from './Icon.tsx';
import { SF_SYMBOL_GLYPHS, type SfName } from './sf-symbols.ts';

export type { SfName };

/** An icon by the name that the iOS app knows it by. */
export const SfIcon = ({ name, ...look }: IconLook & { name: SfName }) => (
  <Icon name={SF_SYMBOL_GLYPHS[name]} data-sf-symbol={name} {...look} />
);
