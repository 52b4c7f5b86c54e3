/** Runs the jobs of one key one at a time, in order. A job that fails does not hold up those behind it. */
export function createSerialQueues() {
  const queues = new Map<string, { tail: Promise<unknown>; size: number }>();
  return {
    /** Waiting and running together. */
    size: (key: string) => queues.get(key)?.size ?? 0,

    run<T>(key: string, job: () => Promise<T>): Promise<T> {
      const queue = queues.get(key) ?? { tail: Promise.resolve(), size: 0 };
      queues.set(key, queue);
      queue.size++;
      const result = queue.tail.then(job).finally(() => {
        if (--queue.size === 0) queues.delete(key);
      });
      queue.tail = Promise.allSettled([result]);
      return result;
    },
  };
}
