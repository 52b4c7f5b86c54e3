import { originOf } from '../../suite/source/origins.ts';

/** Where a word stands in the text that was asked about last. */
const places = new Map<string, { text: string; at: number[] }>();

function placesOf(word: string, text: string): readonly number[] {
  const known = places.get(word);
  if (known?.text === text) return known.at;
  const at = Array.from(text.matchAll(new RegExp(word, 'g')), ({ index }) => index);
  places.set(word, { text, at });
  return at;
}

/**
 * Whether a record may hold what files have that word for. One that is as it was read is told by its text in the file, so
 * that looking through a long document does not read all of it.
 */
export function mayHold(record: object, word: string): boolean {
  const origin = originOf(record);
  if (!origin) return true;
  const at = placesOf(word, origin.text);
  let [low, high] = [0, at.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((at[middle] ?? 0) < origin.start) low = middle + 1;
    else high = middle;
  }
  return (at[low] ?? Infinity) < origin.end;
}
