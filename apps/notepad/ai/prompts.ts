// What the panel asks of the agent.

import { fenceFor } from './answer-text.ts';

export type ActionKind = 'continue' | 'polish' | 'rewrite' | 'summarize' | 'translate';
export type RewriteStyle = 'concise' | 'formal' | 'casual';

/** The most of a document that goes along, and of a selection. */
export const MAX_CTX = 12_000;
export const MAX_SELECTION = 4000;

const INTRO = 'You are helping edit a notepad document in VovazoRE.';

/**
 * The note comes on top of the limit, so the result is a little longer than limit. A text of
 * 12,500 characters gives its first 12,000, a line break and a note of 500 cut. One of just 12,000
 * stays whole.
 */
export function truncCtx(text: string, limit = MAX_CTX): string {
  if (text.length <= limit) return text;
  return `${text.slice(0, limit)}\n…[truncated ${text.length - limit} chars]`;
}

/** The end of a text, for an answer that goes on from there. */
function endOf(text: string): string {
  if (text.length <= MAX_CTX) return text;
  // The cut is at the front, the other way round from truncCtx, because the continuation must join
  // the last words.
  return `…[truncated ${text.length - MAX_CTX} chars]\n${text.slice(-MAX_CTX)}`;
}

/**
 * Compares how many Chinese characters and Latin letters there are. "Hello 世界" has 2 against 5, so
 * the target is Chinese. A tie goes to English, also for a text that has neither.
 */
export function detectTranslateTarget(text: string): 'English' | 'Chinese' {
  const count = (characters: RegExp) => text.match(characters)?.length ?? 0;
  return count(/[\u4e00-\u9fff]/g) >= count(/[a-z]/gi) ? 'English' : 'Chinese';
}

const quoted = (label: string, text: string) => `${label}:\n"""\n${text}\n"""`;
const pathBlock = (path: string) => (path ? [`File path: ${path}`] : []);

/** Only a text with code blocks of its own needs a word about the fence. */
function fenceNote(text: string): string {
  const fence = fenceFor(text);
  return fence.length > 3
    ? ` Open and close that block with ${fence.length} backticks, as the text has code blocks.`
    : '';
}

export function questionPrompt(
  question: string,
  { path, text, selected }: Record<'path' | 'text' | 'selected', string>,
) {
  const context = [
    ...pathBlock(path),
    ...(selected ? [quoted('Selected text', truncCtx(selected, MAX_SELECTION))] : []),
    quoted('Document', truncCtx(text)),
  ];
  return [
    INTRO,
    'Do NOT write files yourself; only reply with text the user can apply.',
    `If proposing replacement content, put the final text in a single fenced code block.${fenceNote(selected || text)}`,
    '',
    context.join('\n\n'),
    '',
    'User request:',
    question,
  ].join('\n');
}

/**
 * The style counts only for a rewrite, and chinese only for the language of a summary.
 */
interface Action {
  kind: ActionKind;
  style?: RewriteStyle;
  path: string;
  source: string;
  chinese: boolean;
}

export function actionPrompt({ kind, style = 'concise', path, source, chinese }: Action): string {
  // The fence is measured on the whole source, even where the content below is cut. A continuation
  // gets no such note, as it is asked for without a code block.
  const note = fenceNote(source);
  const instructions: Record<ActionKind, string> = {
    continue: 'Continue writing from the end. Output ONLY the continuation text (no preamble).',
    polish: `Polish the text to be clearer and more fluent while preserving meaning and language. Output ONLY the polished text in a fenced code block.${note}`,
    rewrite: `Rewrite the text. Style: ${style}. Preserve language. Output ONLY the rewritten text in a fenced code block.${note}`,
    summarize: `Summarize the document in ${chinese ? '中文' : 'English'}. Output ONLY the summary markdown in a fenced code block.${note}`,
    translate: `Translate to ${detectTranslateTarget(source)}. Output ONLY the translation in a fenced code block.${note}`,
  };
  // Only a continuation needs the end of a long text. The other actions get its beginning.
  const content = quoted('Content', kind === 'continue' ? endOf(source) : truncCtx(source));
  return [
    INTRO,
    'Do NOT write files yourself.',
    instructions[kind],
    '',
    [...pathBlock(path), content].join('\n\n'),
  ].join('\n');
}
