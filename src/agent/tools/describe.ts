import { asRecord, type JsonObject } from '../../common/json.ts';
import type { ToolCall } from '../../common/message/record.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { traitsOf } from '../../platform/foundation/tool-traits.ts';
import { standardTitle } from '../../platform/foundation/turn/message-view.ts';
import type { ToolRegistry } from './registry.ts';

/** One line about a call, for approval questions and the log. The tool may be unknown, the arguments unchecked. */
export function describe(call: ToolCall, t: Translate, registry?: ToolRegistry): string {
  const { name } = call;
  const args = asRecord(call.arguments);
  try {
    const own = registry?.get(name)?.describe?.(args, t);
    if (own) return own;
  } catch {
    // The tool tripped over its arguments; the other texts need none of them to be right.
  }
  return traitsOf(name).describe?.(args, t) || standardTitle(name, t);
}

/** A title with those of `details` that have a value, so that whoever approves a call can see what it will do. */
export function withDetails(title: string, details: JsonObject): string {
  const shown = Object.entries(details).filter(([, value]) => value != null && value !== '');
  return [title, ...shown.map(([key, value]) => `${key}: ${String(value)}`)].join(' · ');
}
