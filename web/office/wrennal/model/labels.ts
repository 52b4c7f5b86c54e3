/*
 * Works out the number or bullet in front of each list paragraph, on demand. `labelsOf` keeps one
 * `Labels` per array of blocks, which walks the paragraphs in order and hands each one once to its
 * `Counter`. A number depends on all list items before it, so asking for a late paragraph first
 * counts the earlier ones.
 */
import type { Block, Paragraph } from './blocks.ts';
import { type Cascade, cascadeOf } from './cascade.ts';
import type { Doc, ListLevel } from './document.ts';
import { numberIn } from './numbers.ts';
import { paragraphsIn } from './places.ts';

/** What stands before a list's item. */
export interface Label {
  text: string;
  level: ListLevel;
}

/** Counts the items of lists in the order in which they stand. */
class Counter {
  private readonly cascade: Cascade;
  private readonly lists: Doc['lists'];
  /** By template, as several lists may go on counting in one. */
  private readonly counts = new Map<string, (number | undefined)[]>();
  /**
   * By list and level, not by template, so each list applies its own start override once, even
   * where lists share counts.
   */
  private readonly started = new Set<string>();

  constructor(doc: Doc) {
    this.cascade = cascadeOf(doc);
    this.lists = doc.lists;
  }

  next(p: Paragraph): Label | undefined {
    const { num } = this.cascade.paragraph(p);
    if (!num?.id || num.id === '0') return undefined;
    const at = num.level ?? this.levelOfStyle(num.id, p) ?? 0;
    const [level, use] = [this.cascade.level(num.id, at), this.lists.nums[num.id]];
    if (!level || !use) return undefined;
    const counts = this.counts.get(use.template) ?? [];
    this.counts.set(use.template, counts);

    const override = use.overrides[at]?.start;
    const isFirst = !this.started.has(`${num.id}/${at}`);
    this.started.add(`${num.id}/${at}`);
    const restarts = override !== undefined && isFirst;
    const last = counts[at];
    // With an override of 5, the list's first item here gets 5 and the next 6; another list on the
    // same template without an override goes on with 7.
    counts[at] = restarts ? override : last === undefined ? level.start : last + 1;
    for (let deeper = at + 1; deeper < 9; deeper++) {
      const after = this.cascade.level(num.id, deeper)?.restart ?? deeper;
      // `restart` counts levels from 1, `at` from 0. With a restart of 1, the third level starts
      // again after an item of the first level, but not after one of the second.
      if (after !== 0 && at < after) counts[deeper] = undefined;
    }
    return { text: this.textOf(level, num.id, counts), level };
  }

  private levelOfStyle(id: string, { pPr }: Paragraph): number | undefined {
    const found = Array.from({ length: 9 }, (_, at) => this.cascade.level(id, at)).findIndex(
      (level) => level?.style !== undefined && level.style === pPr.style,
    );
    return found < 0 ? undefined : found;
  }

  private textOf(level: ListLevel, id: string, counts: readonly (number | undefined)[]): string {
    if (level.format === 'bullet') return level.text;
    return level.text.replace(/%(\d)/g, (_, digit: string) => {
      const at = Number(digit) - 1;
      const other = this.cascade.level(id, at);
      const format = level.legal && other?.format !== 'decimalZero' ? 'decimal' : other?.format;
      // A level that has no count yet shows its start value but isn't counted by this.
      return numberIn(format, counts[at] ?? other?.start ?? 1);
    });
  }
}

/** The labels of a story's list items. They are counted as far as somebody has asked. */
export class Labels {
  private readonly counter: Counter;
  private readonly ahead: Generator<Paragraph>;
  private readonly known = new Map<number, Label | undefined>();

  constructor(doc: Doc, blocks: readonly Block[]) {
    this.counter = new Counter(doc);
    const hasLists = Object.keys(doc.lists.nums).length > 0;
    this.ahead = paragraphsIn(hasLists ? blocks : []);
  }

  /** By the paragraph's key. */
  get(key: number): Label | undefined {
    // Paragraphs without a label are stored as undefined, so `has` must decide whether one was
    // reached.
    while (!this.known.has(key)) {
      const { value: p, done } = this.ahead.next();
      if (done) return undefined;
      this.known.set(p.key, this.counter.next(p));
    }
    return this.known.get(key);
  }
}

const known = new WeakMap<readonly Block[], { doc: Doc; labels: Labels }>();

/** The labels in a story or a text box. */
export function labelsOf(doc: Doc, blocks: readonly Block[]): Labels {
  const last = known.get(blocks);
  // The same blocks can get other labels when styles or lists are replaced, so both are compared
  // by identity.
  if (last && last.doc.styles === doc.styles && last.doc.lists === doc.lists) return last.labels;
  const labels = new Labels(doc, blocks);
  known.set(blocks, { doc, labels });
  return labels;
}
