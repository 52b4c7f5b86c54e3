import { setImmediate } from 'node:timers/promises';

/**
 * Lets one caller go on in each round of the event loop. Starting a turn takes milliseconds without a pause, so many
 * that start together would hold up every running stream. A caller that is alone gets nothing to wait for.
 */
export function createStagger(): () => Promise<void> | undefined {
  let nextRound: Promise<void> | undefined;

  return () => {
    const wait = nextRound;
    const round = wait ? wait.then(() => setImmediate()) : setImmediate();
    nextRound = round;
    void round.then(() => {
      if (nextRound === round) nextRound = undefined;
    });
    return wait;
  };
}
