import { type Item, newKey, type Paragraph } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { changeParagraph, placeOf, type Point, replaceBlocks } from '../model/places.ts';
import type { RunProps } from '../model/props.ts';
import { paragraphsBetween, plen, sliceRuns, splitRuns } from '../model/text.ts';
import { editedFrom } from '../../suite/source/origins.ts';

/** The stretches of paragraphs that lie between two places. */
export function stretches(doc: Doc, from: Point, to: Point): { p: Paragraph; start: number; end: number }[] {
  return paragraphsBetween(doc, from.key, to.key).map((p) => ({
    p,
    start: p.key === from.key ? from.o : 0,
    end: p.key === to.key ? to.o : plen(p),
  }));
}

/** Settings with others on top. One without a value is taken away. */
export function changedProps<Props extends object>(old: Props, changes: Partial<Props>): Props {
  const props = Object.fromEntries(Object.entries({ ...old, ...changes }).filter(([, value]) => value !== undefined));
  return editedFrom(props as Props, old);
}

/** The document with other settings for the text between two places. */
export function formatText(doc: Doc, from: Point, to: Point, changes: Partial<RunProps>): Doc {
  const made = new Map<RunProps, RunProps>();
  const format = (item: Item): Item => {
    const rPr = made.get(item.rPr) ?? changedProps(item.rPr, changes);
    made.set(item.rPr, rPr);
    return editedFrom({ ...item, rPr }, item);
  };
  return stretches(doc, from, to).reduce(
    (now, { p, start, end }) =>
      changeParagraph(now, p.key, (old) => {
        const [before, rest] = splitRuns(old.runs, start, { marks: 'after' });
        const [inside, after] = splitRuns(rest, end - start);
        return { ...old, runs: [...before, ...inside.map(format), ...after] };
      }),
    doc,
  );
}

/** The document with other text between two places of one list of blocks. Line feeds end paragraphs. */
export function replaceText(doc: Doc, from: Point, to: Point, text: string): { doc: Doc; end: Point } {
  const found = stretches(doc, from, to);
  const [first, last] = [found[0], found.at(-1)];
  const [start, stop] = [placeOf(doc, from.key), placeOf(doc, to.key)];
  const isOneList = start && stop && JSON.stringify(start.path) === JSON.stringify(stop.path);
  if (!first || !last || !isOneList) return { doc, end: from };
  const replaced = found.flatMap(({ p, start: begin, end }) => sliceRuns(p.runs, begin, end));
  const model = replaced.find(({ t }) => t === 'text') ?? first.p.runs.find(({ t }) => t === 'text');
  const rPr = model?.rPr ?? first.p.pPr.rPr ?? {};
  const lines = text.split(/\r?\n/);
  const [before] = splitRuns(first.p.runs, from.o);
  const [, after] = splitRuns(last.p.runs, to.o, { marks: 'after' });
  const paragraphs = lines.map((line, i): Paragraph => {
    const isLast = i === lines.length - 1;
    const own: Item[] = line ? [{ t: 'text', text: line, rPr }] : [];
    const runs = [...(i === 0 ? before : []), ...own, ...(isLast ? after : [])];
    const key = i === 0 ? first.p.key : newKey();
    return editedFrom({ ...first.p, key, runs }, first.p);
  });
  const end = paragraphs.at(-1);
  const length = (lines.length === 1 ? from.o : 0) + (lines.at(-1)?.length ?? 0);
  return {
    doc: replaceBlocks(doc, start, stop.i - start.i + 1, paragraphs),
    end: { key: end?.key ?? from.key, o: length },
  };
}
