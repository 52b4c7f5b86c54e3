/** A line for jobs: each starts when the one before it has ended, however that went. */
export function oneAtATime(): <T>(job: () => T | Promise<T>) => Promise<T> {
  let previous: Promise<unknown> = Promise.resolve();
  return (job) => {
    const result = previous.then(job);
    previous = Promise.allSettled([result]);
    return result;
  };
}
