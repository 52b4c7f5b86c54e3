import type { ToolCall } from '../../../common/message/record.ts';
import { parseJson } from '../../../common/json.ts';

/** A tool call as far as it has been streamed. */
export interface PartialToolCall {
  id: string;
  name: string;
  args: string;
}

/** Results are paired with their calls by id, so every call of an answer gets an id of its own. */
export function finishToolCalls(partials: Iterable<PartialToolCall>): ToolCall[] {
  const taken = new Set<string>();
  return Array.from(partials, ({ id: given, name, args }) => {
    const stem = given || `call_${name}`;
    let id = stem;
    for (let count = 2; taken.has(id); count++) id = `${stem}_${count}`;
    taken.add(id);
    return { id, name, arguments: parseArguments(args) };
  });
}

/** Text that does not parse is handed on as `__raw`, so that the model can be told what it got wrong. */
function parseArguments(text: string): unknown {
  const parsed = text ? parseJson(text) : {};
  return parsed === undefined ? { __raw: text } : parsed;
}
