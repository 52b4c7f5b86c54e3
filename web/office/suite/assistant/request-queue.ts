interface Request {
  run: () => Promise<void>;
  drop: () => void;
}

/** Does one thing at a time, in the order in which it was asked for. */
export class RequestQueue {
  readonly #waiting: Request[] = [];
  readonly #done: () => void;
  #isRunning = false;

  /** `done` hears each time that a request has ended. */
  constructor(done: () => void) {
    this.#done = done;
  }

  get isBusy(): boolean {
    return this.#isRunning || this.#waiting.length > 0;
  }

  /** Settles with the work's result, or with false when it failed or was dropped. */
  add<T>(work: () => Promise<T>): Promise<T | false> {
    return new Promise<T | false>((settle) => {
      const run = async () => {
        try {
          settle(await work());
        } catch (error) {
          console.error(error);
          settle(false);
        }
      };
      this.#waiting.push({ run, drop: () => settle(false) });
      void this.#runNext();
    });
  }

  /** Drops what hasn't started. */
  clear(): void {
    for (const { drop } of this.#waiting.splice(0)) drop();
  }

  async #runNext(): Promise<void> {
    const request = this.#isRunning ? undefined : this.#waiting.shift();
    if (!request) return;
    this.#isRunning = true;
    // Later, so that whoever asked can still say more before it begins.
    await Promise.resolve();
    await request.run();
    this.#isRunning = false;
    this.#done();
    void this.#runNext();
  }
}
