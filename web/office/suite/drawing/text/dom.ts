import { edited } from '../../source/origins.ts';
import type { Paragraph, Run, RunProps } from '../model.ts';
import { endLook } from '../paint/text.ts';
import { type Paragraphs, runFrom, type TextSelection } from './changes.ts';

/** Between the elements of a text that is being edited, and its records. */

interface Leaf {
  node: Node;
  /** How many characters it stands for. */
  length: number;
  kind: 'text' | 'break' | 'whole';
}

/** A line break at the end of a paragraph only holds the last line open. */
function isFiller(br: Element, paragraph: Element): boolean {
  let node: Node | null = br;
  while (node && node !== paragraph) {
    for (let next = node.nextSibling; next; next = next.nextSibling) {
      if (next.textContent !== '' || (next instanceof Element && (next.matches('br') || next.querySelector('br'))))
        return false;
    }
    node = node.parentNode;
  }
  return true;
}

function leavesOf(paragraph: Node): Leaf[] {
  const leaves: Leaf[] = [];
  const visit = (node: Node): void => {
    if (node instanceof Text) leaves.push({ node, length: node.data.length, kind: 'text' });
    else if (node instanceof HTMLBRElement) {
      if (!(paragraph instanceof Element) || !isFiller(node, paragraph))
        leaves.push({ node, length: 1, kind: 'break' });
    } else if (node instanceof HTMLElement && node.dataset.length !== undefined) {
      leaves.push({ node, length: Number(node.dataset.length), kind: 'whole' });
    } else node.childNodes.forEach(visit);
  };
  visit(paragraph);
  return leaves;
}

/* -------------------------------------------------------------------- selection */

function placeOf(root: Element, node: Node, offset: number): [p: number, o: number] | null {
  if (!root.contains(node)) return null;
  const children = Array.from(root.childNodes);
  if (node === root) {
    const before = children[offset - 1];
    if (offset < children.length || !before) return [Math.min(offset, Math.max(0, children.length - 1)), 0];
    return [offset - 1, leavesOf(before).reduce((sum, { length }) => sum + length, 0)];
  }
  const p = children.findIndex((child) => child.contains(node));
  const paragraph = children[p];
  if (!paragraph) return null;
  const at = document.createRange();
  at.setStart(node, offset);
  let o = 0;
  for (const leaf of leavesOf(paragraph)) {
    if (leaf.node === node && leaf.kind === 'text') return [p, o + Math.min(offset, leaf.length)];
    if (leaf.node.contains(node) || at.comparePoint(leaf.node.parentNode ?? paragraph, indexOf(leaf.node)) >= 0) break;
    o += leaf.length;
  }
  return [p, o];
}

const indexOf = (node: Node): number => Array.from(node.parentNode?.childNodes ?? []).indexOf(node as ChildNode);

/** What is selected in a text; null when the selection is not, or not wholly, in it. */
export function readSelection(root: Element): TextSelection | null {
  const selection = root.ownerDocument.getSelection();
  if (!selection?.rangeCount) return null;
  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0);
  const [start, end] = [placeOf(root, startContainer, startOffset), placeOf(root, endContainer, endOffset)];
  return start && end && { p0: start[0], o0: start[1], p1: end[0], o1: end[1] };
}

function pointAt(root: Element, p: number, o: number): [node: Node, offset: number] {
  const paragraph = root.children[Math.min(p, root.children.length - 1)];
  if (!paragraph) return [root, 0];
  const leaves = leavesOf(paragraph);
  let rest = o;
  for (const [i, { node, length, kind }] of leaves.entries()) {
    // A place between two runs belongs to the first, whose look typing goes on with.
    if (kind === 'text' && rest <= length) return [node, rest];
    if (rest === 0) return [node.parentNode ?? paragraph, indexOf(node)];
    rest -= length;
    const next = leaves[i + 1];
    if (rest === 0 && next?.kind !== 'text') return [node.parentNode ?? paragraph, indexOf(node) + 1];
  }
  const filler = Array.from(paragraph.querySelectorAll('br')).at(-1);
  return filler?.parentNode ? [filler.parentNode, indexOf(filler)] : [paragraph, paragraph.childNodes.length];
}

export function showSelection(root: Element, { p0, o0, p1, o1 }: TextSelection): void {
  const selection = root.ownerDocument.getSelection();
  selection?.setBaseAndExtent(...pointAt(root, p0, o0), ...pointAt(root, p1, o1));
}

/* ------------------------------------------------------------------------- text */

/** Letters of one run, or a piece that is kept whole. */
type Piece = { key: string; old: Run | undefined; text: string; look: RunProps } | { run: Run };

/** The runs of a paragraph as the browser left them. What still says the same is the same record. */
function readRuns(element: Element, shown: Paragraphs): Run[] {
  const pieces: Piece[] = [];
  for (const { node, kind } of leavesOf(element)) {
    const last = pieces.at(-1);
    const holder = (node instanceof Element ? node : node.parentElement)?.closest<HTMLElement>('[data-run]');
    const before = last && 'key' in last ? last.key : '';
    const key: string = holder && element.contains(holder) ? (holder.dataset.run ?? '') : before;
    const [at, i] = key.split('.');
    const paragraph = shown[Number(at)];
    const record = i === 'end' ? undefined : paragraph?.runs[Number(i)];
    const look = record?.props ?? (paragraph ? endLook(paragraph) : {});
    if (kind !== 'text')
      pieces.push({ run: record && (kind === 'whole' || record.br) ? record : { text: '\n', props: look, br: true } });
    else if (last && 'key' in last && last.key === key) last.text += node.textContent;
    else pieces.push({ key, old: record?.br ? undefined : record, text: node.textContent ?? '', look });
  }
  return pieces.flatMap((piece): Run[] => {
    if ('run' in piece) return [piece.run];
    const { old, text, look } = piece;
    if (text === '') return [];
    return [old?.text === text ? old : runFrom(old, text, look)];
  });
}

/** A paragraph as the browser left it. `shown` are the records that the elements were made from. */
function readParagraph(element: Element, shown: Paragraphs): Paragraph {
  const at = element instanceof HTMLElement ? Number(element.dataset.paragraph) : 0;
  const old = shown[at] ?? shown.at(-1) ?? { props: {}, runs: [] };
  const runs = readRuns(element, shown);
  const isSame = runs.length === old.runs.length && runs.every((run, i) => run === old.runs[i]);
  if (isSame) return old;
  const endProps = runs.length === 0 && !old.endProps ? endLook(old) : undefined;
  return edited(old, { runs, ...(endProps && { endProps }) });
}

/** The text as it stands in the elements. Paragraphs that nobody touched are the same records. */
export function readText(root: Element, shown: Paragraphs): Paragraph[] {
  const used = new Set<Paragraph>();
  const paragraphs = Array.from(root.childNodes).flatMap((node): Paragraph[] => {
    if (node instanceof Element && node.matches('p,div,ul,li')) return [readParagraph(node, shown)];
    if (!node.textContent) return [];
    const loose = document.createElement('p');
    loose.append(node.cloneNode(true));
    return [readParagraph(loose, shown)];
  });
  // A paragraph that the browser doubled is a new one from its second time on.
  const own = paragraphs.map((paragraph) => {
    const record = used.has(paragraph) ? edited(paragraph, {}) : paragraph;
    used.add(record);
    return record;
  });
  return own.length > 0 ? own : [edited(shown[0] ?? { props: {}, runs: [] }, { runs: [] })];
}
