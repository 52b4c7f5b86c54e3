/*
 * Estimates how the context in use is shared out among the kinds of content in a request. The
 * texts are first sorted by kind, with tagged sections moved out of the system prompt and the
 * messages, and tool schemas split by the prefix of their names. Each kind's text is then weighed
 * character by character, and the raw weights are scaled to the known total. Only the proportions
 * come from the estimate.
 */
import { BREAKDOWN_IDS, type BreakdownEntry, type BreakdownId } from '../../common/context-breakdown.ts';
import type { Message } from '../../common/message/record.ts';
import { takeSections } from '../prompt/sections.ts';
import type { ToolSchema } from '../tools/registry.ts';
import { countedText } from './message-size.ts';

/** Prompt sections that count under one kind, wherever they stand. */
const EXTRACT_TAGS: Record<string, BreakdownId> = {
  skills: 'skills',
  channel_plugins: 'mcp',
  subagent_task: 'tools',
  subagent_capability: 'tools',
  history_summary: 'messages',
};

/**
 * Both ends of a range belong to it.
 */
type Ranges = readonly (readonly [first: number, last: number])[];

const CJK: Ranges = [
  [0x3000, 0x9fff],
  [0xac00, 0xd7af],
  [0xf900, 0xfaff],
  [0xff00, 0xffef],
  [0x20000, 0x2fa1f],
  [0x30000, 0x323af],
];
const EMOJI: Ranges = [
  [0x200d, 0x200d],
  [0xfe0f, 0xfe0f],
  [0x2600, 0x27bf],
  [0x1f000, 0x1faff],
];

/**
 * Tokens per character for codes 0 to 127, written as one over the characters that make up a
 * token. "hello 42" comes to 5/5 + 1/6 + 2, about 3.17, which rounds to 3.
 */
const ASCII_TOKENS = Array.from({ length: 128 }, (_, code) => {
  const char = String.fromCharCode(code);
  if (' \t\n\r'.includes(char)) return 1 / 6;
  if (/\d/.test(char)) return 1;
  return /[a-z]/i.test(char) ? 1 / 5 : 1 / 1.8;
});

const holds = (ranges: Ranges, code: number) => ranges.some(([first, last]) => code >= first && code <= last);

/** A guess by kind of character, for display only. */
export function estimatePromptTokens(text: string): number {
  let tokens = 0;
  // The loop goes by code point, so a character outside the basic plane is weighed once and not as
  // two surrogates.
  for (const char of text) {
    const code = char.codePointAt(0) ?? 0;
    tokens += ASCII_TOKENS[code] ?? (holds(CJK, code) ? 1 / 1.4 : holds(EMOJI, code) ? 1 : 1 / 1.5);
  }
  return Math.round(tokens);
}

interface NextRequest {
  systemText: string;
  tools: readonly ToolSchema[];
  /** What follows the system message. */
  messages: readonly Message[];
  /** The context in use, to which the estimate is scaled. */
  used: number;
  window: number;
}

/** How the context in use divides into the five kinds. */
export function estimateContextBreakdown({ systemText, tools, messages, used, window }: NextRequest): BreakdownEntry[] {
  const texts = { system: systemText, messages: messages.map(countedText).join(''), tools: '', mcp: '', skills: '' };
  const moved: [BreakdownId, string][] = tools.map((tool) => [
    tool.name.startsWith('mcp__') ? 'mcp' : 'tools',
    JSON.stringify(tool),
  ]);
  for (const [tag, kind] of Object.entries(EXTRACT_TAGS)) {
    for (const source of ['system', 'messages'] as const) {
      const { sections, rest } = takeSections(texts[source], tag);
      // The remainder is written back, so that a section counts under its own kind only.
      texts[source] = rest;
      moved.push([kind, sections.join('\n')]);
    }
  }
  // Moved texts are added only after the search is over. Otherwise a `history_summary` from the
  // system prompt would join the messages and be searched again there.
  for (const [kind, text] of moved) texts[kind] += text;
  const raw = Object.fromEntries(BREAKDOWN_IDS.map((id) => [id, estimatePromptTokens(texts[id])]));
  return scaleBreakdown(raw, used, window);
}

/** Scales raw estimates so that they add up to exactly `used`; the largest entry absorbs the rounding. */
export function scaleBreakdown(
  raw: Partial<Record<BreakdownId, number>>,
  used: number,
  window: number,
): BreakdownEntry[] {
  const target = Math.max(0, Math.round(used));
  const estimate = (id: BreakdownId) => Math.max(0, raw[id] ?? 0);
  const total = BREAKDOWN_IDS.reduce((sum, id) => sum + estimate(id), 0);
  // With nothing to weigh, `total` is 0 and every entry stays 0, whatever `used` says; this also
  // avoids a division by zero.
  const entries = BREAKDOWN_IDS.map((id) => ({ id, tokens: total && Math.round((estimate(id) * target) / total) }));
  if (total > 0) {
    // Of equal entries the last one wins. Three equal estimates scaled to 100 give 33 each, and
    // the last of them becomes 34.
    const largest = entries.reduce((best, entry) => (entry.tokens >= best.tokens ? entry : best));
    const scaled = entries.reduce((sum, { tokens }) => sum + tokens, 0);
    largest.tokens = Math.max(0, largest.tokens + target - scaled);
  }
  // The percentage is a share of the whole window, not of `used`, with one decimal: 1234 of 200000
  // tokens give 0.6.
  return entries.map((entry) => ({ ...entry, pct: window > 0 ? Math.round((entry.tokens / window) * 1000) / 10 : 0 }));
}
