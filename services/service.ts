/** What every local service tells its starter. */
export interface RunningService {
  /** Address without a trailing slash, as `http://localhost:4181`. */
  url: string;
  /** Ends the server, its open connections and its workers. */
  close(): Promise<void>;
}

/** What each local service is started with. Port 0 lets the system choose. */
export interface ServiceOptions {
  port: number;
  /** Folder that survives restarts; each service keeps to a sub-folder of its own name. */
  dataDir: string;
  log(line: string): void;
}
