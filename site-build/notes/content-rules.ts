/** What no note may claim. A sentence that denies it is welcome. */

interface Rule {
  /** The group "act" is what the claim stands or falls with. */
  claims: RegExp;
  /** True for what is wrong even in a sentence that says "not". */
  always?: true;
  why: string;
}

const NO_HAZARD =
  /\b(uncharted|unsurveyed|(no|without( any)?|absence of|free of) (charted |known )?(hazards?|dangers?|obstructions?|rocks?|wrecks?)|nothing (is )?charted|empty (chart|panel|result))\b/i;
const FINE = /\b(clear|safe|safely|fine|harmless|all-clear)\b/i;
const DENIED =
  /\b(not|never|cannot|isn[’']t|aren[’']t|doesn[’']t|don[’']t|won[’']t|can[’']t|neither|nor|nobody|refuses?|no such|(wrong|false) to (say|claim))\b/i;
/** Stands before or after the charts that it is said of. */
const EVERYWHERE =
  "worldwide|world-wide|global(ly)?(?! positioning)|all over the world|(whole|entire) world|every (ocean|sea|country|nation)|all (the world[’']s |the )?(oceans|seas|countries|nations)";

const PLATFORM = process.env.SITE_PLATFORM_HOST;

const RULES: readonly Rule[] = [
  {
    claims:
      /\b(ZAVO|DUDAriva|VEVErer|we|the (app|chart|software))\b[^.]*\b(?<act>checks?|verif(y|ies)|validates?|clears?|vets?)\b[^.]*\b(route|leg|track|passage|way ahead)\b/i,
    why: 'Nothing checks the water along a route.',
  },
  {
    claims:
      /\b(routes?|legs?|tracks?) (is|are|gets?) (\w+ )?(?<act>checked|verified|validated|cleared|vetted)\b/i,
    why: 'Nothing checks the water along a route.',
  },
  {
    claims: new RegExp(`\\b(?=(?<act>${EVERYWHERE})\\b)[^.]*\\b(charts?|coverage|waters?)\\b`, 'i'),
    why: 'Charts cover US waters only.',
  },
  {
    claims: new RegExp(`\\b(charts?|coverage|we cover)\\b[^.]*\\b(?<act>${EVERYWHERE})\\b`, 'i'),
    why: 'Charts cover US waters only.',
  },
  {
    claims: new RegExp(
      `${PLATFORM ? `${PLATFORM.replaceAll('.', '\\.')}|` : ''}/v1/(?!status\\b)\\w+`,
      'i',
    ),
    always: true,
    why: 'The developer platform that needs credentials isn’t named in a note.',
  },
  {
    claims:
      /\b\d[\d,. ]*(thousand |million )?(\w+ )?(cells|charts|features|symbols|stations|buoys|users|sailors|downloads)\b/i,
    always: true,
    why: 'A count of this kind moves on, and the note would soon be wrong.',
  },
];

export function refuseClaims(sentences: readonly string[]): void {
  for (const sentence of sentences) {
    const broken = RULES.find(({ claims, always }) => {
      const claim = claims.exec(sentence);
      return claim && (always || !isDenied(sentence, claim));
    });
    const why = broken?.why ?? (callsUnchartedClear(sentence) ? UNCHARTED : null);
    if (why) throw new Error(`${why} The sentence: ${sentence}`);
  }
}

/** Where a thought ends, and with it the reach of a "not". */
const BOUNDARY =
  /[,;:—()]|\b(and|but|yet|because|while|when|so)\b|(?<!\b(true|claim|say|mean|promise)s? )\bthat\b/gi;
const NOTHING = /\b(no|nothing|none)\b/i;

/** A "not" somewhere else in the sentence denies something else. */
function isDenied(sentence: string, claim: RegExpExecArray): boolean {
  const act = claim.groups?.act ?? '';
  const at = sentence.indexOf(act, claim.index);
  const before = sentence.slice(0, at);
  const boundary = [...before.matchAll(BOUNDARY)].at(-1);
  const thought = before.slice(boundary ? boundary.index + boundary[0].length : 0);
  return DENIED.test(thought) || NOTHING.test(thought);
}

const UNCHARTED = 'Where nothing is charted, nobody knows that the water is clear.';

/** "No charted hazards" denies nothing itself, so only the rest of the sentence counts as a denial. */
function callsUnchartedClear(sentence: string): boolean {
  const rest = sentence.replace(NO_HAZARD, '');
  return rest !== sentence && FINE.test(rest) && !DENIED.test(rest);
}
