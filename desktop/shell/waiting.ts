/** A promise that is settled from outside. */
export interface Waiting<Value> {
  promise: Promise<Value>;
  resolve(value: Value): void;
  reject(error: Error): void;
}

export function waiting<Value>(): Waiting<Value> {
  // The Promise constructor runs its callback before it returns, so both functions are set by the
  // time they are handed out.
  let resolve!: (value: Value) => void;
  let reject!: (error: Error) => void;
  const promise = new Promise<Value>((keep, fail) => {
    resolve = keep;
    reject = fail;
  });
  return { promise, resolve, reject };
}
