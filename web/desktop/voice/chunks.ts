/** A stretch of the dictated text that arrived in one piece. It keeps its element, and so fades in only once. */
export interface TextChunk {
  id: number;
  /** Where it begins in the whole text. */
  start: number;
  text: string;
}

const MAX_CHUNKS = 48;
const KEPT_APART = 24;

let chunkCount = 0;

/** The chunks of `full`: those that it still begins with, and one more for what is new or was revised. */
export function updateChunks(chunks: readonly TextChunk[], full: string): TextChunk[] {
  const lastFull = textOf(chunks);
  let common = 0;
  while (common < full.length && full[common] === lastFull[common]) common++;

  const next = chunks
    .filter(({ start }) => start < common)
    .map((chunk) => ({ ...chunk, text: chunk.text.slice(0, common - chunk.start) }));
  if (common < full.length) next.push({ id: ++chunkCount, start: common, text: full.slice(common) });

  const [first] = next;
  if (!first || next.length <= MAX_CHUNKS) return next;
  return [{ ...first, text: textOf(next.slice(0, -KEPT_APART)) }, ...next.slice(-KEPT_APART)];
}

function textOf(chunks: readonly TextChunk[]): string {
  return chunks.map(({ text }) => text).join('');
}
