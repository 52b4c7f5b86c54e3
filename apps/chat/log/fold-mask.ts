// Decides which steps of each question are folded away, and where the lines that unfold them stand.
//
// A question is the stretch from one user message to the next. While it runs, each answer after the first folds the
// steps before it into a control under the previous answer. Once it is done, all the work before its last answer
// folds into one bar.

import type { AssistantItem, ChatItem } from '../../../web/chat/turn/items.ts';
import type { FoldBarSpec } from '../../../web/chat/view/contract.ts';
import { hasVisibleReply, isThinkOnly, roleOf, subagentRunning } from '../../../web/chat/view/runs.ts';
import { CHAT_GUIDE_IMG_RE } from '../../../web/chat/wire/compose-file.ts';

interface FoldBar extends FoldBarSpec {
  /** The question's first item, and the item up to which the bar's duration runs. */
  start: number;
  tail: number;
}

/** Each map is keyed by item index. */
export interface FoldMask {
  skip: Record<number, boolean>;
  think: Record<number, boolean>;
  bar: Record<number, FoldBar>;
  step: Record<number, FoldBarSpec>;
  host: Record<number, FoldBarSpec>;
}

export interface FoldRules {
  isOpen(key: string): boolean;
  /** Whether a streaming answer keeps its thinking in view although the steps before it are folded. */
  keepTailThink(key: string, tail: number): boolean;
  isDone(tail: number): boolean;
}

interface Entry<Item = ChatItem> {
  item: Item;
  index: number;
}

export function isAnswer(item: ChatItem): item is AssistantItem {
  return item.kind === 'assistant' && hasVisibleReply(item.content);
}

const isBlank = (item: ChatItem) => roleOf(item) === 'blank';
const joinsRun = (item: ChatItem) => roleOf(item) === 'activity' || isThinkOnly(item);

function isProcessItem(item: ChatItem): boolean {
  if (item.kind === 'confirm' || item.kind === 'clarify') return !!item.resolved;
  return ['assistant', 'tool', 'subagent', 'plan_step'].includes(item.kind);
}

function processFoldStats(entries: readonly Entry[]): Pick<FoldBarSpec, 'steps' | 'fail'> {
  const items = entries.map(({ item }) => item).filter(isProcessItem);
  const steps = items.filter((item) => (item.kind === 'assistant' ? isAnswer(item) : item.kind !== 'plan_step'));
  const failed = (item: ChatItem) =>
    item.kind === 'subagent'
      ? !subagentRunning(item.phase) && item.phase !== 'done'
      : 'ok' in item && item.ok === false;
  return { steps: Math.max(1, steps.length || items.length), fail: items.some(failed) };
}

function imageFilePath(tool: string, item: ChatItem): string {
  const isImage =
    item.kind === 'file' && item.tool === tool && CHAT_GUIDE_IMG_RE.test(item.file.name || item.file.path);
  return isImage ? item.file.path : '';
}

/** Images that were generated and then delivered once more, each followed by the call that made it. */
function generatedImages(stretch: readonly Entry[], resentImagePaths: ReadonlySet<string>): Entry[] {
  return stretch.flatMap((entry, position) => {
    if (!resentImagePaths.has(imageFilePath('llm', entry.item))) return [];
    const before = stretch.slice(0, position).findLast(({ item }) => ['tool', 'user', 'assistant'].includes(item.kind));
    return before?.item.kind === 'tool' && before.item.name === 'llm' ? [entry, before] : [entry];
  });
}

/** The index under which the chat view draws the run that holds this entry. */
function foldRowIndex(question: readonly Entry[], entry: Entry): number {
  let row = entry;
  for (const earlier of question.slice(0, question.indexOf(entry)).toReversed()) {
    if (isBlank(earlier.item)) continue;
    if (!joinsRun(entry.item) || !joinsRun(earlier.item)) break;
    row = earlier;
  }
  return row.index;
}

/** Made of a message id where there is one, so that it follows its question when paging shifts the list. */
function turnFoldKey(questionId: string, start: number): string {
  return questionId ? `u:${questionId}` : `i:${start}`;
}

export function stepFoldMask(items: readonly ChatItem[], rules: FoldRules): FoldMask {
  const mask: FoldMask = { skip: {}, think: {}, bar: {}, step: {}, host: {} };
  let question: Entry[] = [];
  let lastId = '';

  function foldGathered(): void {
    const [first] = question;
    if (first) foldQuestion(mask, question, turnFoldKey(lastId, first.index), rules);
    question = [];
  }

  items.forEach((item, index) => {
    if (item.kind === 'user') {
      foldGathered();
      lastId = item.id || lastId;
    }
    question.push({ item, index });
  });
  foldGathered();
  return mask;
}

function foldQuestion(mask: FoldMask, question: readonly Entry[], key: string, rules: FoldRules): void {
  const start = question[0]?.index ?? 0;
  const between = (from: number, to?: number) => question.slice(from - start, to === undefined ? to : to - start);
  const resentImagePaths = new Set(question.map(({ item }) => imageFilePath('send_file', item)).filter(Boolean));
  const answers = question.filter((entry): entry is Entry<AssistantItem> => isAnswer(entry.item));
  const last = answers.at(-1);

  function hide(entries: readonly Entry[], answer?: Entry<AssistantItem>): void {
    for (const { index } of entries) mask.skip[index] = true;
    if (answer && hasVisibleReply(answer.item.thinking)) mask.think[answer.index] = true;
  }

  function placeGenBar(images: readonly Entry[], barKey: string, tail: number): void {
    const anchor = images.find(({ item }) => joinsRun(item)) ?? images[0];
    if (!anchor) return;
    const row = foldRowIndex(question, anchor);
    const open = rules.isOpen(barKey);
    mask.bar[row] = { key: barKey, open, ...processFoldStats(images), start, tail };
    if (open) return;
    hide(images);
    mask.skip[row] = true;
  }

  function placeOuterBar(tail: Entry<AssistantItem>): FoldBar | undefined {
    const work = question.filter(({ item, index }) =>
      index < tail.index ? isProcessItem(item) : item.kind === 'plan_step',
    );
    const folded = [...new Set([...work, ...generatedImages(between(start, tail.index), resentImagePaths)])];
    // Blank replies are not drawn, so a bar for them alone would unfold nothing.
    const drawn = folded.filter(({ item }) => !isBlank(item)).map(({ index }) => index);
    if (drawn.length === 0) return undefined;
    const bar = { key, open: rules.isOpen(key), ...processFoldStats(folded), start, tail: tail.index };
    mask.bar[Math.min(...drawn)] = bar;
    if (!bar.open) hide(folded, tail);
    return bar;
  }

  function foldSegment(answer: Entry<AssistantItem>, previous: Entry | undefined, hasOuterBar: boolean): void {
    const segment = between(previous ? previous.index + 1 : start, answer.index);
    const images = generatedImages(segment, resentImagePaths);
    const segmentKey = `${key}:${answer.item.id || answer.index}`;
    if (!previous) return hasOuterBar ? undefined : placeGenBar(images, segmentKey, answer.index);

    const work = segment.filter(({ item }) => isProcessItem(item) && item.kind !== 'plan_step');
    const folded = [...new Set([...work, ...images])];
    if (folded.every(({ item }) => isBlank(item))) return;
    const open = rules.isOpen(segmentKey);
    mask.host[previous.index] = { key: segmentKey, open, ...processFoldStats(folded) };
    const keepsThinking = answer.item.streaming && rules.keepTailThink(segmentKey, answer.index);
    if (!open) hide(folded, keepsThinking ? undefined : answer);
  }

  const outerBar = last && rules.isDone(last.index) ? placeOuterBar(last) : undefined;
  if (!outerBar || outerBar.open) answers.forEach((answer, n) => foldSegment(answer, answers[n - 1], !!outerBar));
  const trailing = generatedImages(between(last ? last.index + 1 : start), resentImagePaths);
  placeGenBar(trailing, `${key}:tail`, start + question.length - 1);
}
