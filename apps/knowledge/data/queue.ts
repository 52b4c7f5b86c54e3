/** Runs what it is given one after another. A failure is its caller's, and stops nothing that comes after it. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve();
  return function enqueue<Answer>(work: () => Promise<Answer>): Promise<Answer> {
    const done = last.then(work);
    last = done.catch(() => {});
    return done;
  };
}
