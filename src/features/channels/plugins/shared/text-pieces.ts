/** The place itself, or the one before it where it lies inside a surrogate pair. */
function wholeCut(text: string, at: number): number {
  return /[\ud800-\udbff]/.test(text.charAt(at - 1)) ? at - 1 : at;
}

/**
 * Cuts at a blank line, else a line break, else a space, where one lies in the last 60 % of a piece. `fitting` says how
 * many units of the rest a piece can take.
 */
function cutAtBreaks(text: string, fitting: (rest: string) => number): string[] {
  const pieces: string[] = [];
  let rest = text;
  for (let most = fitting(rest); most < rest.length; most = fitting(rest)) {
    const breaks = ['\n\n', '\n', ' '].map((mark) => rest.lastIndexOf(mark, most));
    const cut = breaks.find((at) => at >= 0.4 * most) ?? Math.max(1, wholeCut(rest, most));
    pieces.push(rest.slice(0, cut).trimEnd());
    rest = rest.slice(cut).replace(/^\n+/, '');
  }
  return [...pieces, rest].filter(Boolean);
}

const limitOf = (given: number, usual: number) => Math.max(200, given || usual);

/** Pieces of at most `limit` UTF-16 units. */
export function chunkText(text: string, limit = 0): string[] {
  const most = limitOf(limit, 4000);
  return cutAtBreaks(text, () => most);
}

/** How many units at the start take up at most `maxBytes` in UTF-8. */
function unitsWithin(text: string, maxBytes: number): number {
  // No unit takes up more than three bytes, and none less than one.
  let [low, high] = [Math.min(text.length, Math.floor(maxBytes / 3)), Math.min(text.length, maxBytes)];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (Buffer.byteLength(text.slice(0, middle)) <= maxBytes) low = middle;
    else high = middle - 1;
  }
  return low;
}

/** Pieces of at most `maxBytes` in UTF-8. */
export function chunkByBytes(text: string, maxBytes = 0): string[] {
  const most = limitOf(maxBytes, 4096);
  return cutAtBreaks(text, (rest) => unitsWithin(rest, most));
}

/** No platform refuses a text of this length, and Telegram refuses any longer one. */
const SAFE_LENGTH = 4096;

/** Pieces of `size` units, whatever stands at the cuts. Of more than `most`, the last one kept ends with `note`. */
export function evenPieces(text: string, size: number, most: number, note: string): string[] {
  const pieces: string[] = [];
  for (let start = 0; start < text.length;) {
    const end = start + size < text.length ? wholeCut(text, start + size) : text.length;
    pieces.push(text.slice(start, end));
    start = end;
  }
  const last = pieces[most - 1];
  if (pieces.length <= most || last === undefined) return pieces;
  const end = Math.min(last.length - 20, SAFE_LENGTH - note.length - 1);
  return [...pieces.slice(0, most - 1), `${last.slice(0, wholeCut(last, end))}\n${note}`];
}

/** Shortened to at most `maxBytes` in UTF-8, a tenth at a time. */
function shrinkTo(text: string, maxBytes: number): string {
  let kept = text;
  while (Buffer.byteLength(kept) > maxBytes) kept = kept.slice(0, wholeCut(kept, Math.floor(kept.length * 0.9)));
  return kept;
}

/** At most `most` pieces, each ending with a line where one ends in its second half. */
export function linePieces(text: string, maxBytes: number, most: number, note: string): string[] {
  const pieces: string[] = [];
  let rest = text;
  while (rest && pieces.length < most) {
    let piece = shrinkTo(rest, maxBytes);
    if (piece.length < rest.length) {
      const lineEnd = rest.lastIndexOf('\n', piece.length);
      if (lineEnd > piece.length / 2) piece = rest.slice(0, lineEnd + 1);
    }
    pieces.push(piece);
    rest = rest.slice(piece.length);
  }
  const last = pieces.at(-1);
  return rest && last ? [...pieces.slice(0, -1), `${shrinkTo(last, maxBytes - 200)}\n${note}`] : pieces;
}
