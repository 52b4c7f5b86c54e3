import { asRecord, isPlainObject, type JsonObject } from '../../../common/json.ts';
import { clip } from '../../../common/shorten.ts';
import { redactSecrets } from '../config/redact.ts';
import { redactLoggedText } from './redaction.ts';

const COMMAND_MAX = 200;

/** How far beyond the clipping limit redaction looks for the end of a credential. */
const SCAN_MARGIN = 65_536;

/** Member name to what is logged in its place; undefined leaves the member out. */
type Replacements = Record<string, (value: unknown) => unknown>;

function truncate(text: string, max: number): string {
  return max > 0 ? clip(text, max) : text;
}

function textPlaceholder(length: number): string {
  return length < 1024 ? `[text ${length}B]` : `[text ${(length / 1024).toFixed(1)}KB]`;
}

/** Arguments are logged before they are validated, so a "text" may be anything. */
function textOf(value: unknown): string {
  return typeof value === 'string' ? value : JSON.stringify(value);
}

function sizeOf(value: unknown): string {
  return textPlaceholder(textOf(value).length);
}

function replaceMembers(record: JsonObject, replacements: Replacements): JsonObject {
  const copy = { ...record };
  for (const [name, replace] of Object.entries(replacements)) {
    if (copy[name] == null) continue;
    copy[name] = replace(copy[name]);
    if (copy[name] === undefined) delete copy[name];
  }
  return copy;
}

function inEachEntry(replacements: Replacements): (list: unknown) => unknown {
  return (list) =>
    Array.isArray(list)
      ? list.map((entry: unknown) => (isPlainObject(entry) ? replaceMembers(entry, replacements) : entry))
      : sizeOf(list);
}

function replacementsFor(tool: string, redact: boolean, contentMax: number): Replacements {
  switch (tool) {
    case 'write_file':
      return { content: sizeOf };
    case 'edit_file':
      return {
        content: sizeOf,
        edits: inEachEntry({ new_text: sizeOf, old_text: (text) => truncate(textOf(text), contentMax) }),
        line_edits: inEachEntry({ new_string: sizeOf }),
      };
    case 'memory':
      return { content: sizeOf, old_text: sizeOf };
    case 'llm':
      return { prompt: sizeOf, messages: sizeOf };
    case 'exec':
      return { command: (command) => scrub(textOf(command), COMMAND_MAX, redact), env: () => undefined };
    default:
      return {};
  }
}

/** Redacts before it clips, so that a password does not lose the quotation mark or the name that gives it away. */
export function scrub(content: string | null | undefined, max: number, redact = true): string {
  const scanned = (content ?? '').slice(0, max + SCAN_MARGIN);
  return truncate(redact ? redactLoggedText(scanned) : scanned, max);
}

export { scrub as contentPreview };

/** A copy of a call's arguments with sizes in place of large texts. */
export function compactToolArgs(name: string, args: unknown, { redact = true, contentMax = 80 } = {}): JsonObject {
  const compact = replaceMembers(asRecord(args), replacementsFor(name, redact, contentMax));
  return redact ? redactSecrets(compact) : compact;
}

export function argsPreview(name: string, args: unknown, max: number, redact = true): string {
  let text: string;
  try {
    text = JSON.stringify(compactToolArgs(name, args, { redact }));
  } catch {
    // Only a caller in this process can hand over a cycle; the line is still worth writing.
    text = String(args);
  }
  return truncate(redact ? redactLoggedText(text) : text, max);
}

export function argsKeys(args: unknown): string[] {
  return Object.keys(asRecord(args));
}

export function metaKeys(meta: object | null | undefined): string[] {
  return Object.keys(meta ?? {});
}
