import { equal } from '../../core/data.ts';
import { basisPlaceOf, edited, originOf } from '../../source/origins.ts';
import type { Paragraph, ParagraphProps, Run, RunProps } from '../model.ts';

/** Steps from one text to the next. Paragraphs and runs that stay as they were are the same records. */

/** From a place to a later one: the number of the paragraph, and of the character in it. */
export interface TextSelection {
  p0: number;
  o0: number;
  p1: number;
  o1: number;
}

export type Paragraphs = readonly Paragraph[];

export const caretAt = (p: number, o: number): TextSelection => ({ p0: p, o0: o, p1: p, o1: o });
export const isCaret = ({ p0, o0, p1, o1 }: TextSelection): boolean => p0 === p1 && o0 === o1;

export const paragraphText = ({ runs }: Paragraph): string => runs.map(({ text }) => text).join('');
export const paragraphLength = ({ runs }: Paragraph): number => runs.reduce((sum, { text }) => sum + text.length, 0);

export function wholeText(paragraphs: Paragraphs): TextSelection {
  const last = paragraphs.at(-1);
  return { p0: 0, o0: 0, p1: Math.max(0, paragraphs.length - 1), o1: last ? paragraphLength(last) : 0 };
}

/** Fields and other pieces that are kept whole are taken or left whole. */
const isWhole = ({ field, kept, br }: Run): boolean => field !== undefined || Boolean(kept) || Boolean(br);

/** The runs of a paragraph between two of its characters. */
export function sliceRuns(runs: readonly Run[], from: number, to = Infinity): Run[] {
  let at = 0;
  return runs.flatMap((run): Run[] => {
    const start = at;
    at += run.text.length;
    if (at <= from || start >= to) return run.text === '' && start > from && start < to ? [run] : [];
    if (isWhole(run) || (start >= from && at <= to)) return [run];
    return [edited(run, { text: run.text.slice(Math.max(0, from - start), to - start) })];
  });
}

/** How text looks that is typed after a character. */
export function propsAt({ runs, endProps }: Paragraph, o: number): RunProps {
  let at = 0;
  for (const run of runs) {
    at += run.text.length;
    if (at >= o && !run.br) return typedProps(run.props);
  }
  return typedProps(endProps ?? runs.at(-1)?.props ?? {});
}

/** A link ends where it ends. */
function typedProps({ link: _, hover: __, ...props }: RunProps): RunProps {
  return props;
}

export function selectedText(paragraphs: Paragraphs, { p0, o0, p1, o1 }: TextSelection): string {
  return paragraphs
    .slice(p0, p1 + 1)
    .map((paragraph, i) => paragraphText(paragraph).slice(i === 0 ? o0 : 0, i === p1 - p0 ? o1 : undefined))
    .join('\n');
}

export interface Changed {
  paragraphs: Paragraph[];
  selection: TextSelection;
}

/** Joins neighbours that look the same and are not of two runs of the file, so that edits leave no splinters behind. */
function joinRuns(runs: readonly Run[]): Run[] {
  const joined: Run[] = [];
  for (const run of runs) {
    const last = joined.at(-1);
    const [before, after] = [last && basisPlaceOf(last), basisPlaceOf(run)];
    const isOne = !before || !after || (before === after && !(last && originOf(last) && originOf(run)));
    if (last && isOne && !isWhole(last) && !isWhole(run) && equal(last.props, run.props)) {
      joined[joined.length - 1] = edited(before ? last : run, { text: last.text + run.text });
    } else joined.push(run);
  }
  return joined;
}

/** Keeps an emptied paragraph's look, so that what is typed next has it too. */
function withRuns(paragraph: Paragraph, runs: Run[]): Paragraph {
  const { endProps } = paragraph;
  const look = runs.length === 0 && !endProps ? typedProps(paragraph.runs.at(-1)?.props ?? {}) : undefined;
  return edited(paragraph, { runs: joinRuns(runs), ...(look && { endProps: look }) });
}

/** Puts text in the place of what is selected. Each line of it becomes a paragraph. */
export function replaceText(paragraphs: Paragraphs, selection: TextSelection, text: string, props?: RunProps): Changed {
  const { p0, o0, p1, o1 } = selection;
  const [first, last] = [paragraphs[p0], paragraphs[p1]];
  if (!first || !last) return { paragraphs: [...paragraphs], selection };
  const look = props ?? propsAt(first, isCaret(selection) ? o0 : o0 + 1);
  const [before, after] = [sliceRuns(first.runs, 0, o0), sliceRuns(last.runs, o1)];
  const lines = text.split('\n');
  const made = lines.map((line, i) => {
    const typed: Run[] = line === '' ? [] : [{ text: line, props: look }];
    return withRuns(first, [...(i === 0 ? before : []), ...typed, ...(i === lines.length - 1 ? after : [])]);
  });
  const o = (lines.length === 1 ? o0 : 0) + (lines.at(-1)?.length ?? 0);
  return { paragraphs: paragraphs.toSpliced(p0, p1 - p0 + 1, ...made), selection: caretAt(p0 + lines.length - 1, o) };
}

/** Puts another wording in the place of the selected one. Where each paragraph has its line in it, it keeps level and look. */
export function rewordText(paragraphs: Paragraphs, selection: TextSelection, text: string): Changed {
  const { p0, o0, p1, o1 } = selection;
  const written = paragraphs.flatMap((paragraph, p): TextSelection[] => {
    const own = { p0: p, o0: p === p0 ? o0 : 0, p1: p, o1: p === p1 ? o1 : paragraphLength(paragraph) };
    return p >= p0 && p <= p1 && selectedText(paragraphs, own).trim() ? [own] : [];
  });
  const lines = text.split(/\r?\n/).filter((line) => line.trim());
  if (written.length < 2 || written.length !== lines.length) return replaceText(paragraphs, selection, text);
  return written.reduce<Changed>((changed, own, i) => replaceText(changed.paragraphs, own, lines[i] ?? ''), {
    paragraphs: [...paragraphs],
    selection,
  });
}

/** Goes on in a new line of the same paragraph. */
export function breakLine(paragraphs: Paragraphs, selection: TextSelection): Changed {
  const cleared = replaceText(paragraphs, selection, '');
  const { p0, o0 } = cleared.selection;
  const paragraph = cleared.paragraphs[p0];
  if (!paragraph) return cleared;
  const { runs } = paragraph;
  const line: Run = { text: '\n', props: propsAt(paragraph, o0), br: true };
  const broken = edited(paragraph, { runs: [...sliceRuns(runs, 0, o0), line, ...sliceRuns(runs, o0)] });
  return { paragraphs: cleared.paragraphs.with(p0, broken), selection: caretAt(p0, o0 + 1) };
}

/** Changes the look of the selected text; undefined takes a property away. */
export function formatText(
  paragraphs: Paragraphs,
  { p0, o0, p1, o1 }: TextSelection,
  change: Partial<RunProps>,
): Paragraph[] {
  const styled = (props: RunProps): RunProps => ({ ...props, ...change });
  return paragraphs.map((paragraph, p) => {
    if (p < p0 || p > p1) return paragraph;
    const [from, to] = [p === p0 ? o0 : 0, p === p1 ? o1 : Infinity];
    const { runs, endProps } = paragraph;
    const inside = sliceRuns(runs, from, to).map((run) => edited(run, { props: styled(run.props) }));
    const all = to >= paragraphLength(paragraph) && (from === 0 || p > p0);
    return edited(paragraph, {
      runs: joinRuns([...sliceRuns(runs, 0, from), ...inside, ...(to === Infinity ? [] : sliceRuns(runs, to))]),
      ...(all && { endProps: styled(endProps ?? runs.at(-1)?.props ?? {}) }),
    });
  });
}

export function formatParagraphs(
  paragraphs: Paragraphs,
  { p0, p1 }: TextSelection,
  change: (props: ParagraphProps) => Partial<ParagraphProps>,
): Paragraph[] {
  return paragraphs.map((paragraph, p) =>
    p < p0 || p > p1 ? paragraph : edited(paragraph, { props: { ...paragraph.props, ...change(paragraph.props) } }),
  );
}

/** The runs in a selection; for a caret, the one that typing goes on with. */
export function selectedRuns(paragraphs: Paragraphs, selection: TextSelection): { props: RunProps; p: number }[] {
  const { p0, o0, p1, o1 } = selection;
  const first = paragraphs[p0];
  if (isCaret(selection)) return first ? [{ props: propsAt(first, o0), p: p0 }] : [];
  return paragraphs.slice(p0, p1 + 1).flatMap((paragraph, i) => {
    const runs = sliceRuns(paragraph.runs, i === 0 ? o0 : 0, i === p1 - p0 ? o1 : Infinity);
    return runs.filter(({ br }) => !br).map(({ props }) => ({ props, p: p0 + i }));
  });
}

/** A run that says more or less than an old one, with the old one's place in the file. */
export const runFrom = (old: Run | undefined, text: string, props: RunProps): Run =>
  old ? edited(old, { text }) : { text, props };
