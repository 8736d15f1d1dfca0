const turns = new Map<string, Promise<unknown>>();

/** Runs work of one name one after another, in this page and, where the browser can, in all of them. */
export function inTurn<Answer>(name: string, work: () => Promise<Answer>): Promise<Answer> {
  const before = turns.get(name) ?? Promise.resolve();
  const turn = before.then(() => withLock(name, work));
  const settled = turn.catch(() => undefined);
  turns.set(name, settled);
  void settled.then(() => turns.get(name) === settled && turns.delete(name));
  return turn;
}

/** Like `inTurn`, but work that has waited for so long goes ahead. */
export function inTurnWithin<Answer>(
  ms: number,
  name: string,
  work: () => Promise<Answer>,
): Promise<Answer> {
  let begun: Promise<Answer> | undefined;
  const begin = () => {
    begun ??= work();
    return begun;
  };
  return new Promise((resolve, reject) => {
    const impatience = setTimeout(() => begin().then(resolve, reject), ms);
    const turn = inTurn(name, () => {
      clearTimeout(impatience);
      return begin();
    });
    turn.then(resolve, reject);
  });
}

function withLock<Answer>(name: string, work: () => Promise<Answer>): Promise<Answer> {
  const locks = typeof navigator === 'undefined' ? undefined : navigator.locks;
  return locks ? locks.request(name, work) : work();
}
