/** Plays records, each on its own: one that fails is left out. */
export function eachGuarded<T>(records: Iterable<T>, debug: boolean, play: (record: T) => void): void {
  for (const record of records) {
    try {
      play(record);
    } catch (error) {
      if (debug) console.log('rec err', error instanceof Error ? error.message : error);
    }
  }
}
