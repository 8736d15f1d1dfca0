import { type ChartedInk, chartedInk } from './charted-ink.ts';
import { BRIDGE_ICONS, GLOSSARY_ICONS } from './glossary-icons.ts';
import { GLOSSARY_TEXTS, type GlossaryText } from './glossary-texts.ts';
import { GLOSSARY_ICON_SIZE, glossaryIconSvg, type IconPart, INK } from './icon-parts.ts';

/** One symbol of the chart: what it is called, where it is explained, how it looks, and what it is for. */
export interface SymbolGlossaryEntry extends ChartedInk {
  id: string;
  label: string;
  /** In the paper chart's key, whose section is a letter. */
  int1Ref: string;
  section: string;
  group: string;
  getSvg(): string;
  /** Bridges only. */
  getThemedSvg?(structure: string, movingPart: string): string;
  description: string;
  usageContext: string;
  s52PlRef: string;
  s57Class?: string;
  /** The attribute and its code that select the symbol. */
  attributeKey?: string;
  attributeValue?: number;
  /** All of one family, this one included. */
  variants?: readonly string[];
  labelExamples?: readonly string[];
  colorMeaning?: string;
  renderSize: string;
}

const FAMILIES: readonly (readonly string[])[] = [
  ['buoy-can', 'buoy-nun'],
  ['buoy-cardinal-north', 'buoy-cardinal-south', 'buoy-cardinal-east', 'buoy-cardinal-west'],
  ['beacon-lateral-port', 'beacon-lateral-stbd'],
  ['daymark-triangle', 'daymark-square'],
];

/** Cranes stand among the harbour's works, and are explained with the platforms. */
const SECTIONS: Readonly<Record<string, string>> = { crane: 'L' };

export const SYMBOL_GLOSSARY: readonly SymbolGlossaryEntry[] = Object.entries(
  GLOSSARY_TEXTS,
).flatMap(([group, texts]) =>
  Object.entries<GlossaryText>(texts).map(([id, text]) => entryOf(group, id, text)),
);

function entryOf(group: string, id: string, text: GlossaryText): SymbolGlossaryEntry {
  const [attributeKey, code] = text.key?.split(' ') ?? [];
  const variants = FAMILIES.find((family) => family.includes(id));
  const bridge = isBridge(id) ? BRIDGE_ICONS[id] : null;
  const parts = bridge?.(INK.black, INK.magenta) ?? iconOf(id);
  return {
    id,
    group,
    label: text.label,
    int1Ref: text.int1,
    s52PlRef: text.s52,
    section: SECTIONS[id] ?? text.int1.charAt(0),
    getSvg: () => glossaryIconSvg(parts),
    ...(bridge && {
      getThemedSvg: (structure, moving) => glossaryIconSvg(bridge(structure, moving)),
    }),
    description: text.says,
    usageContext: text.use,
    ...(text.objectClass && { s57Class: text.objectClass }),
    ...(attributeKey && { attributeKey, attributeValue: Number(code) }),
    ...(variants && { variants }),
    ...(text.examples && { labelExamples: text.examples.map((example) => `"${example}"`) }),
    ...(text.colours && { colorMeaning: text.colours }),
    renderSize: `${GLOSSARY_ICON_SIZE}x${GLOSSARY_ICON_SIZE}`,
    ...chartedInk(id, parts),
  };
}

function isBridge(id: string): id is keyof typeof BRIDGE_ICONS {
  return Object.hasOwn(BRIDGE_ICONS, id);
}

function iconOf(id: string): readonly IconPart[] {
  const icon = Object.entries(GLOSSARY_ICONS).find(([known]) => known === id)?.[1];
  if (!icon) throw new Error(`No picture for the symbol "${id}"`);
  return icon;
}
