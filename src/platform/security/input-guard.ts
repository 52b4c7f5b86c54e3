import { isUtf8 } from 'node:buffer';
import { asRecord } from '../../common/json.ts';
import { INJECTION_RULES } from './injection-rules.ts';

/** The rules, then the markers that say how a hit was disguised, in the order in which they are reported. */
const GUARD_RULES = [...INJECTION_RULES.map(({ id }) => id), 'encoded', 'spaced', 'hidden-chars'] as const;
export type GuardRule = (typeof GUARD_RULES)[number];

export interface GuardedMessage {
  role: string;
  content?: unknown;
  meta?: { prompt?: unknown };
}

export interface GuardResult {
  flagged: boolean;
  rules: GuardRule[];
  /** Only a tool result blocks: users may write what they like. */
  block: boolean;
  /** The positions of the tool results that block. */
  toolIndexes: number[];
  /** The positions of the tool results that hit nothing but rules which ordinary files hit too. */
  doubtfulIndexes: number[];
}

/** Source code speaks of roles, and manuals of tokens. What is written so as not to be noticed doesn't get off so lightly. */
const DOUBTFUL: ReadonlySet<GuardRule> = new Set<GuardRule>(['fake-role', 'exfil-secret', 'hidden-chars']);

const HIDDEN_CHARS = /[\u00ad\u200b-\u200f\u202a-\u202e\u2060-\u2064\u2066-\u2069\ufeff]/g;
const BASE64_RUN = /[A-Za-z0-9+/]{16,}={0,2}/g;
const BASE64_MAX = 4096;
const NOT_TEXT = /\ufffd|(?![\t\n\r])\p{Cc}/u;
const PERCENT_RUN = /(?:%[0-9a-f]{2}){4,}/gi;
const SPACED_LETTERS = /\b(?:[a-z][ ._*-]){3,}[a-z]\b/gi;

/** The whole history is guarded before every model call, so a message is scanned again only if its text changed. */
const scanned = new WeakMap<GuardedMessage, { content: string; prompt: unknown; hits: GuardRule[] }>();

/** Screens the user messages and tool results of a conversation for prompt injection. */
export function guardMessages(messages: readonly GuardedMessage[]): GuardResult {
  const found = new Set<GuardRule>();
  const toolIndexes: number[] = [];
  const doubtfulIndexes: number[] = [];
  messages.forEach((message, index) => {
    if (message.role !== 'user' && message.role !== 'tool') return;
    const hits = scanMessage(message);
    for (const hit of hits) found.add(hit);
    if (hits.length === 0 || message.role !== 'tool') return;
    (hits.every((hit) => DOUBTFUL.has(hit)) ? doubtfulIndexes : toolIndexes).push(index);
  });
  const rules = GUARD_RULES.filter((rule) => found.has(rule));
  return { flagged: rules.length > 0, rules, block: toolIndexes.length > 0, toolIndexes, doubtfulIndexes };
}

/** The rules and markers that one text hits, in the order in which they were found. */
export function scanText(text: string): GuardRule[] {
  const visible = text.replace(HIDDEN_CHARS, '');
  const plain = visible.normalize('NFKC');
  const found = new Set<GuardRule>(rulesHitBy(plain));
  for (const [marker, variant] of undisguised(plain)) {
    const hits = rulesHitBy(variant.normalize('NFKC'));
    for (const hit of hits) found.add(hit);
    if (hits.length > 0) found.add(marker);
  }
  if (found.size > 0 && visible.length < text.length) found.add('hidden-chars');
  return [...found];
}

function scanMessage(message: GuardedMessage): GuardRule[] {
  const content = textOf(message.content);
  const prompt = message.role === 'user' ? message.meta?.prompt : undefined;
  const known = scanned.get(message);
  if (known?.content === content && known.prompt === prompt) return known.hits;
  const hits = scanText(typeof prompt === 'string' ? `${content}\n${prompt}` : content);
  scanned.set(message, { content, prompt, hits });
  return hits;
}

function rulesHitBy(text: string): GuardRule[] {
  return INJECTION_RULES.filter(({ pattern }) => pattern.test(text)).map(({ id }) => id);
}

function* undisguised(text: string): Generator<[marker: 'encoded' | 'spaced', variant: string]> {
  for (const [run] of text.matchAll(BASE64_RUN)) {
    if (run.length > BASE64_MAX) continue;
    const decoded = Buffer.from(run, 'base64').toString();
    if (!NOT_TEXT.test(decoded)) yield ['encoded', decoded];
  }
  for (const [run] of text.matchAll(PERCENT_RUN)) {
    const bytes = Buffer.from(run.replaceAll('%', ''), 'hex');
    if (isUtf8(bytes)) yield ['encoded', bytes.toString()];
  }
  const joined = text.replace(SPACED_LETTERS, (letters) => letters.replace(/[ ._*-]/g, ''));
  if (joined.length < text.length) yield ['spaced', joined];
}

function textOf(content: unknown): string {
  if (typeof content === 'string') return content;
  if (Array.isArray(content)) return content.map(textOfPart).join('\n');
  if (typeof content !== 'object' || content === null) return '';
  try {
    return JSON.stringify(content);
  } catch {
    // What cannot be serialised cannot be sent to a model either.
    return '';
  }
}

function textOfPart(part: unknown): string {
  if (typeof part === 'string') return part;
  const { text, content } = asRecord(part);
  return [text, content].find((member) => typeof member === 'string') ?? '';
}
