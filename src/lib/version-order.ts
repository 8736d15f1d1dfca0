/** Whether one version comes after another: the numbers decide, then a release beats its trials. */
export function isNewer(version: string, than: string): boolean {
  const [one, other] = [partsOf(version), partsOf(than)];
  // A text that is no version is never newer, and nothing is newer than it.
  if (!one || !other) return false;
  for (const [index, number] of one.numbers.entries()) {
    const against = other.numbers[index] ?? 0;
    if (number !== against) return number > against;
  }
  if (one.trial === other.trial) return false;
  if (one.trial === '' || other.trial === '') return one.trial === '';
  // Digits inside a trial compare as numbers, so beta.10 comes after beta.9.
  return one.trial.localeCompare(other.trial, 'en', { numeric: true }) > 0;
}

function partsOf(version: string): { numbers: number[]; trial: string } | null {
  // Text after a plus sign is matched but not kept, so 1.2.3+a and 1.2.3+b count as equal.
  const [, numbers, trial = ''] =
    /^v?(\d+\.\d+\.\d+)(?:-([\w.-]+))?(?:\+[\w.-]+)?$/.exec(version) ?? [];
  return numbers === undefined ? null : { numbers: numbers.split('.').map(Number), trial };
}
