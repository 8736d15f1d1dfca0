// Worker threads don't inherit the TypeScript loader of the process: this brings it in first.
import { workerData } from 'node:worker_threads';
import { register } from 'tsx/esm/api';

register();
await import(workerData.module);
