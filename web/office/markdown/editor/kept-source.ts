import { lexer, type Token } from 'marked';
import { FRONT_MATTER } from '../leading-rule.ts';
import { applyEdits } from './apply-edits.ts';
import { matchInOrder } from './match-in-order.ts';

// The editor library writes the whole document anew, in its own style: it joins lines, moves definitions to the end and
// drops what it doesn't know. A reader of the file's history should see only what its author changed, so every block
// that the library still writes as it did at first goes back into the file as it stood there, and a block that was
// changed gets the same edits.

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
      units ??= alignUnits(cut(source.replaceAll('\r\n', '\n')), written);
      const text = restoreText(units, cut(output), written.definitions, rewrite) ?? output;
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
const NEXT_DEFINITION = /(?<=\n)(?= {0,3}\[[^\]\n]+\]:)/;

function cut(markdown: string): Cut {
  const [properties] = FRONT_MATTER.exec(markdown) ?? [];
  const blocks = properties ? [properties] : [];
  for (const token of lexer(markdown.slice(properties?.length))) {
    if (blocks.length > 0 && goesOn(token, blocks.at(-1))) blocks[blocks.length - 1] += token.raw;
    else if (token.type === 'paragraph' && labelOf(token.raw)) blocks.push(...cutDefinitions(token.raw));
    else blocks.push(token.raw);
  }
  const definitions = new Map<string, string>();
  for (const block of blocks) {
    const label = labelOf(block);
    if (label) definitions.set(label, bare(block));
  }
  return { blocks, definitions };
}

/** What is indented below a footnote belongs to it. */
function goesOn({ type, codeBlockStyle }: Token & { codeBlockStyle?: string }, block = ''): boolean {
  return type === 'space' || (codeBlockStyle === 'indented' && /^ {0,3}\[\^/.test(block));
}

/** Definitions one below the other. One whose address has a space, as the library may write it, ends with its line. */
function cutDefinitions(paragraph: string): string[] {
  return paragraph.split(NEXT_DEFINITION).flatMap((text) => {
    const end = /^ {0,3}\[\^/.test(text) ? 0 : text.indexOf('\n') + 1;
    return end > 0 && end < text.length ? [text.slice(0, end), text.slice(end)] : [text];
  });
}

function labelOf(block: string): string | undefined {
  return DEFINITION.exec(block)?.[1]?.toLowerCase();
}

/** A footnote goes on until the next blank line. */
function joinDefinitions(definitions: Map<string, string>): string {
  const hasFootnotes = [...definitions.keys()].some((label) => label.startsWith('^'));
  return [...definitions.values()].join(hasFootnotes ? '\n\n' : '\n');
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

/** So often may source that reads otherwise beside a change make way for what the library wrote. */
const ROUNDS = 8;

function restoreText(units: Unit[], now: Cut, first: Map<string, string>, rewrite: Rewrite): string | undefined {
  // Only the library knows what belongs together, such as a line that goes on with the paragraph above it.
  const definitions = joinDefinitions(now.definitions);
  const read = (piece: string) => rewrite(`${piece}\n\n${definitions}`);
  const givenUp = new Set<Unit>();
  for (let round = 0; round < ROUNDS; round++) {
    const restored = restoreUnits(units, now, { first, read, givenUp });
    const misread = misreadPieces(restored, read);
    if (misread.length === 0) return restored.pieces.map(({ text }) => text).join('');
    const known = givenUp.size;
    for (const { unit } of misread) if (unit) givenUp.add(unit);
    if (givenUp.size === known) return undefined;
  }
  return undefined;
}

/** A piece of the restored text, the blocks of the output that it stands for, and the unit that it takes source from. */
interface Piece {
  text: string;
  blocks: string[];
  unit?: Unit;
}

interface Restored {
  pieces: Piece[];
  /** Where something new meets the source, or something is gone from between. */
  seams: Set<number>;
}

interface RestoreOptions {
  /** The definitions as the library wrote them first. */
  first: Map<string, string>;
  read: Rewrite;
  givenUp: Set<Unit>;
}

function restoreUnits(units: Unit[], now: Cut, { first, read, givenUp }: RestoreOptions): Restored {
  const output = now.blocks.filter((block) => !labelOf(block));
  const blocks = output.map(bare);
  const places = new Map(
    matchInOrder(
      units.flatMap((unit) => unit.blocks),
      blocks,
    ),
  );
  const found = findUnits(units, places, givenUp);
  const changed = placeChanges(units, found, output.length);
  const definitions = new Map(now.definitions);
  const pieces: Piece[] = [];
  const seams = new Set<number>();
  let next = 0;
  units.forEach((unit, index) => {
    const { source, label } = unit;
    const place = found[index];
    if (label !== undefined) {
      // Of two with one label the library writes the first, and none without an address, as of a comment: [//]: <> (so)
      const definition = now.definitions.get(label);
      const isFirst = definitions.delete(label);
      if (definition === undefined && first.has(label)) return;
      const isKept = !isFirst || definition === first.get(label);
      pieces.push({ text: isKept ? source : definition + tailOf(source), blocks: [] });
    } else if (place) {
      addOutput(place.from, { tail: '\n\n', lead: blankLineAfter(pieces.at(-1)?.text) });
      pieces.push({ text: source, blocks: unit.blocks, unit });
      next = Math.max(next, place.to);
    } else {
      seams.add(pieces.length);
      addOutput(changed.get(unit) ?? next, { tail: tailOf(source) || '\n', unit });
    }
  });
  addOutput(output.length, { tail: '\n', lead: blankLineAfter(pieces.at(-1)?.text) });
  if (definitions.size > 0) pieces.push({ text: `\n${joinDefinitions(definitions)}\n`, blocks: [] });
  return { pieces, seams };

  /** `unit` is what became the output up to `end`. */
  function addOutput(end: number, { tail, lead = '', unit }: { tail: string; lead?: string; unit?: Unit }): void {
    if (end <= next) return;
    const written = output.slice(next, end).join('');
    const text = written.slice(0, written.length - tailOf(written).length);
    const edited = unit && !givenUp.has(unit) ? editedSource(unit, text, read) : undefined;
    seams.add(pieces.length);
    pieces.push({ text: lead + (edited ?? text) + tail, blocks: blocks.slice(next, end), ...(edited && { unit }) });
    next = end;
  }
}

interface Place {
  from: number;
  to: number;
}

/** Where each unit's blocks stand in the output now; undefined for those that were changed. */
function findUnits(units: Unit[], places: Map<number, number>, givenUp: Set<Unit>): (Place | undefined)[] {
  let [block, end] = [0, 0];
  return units.map((unit) => {
    const { blocks } = unit;
    const first = blocks.length > 0 ? places.get(block) : end;
    const isWhole = first !== undefined && blocks.every((_, index) => places.get(block + index) === first + index);
    block += blocks.length;
    if (!isWhole || givenUp.has(unit)) return undefined;
    end = first + blocks.length;
    return { from: first, to: end };
  });
}

/** Where the output of each changed unit ends: neighbours share it by their sizes, or all of it is the first one's. */
function placeChanges(units: Unit[], found: (Place | undefined)[], length: number): Map<Unit, number> {
  const ends = new Map<Unit, number>();
  let changed: Unit[] = [];
  let start = 0;
  const settle = (end: number) => {
    const isEven = changed.reduce((sum, { blocks }) => sum + blocks.length, 0) === end - start;
    for (const unit of changed) {
      start = isEven ? start + unit.blocks.length : end;
      ends.set(unit, start);
    }
    changed = [];
  };
  units.forEach((unit, index) => {
    const place = found[index];
    if (unit.label !== undefined) return;
    if (!place) changed.push(unit);
    else if (place.to > place.from) {
      settle(place.from);
      start = place.to;
    }
  });
  settle(length);
  return ends;
}

/** The unit's source with the edits that its output got, if the library then reads it as what it has written. */
function editedSource({ source, blocks }: Unit, text: string, read: Rewrite): string | undefined {
  const edits = applyEdits(bare(source), blocks.join('\n\n'), text);
  // The first line's own indentation, without which the items of a list would stand below the first one.
  const edited = edits && (/^[ \t]*(?=\S)/m.exec(source)?.[0] ?? '') + edits;
  return edited && read(edited) === read(text) ? edited : undefined;
}

/** The pieces around those seams where the library reads them otherwise than its own output. */
function misreadPieces({ pieces, seams }: Restored, read: Rewrite): Piece[] {
  return [...seams].flatMap((seam) => {
    // All definitions follow after the piece, wherever they stand.
    const around = pieces.slice(Math.max(0, seam - 2), seam + 3).filter(({ text }) => !labelOf(text));
    const own = around.flatMap(({ blocks }) => blocks).join('\n\n');
    return read(around.map(({ text }) => text).join('')) === read(own) ? [] : around;
  });
}
