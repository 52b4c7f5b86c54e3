import type { DrawingObject } from '../../suite/drawing/model.ts';
import { editedFrom } from '../../suite/source/origins.ts';
import type { Block, Container, Paragraph, TextBox } from './blocks.ts';
import type { Doc } from './document.ts';
import { mayHold } from './unread.ts';

/** A place in the text: a paragraph, by its key, and the characters before it. */
export interface Point {
  key: number;
  o: number;
}

/** From where the selection began, to where it went. */
export interface Selection {
  a: Point;
  f: Point;
}

/** The steps from a document to one of its records. */
export type Path = readonly (string | number)[];

/** Where a block stands: the way to the list that holds it, and its number there. */
export interface Place {
  path: Path;
  i: number;
}

/* ---------------------------------------------------------------- changing */

type Fields = Record<string | number, unknown>;

/** A copy of `record` in which what `path` leads to is another. All that lies beside the path stays the same. */
export function changeAt<T extends object>(record: T, path: Path, change: (old: unknown) => unknown): T {
  const [step, ...rest] = path;
  if (step === undefined) return change(record) as T;
  const old = (record as Fields)[step];
  const value = rest.length === 0 ? change(old) : changeAt(old as object, rest, change);
  if (value === old) return record;
  if (Array.isArray(record)) return record.with(step as number, value) as T;
  return editedFrom({ ...record, [step]: value }, record);
}

/** The document with other blocks in place of `count` ones from `i` on. */
export function replaceBlocks(doc: Doc, { path, i }: Place, count: number, blocks: readonly Block[]): Doc {
  return changeAt(doc, path, (old) => {
    const list = old as readonly Block[];
    const [only, ...others] = blocks;
    const known = indexes.get(list);
    if (count === 1 && only?.t === 'p' && others.length === 0 && list[i]?.key === only.key) {
      const changed = list.with(i, only);
      // Typing leaves every block where it was.
      if (known && !hasBoxes(only) && !hasBoxes(list[i])) indexes.set(changed, known);
      return changed;
    }
    return list.toSpliced(i, count, ...blocks);
  });
}

/** The document with one paragraph changed. `change` need not link the new record to the old one. */
export function changeParagraph(doc: Doc, key: number, change: (old: Paragraph) => Paragraph): Doc {
  const place = placeOf(doc, key);
  const old = place && blockAt(doc, place);
  if (!place || old?.t !== 'p') return doc;
  const changed = change(old);
  return changed === old ? doc : replaceBlocks(doc, place, 1, [editedFrom({ ...changed, key }, old)]);
}

/* ----------------------------------------------------------------- finding */

/** Of each block in a list and below it, the number of the one in the list. */
const indexes = new WeakMap<readonly Block[], ReadonlyMap<number, number>>();

const hasBoxes = (block: Block | undefined): boolean => block !== undefined && containersIn(block).length > 0;

function* boxesOf(object: DrawingObject, path: Path): Generator<{ path: Path; container: TextBox }> {
  if (object.kind === 'shape' && object.content) {
    yield { path: [...path, 'content'], container: object.content as TextBox };
  }
  if (object.kind !== 'group') return;
  for (const [i, item] of object.items.entries()) yield* boxesOf(item, [...path, 'items', i]);
}

/** The cells of a table and the text boxes of a paragraph, with the way to each from the block. */
export function containersIn(block: Block): { path: Path; container: Container }[] {
  if (block.t === 'tbl') {
    return block.rows.flatMap(({ cells }, row) =>
      cells.map((container, cell) => ({ path: ['rows', row, 'cells', cell], container })),
    );
  }
  if (block.t !== 'p' || !mayHold(block, 'txbxContent')) return [];
  return block.runs.flatMap((item, i) =>
    item.t === 'drawing' ? Array.from(boxesOf(item.object, ['runs', i, 'object'])) : [],
  );
}

function indexOf(blocks: readonly Block[]): ReadonlyMap<number, number> {
  const known = indexes.get(blocks);
  if (known) return known;
  const index = new Map<number, number>();
  for (const [i, block] of blocks.entries()) {
    index.set(block.key, i);
    for (const { container } of containersIn(block))
      for (const key of indexOf(container.blocks).keys()) index.set(key, i);
  }
  indexes.set(blocks, index);
  return index;
}

function placeIn(blocks: readonly Block[], path: Path, key: number): Place | undefined {
  const i = indexOf(blocks).get(key);
  const block = i === undefined ? undefined : blocks[i];
  if (i === undefined || !block) return undefined;
  if (block.key === key) return { path, i };
  const inner = containersIn(block).find(({ container }) => indexOf(container.blocks).has(key));
  return inner && placeIn(inner.container.blocks, [...path, i, ...inner.path, 'blocks'], key);
}

/** Where a block stands now, by its key. */
export function placeOf(doc: Doc, key: number): Place | undefined {
  const main = placeIn(doc.main.blocks, ['main', 'blocks'], key);
  if (main) return main;
  for (const [id, { blocks }] of Object.entries(doc.stories)) {
    if (indexOf(blocks).has(key)) return placeIn(blocks, ['stories', id, 'blocks'], key);
  }
  return undefined;
}

/** The record that a path leads to. */
export function recordAt(doc: Doc, path: Path): unknown {
  return path.reduce<unknown>((record, step) => (record as Fields | undefined)?.[step], doc);
}

export const blocksAt = (doc: Doc, path: Path): readonly Block[] => (recordAt(doc, path) ?? []) as readonly Block[];

export const blockAt = (doc: Doc, { path, i }: Place): Block | undefined => blocksAt(doc, path)[i];

export function paragraphOf(doc: Doc, key: number): Paragraph | undefined {
  const place = placeOf(doc, key);
  const block = place && blockAt(doc, place);
  return block?.t === 'p' ? block : undefined;
}

/** Every paragraph, with those in tables; text boxes follow the paragraph that holds them when `boxes` is set. */
export function* paragraphsIn(blocks: readonly Block[], { boxes = false } = {}): Generator<Paragraph> {
  for (const block of blocks) {
    if (block.t === 'p') yield block;
    if (block.t === 'p' && !boxes) continue;
    for (const { container } of containersIn(block)) yield* paragraphsIn(container.blocks, { boxes });
  }
}

/** Sorts places by where they stand: before (negative), at (0) or after (positive). Undefined in different stories. */
export function compare(doc: Doc, a: Point, b: Point): number | undefined {
  if (a.key === b.key) return a.o - b.o;
  const [first, second] = [placeOf(doc, a.key), placeOf(doc, b.key)];
  if (!first || !second) return undefined;
  const [one, other] = [
    [...first.path, first.i],
    [...second.path, second.i],
  ];
  const at = one.findIndex((step, i) => step !== other[i]);
  const [x, y] = [one[at], other[at]];
  if (at < 0) return -1;
  return typeof x === 'number' && typeof y === 'number' ? x - y : at >= other.length ? 1 : undefined;
}
