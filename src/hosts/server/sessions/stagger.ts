/**
 * Lets `perRound` callers go on in each round of the event loop, in the order they came. Those for whom the present
 * round has room get nothing to wait for.
 */
export function createStagger(perRound: number): () => Promise<void> | undefined {
  const waiting: (() => void)[] = [];
  let admitted = 0;

  function nextRound(): void {
    const released = waiting.splice(0, perRound);
    admitted = released.length;
    for (const goOn of released) goOn();
    if (admitted > 0) setImmediate(nextRound);
  }

  return () => {
    if (admitted === perRound) return new Promise((goOn) => waiting.push(goOn));
    if (admitted++ === 0) setImmediate(nextRound);
    return undefined;
  };
}
