import { lexer } from 'marked';
import { matchInOrder } from './match-in-order.ts';

// The editor library writes the whole document anew, in its own style: it joins lines, moves definitions to the end and
// drops what it doesn't know. A reader of the file's history should see only what its author changed, so every block
// that the library still writes as it did at first goes back into the file as it stood there.

/** A piece of the source and what the library made of it. */
interface Unit {
  source: string;
  blocks: string[];
  /** Of the address of a link, or of a footnote, which the library writes at the end. */
  label?: string;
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
  const written = cut(first);

  return {
    restore(output) {
      if (output === first) last = { output, text: source };
      if (output === last.output) return last.text;
      units ??= alignUnits(cut(source), written);
      const now = cut(output);
      const restored = restoreUnits(units, now, written.definitions);
      // Only the library knows what belongs together, such as a line that goes on with the paragraph above it.
      const definitions = [...now.definitions.values()].join('\n');
      const fits = agreeAtSeams(restored, (piece) => rewrite(`${piece}\n\n${definitions}`));
      const text = fits ? restored.pieces.map((piece) => piece.text).join('') : output;
      last = { output, text: text.replaceAll('\n', lineEnd) };
      return last.text;
    },
  };
}

interface Cut {
  /** With the blank lines after them. */
  blocks: string[];
  /** By their labels. The library moves them at its own times. */
  definitions: Map<string, string>;
}

const DEFINITION = /^ {0,3}\[([^\]\n]+)\]:/;

function cut(markdown: string): Cut {
  const blocks: string[] = [];
  for (const { type, raw } of lexer(markdown)) {
    if (type === 'space' && blocks.length > 0) blocks[blocks.length - 1] += raw;
    else blocks.push(raw);
  }
  const definitions = new Map<string, string>();
  for (const block of blocks) {
    const label = labelOf(block);
    if (label) definitions.set(label, bare(block));
  }
  return { blocks, definitions };
}

function labelOf(block: string): string | undefined {
  return DEFINITION.exec(block)?.[1]?.toLowerCase();
}

/** A no-break space is text: it holds a blank line that is to stay. */
function bare(block: string): string {
  return block.replace(/^[ \t\n]+|[ \t\n]+$/g, '');
}

const tailOf = (block: string) => /[ \t\n]*$/.exec(block)?.[0] ?? '';

/** What a new block needs before it, so that it doesn't go on with the text there. */
function blankLineAfter(text = ''): string {
  const lineEnds = tailOf(text).split('\n').length - 1;
  return text && '\n\n'.slice(lineEnds);
}

/** What a block says, however it is written. */
function essence(block: string): string {
  return block.replace(/[^\p{L}\p{N}]+/gu, '') || bare(block);
}

function alignUnits({ blocks: source }: Cut, written: Cut): Unit[] {
  const blocks = written.blocks.filter((block) => !labelOf(block));
  const pairs = matchInOrder(
    source.map((block, index) => (labelOf(block) ? `definition ${index}` : essence(block))),
    blocks.map(essence),
  );
  const units: Unit[] = [];
  let [from, start] = [0, 0];
  for (const [a, b] of [...pairs, [source.length, blocks.length] as const]) {
    units.push(...unmatched(source.slice(from, a), blocks.slice(start, b)));
    if (a < source.length) units.push({ source: source[a] ?? '', blocks: [bare(blocks[b] ?? '')] });
    from = a + 1;
    start = b + 1;
  }
  return units;
}

/** What lies between two matches: definitions each by itself, and the rest with what became of it. */
function unmatched(source: string[], blocks: string[]): Unit[] {
  const units: Unit[] = [];
  let left = blocks.map(bare);
  for (const block of source) {
    const label = labelOf(block);
    const last = units.at(-1);
    if (label) {
      units.push({ source: block, blocks: [], label });
    } else if (last && !last.label) {
      last.source += block;
    } else {
      units.push({ source: block, blocks: left });
      left = [];
    }
  }
  return left.length > 0 ? [...units, { source: '', blocks: left }] : units;
}

/** A piece of the restored text, and the blocks of the output that it stands for. */
interface Piece {
  text: string;
  blocks: string[];
}

interface Restored {
  pieces: Piece[];
  /** Where something new meets the source, or something is gone from between. */
  seams: Set<number>;
}

function restoreUnits(units: Unit[], now: Cut, first: Map<string, string>): Restored {
  const output = now.blocks.filter((block) => !labelOf(block));
  const blocks = output.map(bare);
  const places = new Map(
    matchInOrder(
      units.flatMap((unit) => unit.blocks),
      blocks,
    ),
  );
  const found = findUnits(units, places);
  const definitions = new Map(now.definitions);
  const pieces: Piece[] = [];
  const seams = new Set<number>();
  let next = 0;
  units.forEach(({ source, blocks: own, label }, index) => {
    const place = found[index];
    if (label !== undefined) {
      const definition = definitions.get(label);
      definitions.delete(label);
      if (definition === undefined) return;
      pieces.push({ text: definition === first.get(label) ? source : definition + tailOf(source), blocks: [] });
    } else if (place) {
      addOutput(place.from, '\n\n', blankLineAfter(pieces.at(-1)?.text));
      pieces.push({ text: source, blocks: own });
      next = Math.max(next, place.to);
    } else {
      seams.add(pieces.length);
      const following = found.slice(index + 1).find((other) => other && other.to > other.from);
      addOutput(following?.from ?? output.length, tailOf(source) || '\n');
    }
  });
  addOutput(output.length, '\n', blankLineAfter(pieces.at(-1)?.text));
  if (definitions.size > 0) pieces.push({ text: `\n${[...definitions.values()].join('\n')}\n`, blocks: [] });
  return { pieces, seams };

  function addOutput(end: number, tail: string, lead = ''): void {
    if (end <= next) return;
    const text = output.slice(next, end).join('');
    seams.add(pieces.length);
    const trimmed = text.slice(0, text.length - tailOf(text).length);
    pieces.push({ text: lead + trimmed + tail, blocks: blocks.slice(next, end) });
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
function agreeAtSeams({ pieces, seams }: Restored, rewrite: Rewrite): boolean {
  return [...seams].every((seam) => {
    // All definitions follow after the piece, wherever they stand.
    const around = pieces.slice(Math.max(0, seam - 2), seam + 3).filter(({ text }) => !labelOf(text));
    const own = around.flatMap(({ blocks }) => blocks).join('\n\n');
    return rewrite(around.map(({ text }) => text).join('')) === rewrite(own);
  });
}
