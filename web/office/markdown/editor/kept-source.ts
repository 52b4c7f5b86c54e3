import { lexer } from 'marked';
import { matchInOrder } from './match-in-order.ts';

// The editor library writes the whole document anew, in its own style: it joins lines, moves definitions to the end and
// drops what it doesn't know. A reader of the file's history should see only what its author changed, so every block
// that the library still writes as it did at first goes back into the file as it stood there.

/** A piece of the source and the blocks that the library made of it; either may be empty where it moved something. */
interface Unit {
  source: string;
  blocks: string[];
}

interface SourceKeeper {
  /** The document's text for what the library writes now. */
  restore(output: string): string;
}

/** Sends Markdown through the library and back. */
type Rewrite = (markdown: string) => string;

export function keepSource(source: string, first: string, rewrite: Rewrite): SourceKeeper {
  let units: Unit[] | undefined;
  let last = { output: first, text: source };
  const lineEnd = source.includes('\r\n') ? '\r\n' : '\n';

  return {
    restore(output) {
      if (output === first) last = { output, text: source };
      if (output === last.output) return last.text;
      units ??= alignUnits(cut(source), cut(first));
      const restored = restoreUnits(units, cut(output));
      // Only the library knows what belongs together, such as a line that goes on with the paragraph above it.
      const fits = restored && agreeAtSeams(restored, (piece) => rewrite(`${piece}\n\n${definitions(output)}`));
      const text = fits ? restored.pieces.map((piece) => piece.text).join('') : output;
      last = { output, text: text.replaceAll('\n', lineEnd) };
      return last.text;
    },
  };
}

/** Blocks with the blank lines after them. */
function cut(markdown: string): string[] {
  const blocks: string[] = [];
  for (const { type, raw } of lexer(markdown)) {
    if (type === 'space' && blocks.length > 0) blocks[blocks.length - 1] += raw;
    else blocks.push(raw);
  }
  return blocks;
}

/** The addresses of links and the notes that texts refer to by name. */
function definitions(markdown: string): string {
  return markdown.match(/^ {0,3}\[[^\]\n]+\]:.*$/gm)?.join('\n') ?? '';
}

/** What a block says, however it is written. */
function essence(block: string): string {
  return block.replace(/[^\p{L}\p{N}]+/gu, '') || block.trim();
}

function alignUnits(source: string[], blocks: string[]): Unit[] {
  const pairs = matchInOrder(source.map(essence), blocks.map(essence));
  const units: Unit[] = [];
  let [from, start] = [0, 0];
  for (const [a, b] of [...pairs, [source.length, blocks.length] as const]) {
    if (a > from || b > start) units.push({ source: source.slice(from, a).join(''), blocks: blocks.slice(start, b) });
    if (a < source.length) units.push({ source: source[a] ?? '', blocks: blocks.slice(b, b + 1) });
    from = a + 1;
    start = b + 1;
  }
  return units.map((unit) => ({ ...unit, blocks: unit.blocks.map((block) => block.trim()) }));
}

/** A piece of the restored text, and the blocks of the output that it stands for. */
interface Piece {
  text: string;
  blocks: string[];
}

/** Undefined when something that the library had moved was changed, for then its old place is wrong. */
function restoreUnits(units: Unit[], output: string[]): { pieces: Piece[]; seams: Set<number> } | undefined {
  const blocks = output.map((block) => block.trim());
  const places = new Map(
    matchInOrder(
      units.flatMap((unit) => unit.blocks),
      blocks,
    ),
  );
  const found = findUnits(units, places);
  if (units.some(({ source }, index) => !source && !found[index])) return undefined;

  const pieces: Piece[] = [];
  /** Where something new meets the source, or something is gone from between. */
  const seams = new Set<number>();
  let next = 0;
  units.forEach(({ source, blocks: own }, index) => {
    const place = found[index];
    if (place) {
      addOutput(place.from, '\n\n');
      if (source || own.length > 0) pieces.push({ text: source, blocks: own });
      next = Math.max(next, place.to);
    } else {
      seams.add(pieces.length);
      const following = found.slice(index + 1).find((other) => other && other.to > other.from);
      addOutput(following?.from ?? output.length, /\s*$/.exec(source)?.[0] || '\n');
    }
  });
  addOutput(output.length, '\n');
  return { pieces, seams };

  function addOutput(end: number, tail: string): void {
    if (end <= next) return;
    const text = output.slice(next, end).join('').trimEnd() + tail;
    seams.add(pieces.length);
    pieces.push({ text, blocks: blocks.slice(next, end) });
    next = end;
  }
}

/** Where each unit's blocks stand in the output now; undefined for those that were changed. */
function findUnits(units: Unit[], places: Map<number, number>) {
  let [block, end] = [0, 0];
  return units.map(({ blocks }) => {
    const first = blocks.length > 0 ? places.get(block) : end;
    const isWhole = first !== undefined && blocks.every((_, index) => places.get(block + index) === first + index);
    block += blocks.length;
    if (!isWhole) return undefined;
    end = first + blocks.length;
    return { from: first, to: end };
  });
}

/** Whether the library reads the pieces around every seam as it reads its own output there. */
function agreeAtSeams({ pieces, seams }: { pieces: Piece[]; seams: Set<number> }, rewrite: Rewrite): boolean {
  return [...seams].every((seam) => {
    const around = pieces.slice(Math.max(0, seam - 2), seam + 3);
    const own = around.flatMap(({ blocks }) => blocks).join('\n\n');
    return rewrite(around.map(({ text }) => text).join('')) === rewrite(own);
  });
}
