/** What the work answers, or `otherwise` when that takes too long; the work itself goes on. */
export function withinMs<T>(ms: number, work: Promise<T>, otherwise: () => T): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => resolve(otherwise()), ms);
    work.finally(() => clearTimeout(timer)).then(resolve, reject);
  });
}
