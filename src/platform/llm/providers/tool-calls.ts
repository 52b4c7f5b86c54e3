import { asNumber, asRecord, asText, isRecord, parseJson, type JsonObject } from '../../../common/json.ts';
import type { RequestMessage, ToolCall } from '../../../common/message/record.ts';

/** A tool call as far as it has been streamed. */
export interface PartialToolCall {
  id: string;
  name: string;
  args: string;
}

/**
 * The tool calls of a chat-completions answer. Servers should number them, but some number none, or all alike, and some
 * give a new id with every piece: whatever names both a new id and a tool begins a call.
 */
export class StreamedToolCalls {
  readonly partials: (PartialToolCall & { extra?: JsonObject })[] = [];
  /** The last call of each number. */
  readonly #latest = new Map<number, (typeof this.partials)[number]>();

  add(piece: JsonObject): void {
    const { index: rawIndex, id: rawId, function: called, extra_content: extra } = piece;
    const { name: rawName, arguments: rawArgs } = asRecord(called);
    const index = asNumber(rawIndex);
    const id = asText(rawId);
    const name = asText(rawName);
    const args = isRecord(rawArgs) ? JSON.stringify(rawArgs) : asText(rawArgs);

    const known = this.#latest.get(index);
    if (!known || (name && isAnother(known, { id, name, args }))) {
      const begun = { id, name, args, ...(isRecord(extra) && { extra }) };
      this.partials.push(begun);
      this.#latest.set(index, begun);
      return;
    }
    known.id ||= id;
    known.name = name || known.name;
    known.args += args;
    if (isRecord(extra)) known.extra = extra;
  }
}

function isAnother(known: PartialToolCall, { id, name, args }: PartialToolCall): boolean {
  if (id && known.id) return id !== known.id;
  return isRecord(parseJson(known.args)) && (args !== '' || name !== known.name);
}

/** Results are paired with their calls by id, so every call gets one of its own in the whole conversation. */
export function finishToolCalls(
  partials: Iterable<PartialToolCall>,
  conversation: readonly RequestMessage[] = [],
): ToolCall[] {
  const calls = Array.from(partials);
  if (calls.length === 0) return [];
  const taken = new Set(
    conversation
      .flatMap((message) => (message.role === 'assistant' ? (message.toolCalls ?? []) : []))
      .map(({ id }) => id),
  );
  /** How far each stem has been counted. */
  const counts = new Map<string, number>();
  return calls.map(({ id: given, name, args }) => {
    const stem = given || `call_${name}`;
    let id = stem;
    let count = counts.get(stem) ?? 1;
    while (taken.has(id)) id = `${stem}_${++count}`;
    counts.set(stem, count);
    taken.add(id);
    return { id, name, arguments: parseArguments(args) };
  });
}

/** No tool asks for as many levels. Beyond some thousands, the conversation could no longer be written or sent. */
const DEEPEST_ARGUMENT = 1000;

function isDeeperThan(levels: number, value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some((inner) => isDeeperThan(levels - 1, inner));
}

/** Text that is no usable JSON object is handed on as `__raw`, so that the model can be told what it got wrong. */
export function parseArguments(text: string): JsonObject {
  const parsed = text.trim() ? parseJson(text) : {};
  // Some servers encode the object twice.
  const args = typeof parsed === 'string' ? parseJson(parsed) : parsed;
  return isRecord(args) && !isDeeperThan(DEEPEST_ARGUMENT, args) ? args : { __raw: text };
}
