import { asRecord, isPlainObject, type JsonObject } from '../../../common/json.ts';
import { clip } from '../../../common/shorten.ts';
import { redactSecrets } from '../config/redact.ts';
import { type LoggedArguments, type LoggedAs, traitsOf } from '../tool-traits.ts';
import { redactLoggedText } from './redaction.ts';

/** How far beyond the clipping limit redaction looks for the end of a credential. */
const SCAN_MARGIN = 65_536;

interface LogLimits {
  redact: boolean;
  /** The length of what is logged by its beginning. */
  contentMax: number;
}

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

function compact(value: unknown, as: LoggedAs, limits: LogLimits): unknown {
  if (as === 'size') return sizeOf(value);
  if (as === 'nothing') return undefined;
  if (as === 'start') return scrub(textOf(value), limits.contentMax, limits.redact);
  if (typeof as === 'number') return scrub(textOf(value), as, limits.redact);
  if (!Array.isArray(value)) return sizeOf(value);
  return value.map((entry: unknown) => (isPlainObject(entry) ? compactMembers(entry, as, limits) : entry));
}

function compactMembers(record: JsonObject, logged: LoggedArguments, limits: LogLimits): JsonObject {
  const copy = { ...record };
  for (const [name, as] of Object.entries(logged)) {
    if (copy[name] == null) continue;
    copy[name] = compact(copy[name], as, limits);
    if (copy[name] === undefined) delete copy[name];
  }
  return copy;
}

/** Redacts before it clips, so that a password does not lose the quotation mark or the name that gives it away. */
export function scrub(content: string | null | undefined, max: number, redact = true): string {
  const scanned = (content ?? '').slice(0, max + SCAN_MARGIN);
  return truncate(redact ? redactLoggedText(scanned) : scanned, max);
}

export { scrub as contentPreview };

/** A copy of a call's arguments with sizes in place of large texts. */
export function compactToolArgs(name: string, args: unknown, { redact = true, contentMax = 80 } = {}): JsonObject {
  const short = compactMembers(asRecord(args), traitsOf(name).logged ?? {}, { redact, contentMax });
  return redact ? redactSecrets(short) : short;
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
