import { Worker } from 'node:worker_threads';
import { digestOf, KeptResults } from './cutting/kept-results.ts';
import type { Drawn, DrawOrder, DrawWorkerData } from './draw-worker.ts';

/** Relief, letters and near views of the world, drawn by a worker when first asked for and then kept. */
export class Drawings {
  readonly #kept: KeptResults;
  readonly #data: DrawWorkerData;
  readonly #world: string;
  readonly #asked = new Map<string, Promise<Uint8Array | null>>();
  readonly #waiting = new Map<
    number,
    { resolve(bytes: Uint8Array | null): void; reject(error: Error): void }
  >();
  #worker: Worker | null = null;
  #orders = 0;

  constructor(keptFolder: string, data: DrawWorkerData) {
    this.#kept = new KeptResults(keptFolder);
    this.#data = data;
    this.#world = digestOf(JSON.stringify(data.world)).slice(0, 12);
  }

  /** Null for an unknown font and an empty tile. */
  get(order: DrawOrder): Promise<Uint8Array | null> {
    const name = order.kind === 'world' ? `${nameOf(order)}-${this.#world}` : nameOf(order);
    const asked = this.#asked.get(name);
    if (asked) return asked;
    const made = this.#kept
      .of(name, () => this.#draw(order))
      .finally(() => this.#asked.delete(name));
    this.#asked.set(name, made);
    return made;
  }

  async close(): Promise<void> {
    await this.#worker?.terminate();
  }

  #draw(order: DrawOrder): Promise<Uint8Array | null> {
    this.#worker ??= this.#startWorker();
    const id = this.#orders++;
    return new Promise((resolve, reject) => {
      this.#waiting.set(id, { resolve, reject });
      this.#worker?.postMessage({ id, order });
    });
  }

  #startWorker(): Worker {
    const module = new URL('./draw-worker.ts', import.meta.url).href;
    const worker = new Worker(new URL('./worker-entry.mjs', import.meta.url), {
      workerData: { module, ...this.#data },
      execArgv: [],
    });
    worker.unref();
    worker.on('message', (drawn: Drawn) => {
      const waiting = this.#waiting.get(drawn.id);
      this.#waiting.delete(drawn.id);
      if ('failure' in drawn) waiting?.reject(new Error(drawn.failure));
      else waiting?.resolve(drawn.bytes);
    });
    const fail = (error: Error) => {
      this.#worker = null;
      for (const { reject } of this.#waiting.values()) reject(error);
      this.#waiting.clear();
    };
    worker.once('error', fail);
    worker.once('exit', () => fail(new Error('The chart service is closing.')));
    return worker;
  }
}

function nameOf(order: DrawOrder): string {
  if (order.kind !== 'glyphs') return `${order.kind}-${order.z}-${order.x}-${order.y}`;
  return `glyphs-${encodeURIComponent(order.fontStack)}-${order.start}`;
}
