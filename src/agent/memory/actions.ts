/*
 * Runs the operations of the `memory` tool against the memory directory. A request is matched to
 * its handler by action name, new text is screened, and the handler's answer is then rendered as
 * text or JSON. Handlers and helpers turn a request down by throwing a `MemoryRefusal`, which a
 * single catch makes into a failed tool result. Adding, replacing and removing share one handler,
 * which passes its edit as a callback to the folder's locked rewrite. Entries are numbered from 1
 * towards the caller and from 0 inside the arrays.
 */
import { isOneOf } from '../../common/json.ts';
import { MEMORY_TARGETS, type MemoryTarget } from '../../common/memory.ts';
import { type EntryFormat, looksTagged, SEPARATED, TAGGED } from '../../common/memory-entries.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import { guardMessages } from '../../platform/security/input-guard.ts';
import { classifyText } from '../../platform/security/pii.ts';
import { fail, type ToolResult } from '../tools/result.ts';
import { dumpOf, hitsByFile, listingOf, type Memory } from './contents.ts';
import { byScore, rankEntries, shorten } from './entries.ts';
import { MAIN_FILES, MemoryRefusal, roleOf } from './folder.ts';

/**
 * Bounds a query within one file, and a search both per file and overall.
 */
const MAX_HITS = 5;

export interface MemoryArgs {
  action: string;
  target?: string;
  content?: string;
  old_text?: string;
  /**
   * Counted from 1. It wins over `query` when reading and over `old_text` when changing.
   */
  index?: number;
  query?: string;
  file?: string;
  format?: 'text' | 'json';
}

export type MemoryLogger = Pick<Logger, 'info'> | null | undefined;

/** An outcome in both its forms: text for a model, data for an app. */
interface Answer {
  text: string;
  data: Record<string, unknown>;
}

type Action = (memory: Memory, args: MemoryArgs, logger: MemoryLogger) => Answer;

/**
 * A map and not a plain object, so that an action named `constructor` finds nothing instead of an
 * inherited member.
 */
const ACTIONS = new Map<string, Action>(
  Object.entries({ list, read, search, write, add: change, replace: change, remove: change }),
);

/** Runs one operation of the `memory` tool. A refusal changes nothing and is always text; file errors are thrown. */
export function applyMemoryAction(memory: Memory, args: MemoryArgs, logger: MemoryLogger): ToolResult {
  try {
    const action = ACTIONS.get(args.action);
    if (!action) throw new MemoryRefusal(memory.t('memory.unknownAction', { action: args.action }));
    // Has to come before the handler runs, since by the time that returns the text is already in
    // the file.
    if (isOneOf(['add', 'replace', 'write'], args.action)) screen(args, memory.t, logger);
    const { text, data } = action(memory, args, logger);
    return args.format === 'json' ? { content: JSON.stringify(data), data } : { content: text };
  } catch (error) {
    if (error instanceof MemoryRefusal) return fail(error.message);
    throw error;
  }
}

/** What is stored returns in every later prompt. Only new text is screened, so a bad entry can still be replaced. */
function screen({ action, content = '' }: MemoryArgs, t: Translate, logger: MemoryLogger): void {
  if (guardMessages([{ role: 'user', content }]).flagged) throw new MemoryRefusal(t('memory.poisoned'));
  const sensitivity = classifyText(content);
  // Logged before the refusal below, so secret text leaves a record too, though only of its class
  // and not of its words.
  logger?.info(EVENTS.memory.store, { action, class: sensitivity, check: 'content' });
  if (sensitivity === 'secret') throw new MemoryRefusal(t('memory.secretBlocked'));
}

function list(memory: Memory, { target }: MemoryArgs): Answer {
  const { t } = memory;
  const data = dumpOf(memory, target ? checkedTarget(target, t) : undefined);
  const lines = MEMORY_TARGETS.flatMap((name) => {
    if (!data[name]) return [];
    const { label, entries, pct } = data[name];
    const rows = entries.map((entry, position) => entryLine(position, entry, t));
    const header = t('memory.listHeader', { label, file: MAIN_FILES[name], count: entries.length, pct });
    return [header, rows.join('\n') || t('memory.listEmpty')];
  });
  return { text: lines.join('\n'), data };
}

/**
 * Gives a whole secondary file, one entry by number, or the entries that best match a query.
 */
function read({ folder, t }: Memory, args: MemoryArgs): Answer {
  const { index, query = '' } = args;
  const file = folder.secondaryName(args.file);
  const selective = index !== undefined || query.trim() !== '';
  // Without tags there are no entries to pick from, so `index` and `query` are ignored and the
  // whole text is given. A file with a fixed role skips that test: while it is missing, a query
  // finds nothing and an index is refused, but a plain read still says that the file is not there.
  if (!selective || !(roleOf(file) || looksTagged(folder.read(file)))) {
    const content = folder.readExisting(file);
    return { text: content, data: { file, content } };
  }

  const entries = folder.entries(file, TAGGED);
  if (index !== undefined) {
    // `positionOf` throws when the number is out of range, so the fallback only satisfies the type
    // checker.
    const entry = entries[positionOf(index, entries, t)] ?? '';
    return { text: entry, data: { file, index, entry } };
  }
  const hits = rankEntries(entries, query)
    .slice(0, MAX_HITS)
    .map((hit) => ({ index: hit.index, entry: hit.entry }));
  const text = hits.map((hit) => `${hit.index}. ${hit.entry}`).join('\n\n');
  return { text: text || t('memory.searchNone'), data: { file, hits } };
}

function search({ folder, t }: Memory, { query = '' }: MemoryArgs, logger: MemoryLogger): Answer {
  if (!query.trim()) throw new MemoryRefusal(t('memory.searchNeedsQuery'));
  // Five from each file are enough, as no file can place more than five among the best five
  // overall. The log counts these candidates, so three files with five hits each are logged as 15
  // while five are returned.
  const candidates = hitsByFile(folder, query, MAX_HITS);
  logger?.info(EVENTS.memory.retrieve, { query, hits: candidates.length });
  // The sort is stable and the main files come first, so they win a tie in score.
  const hits = candidates.sort(byScore).slice(0, MAX_HITS);
  const text = hits.map(({ target, entry }) => `[${target}] ${shorten(entry)}`).join('\n');
  return { text: text || t('memory.searchNone'), data: { hits } };
}

/**
 * Replaces a secondary file as a whole. The main files cannot be reached this way, because
 * `secondaryName` refuses their names.
 */
function write({ folder, t }: Memory, args: MemoryArgs, logger: MemoryLogger): Answer {
  const { action, content } = args;
  const file = folder.secondaryName(args.file);
  if (content === undefined) throw new MemoryRefusal(t('memory.writeNeedsContent'));
  folder.writeLines(file, content);
  logger?.info(EVENTS.memory.store, { action, file });
  return { text: t('memory.fileUpdated', { action, file }), data: { ok: true, action, file, bytes: content.length } };
}

/** Add, replace or remove: in a secondary file when one is named, else in a main file. */
function change(memory: Memory, args: MemoryArgs, logger: MemoryLogger): Answer {
  const { folder, settings, t } = memory;
  const { action } = args;
  // `changed` runs under the folder's lock on entries just read, so a position it finds cannot go
  // stale before the write. When it throws, the write is not reached and the file stays as it was.
  const rewrite = (name: string, format: EntryFormat) =>
    folder.changeEntries(name, format, (entries) => changed(entries, args, t)).length;

  if (args.file) {
    const file = folder.secondaryName(args.file);
    const count = rewrite(file, TAGGED);
    logger?.info(EVENTS.memory.store, { action, file });
    return { text: t('memory.fileUpdated', { action, file }), data: { ok: true, action, file, count } };
  }

  const target = checkedTarget(args.target || 'memory', t);
  rewrite(MAIN_FILES[target], SEPARATED);
  logger?.info(EVENTS.memory.store, { action, target });
  // Read again after the write, so the figures include this change and the separators between
  // entries.
  const { entries, used, limit, pct } = listingOf(memory, target);
  const count = entries.length;
  const lines = [t('memory.updated', { action, target, count, pct })];
  // Either way the change is already saved, and the line is only advice. With a limit of 2000 and
  // a threshold of 0.8, 1700 characters give the near-limit line with 85 and 80; exactly 2000
  // still does, and 2001 gives the other.
  if (used > limit) lines.push(t('memory.overLimit', { limit }));
  else if (used / limit >= settings.compactThreshold) {
    lines.push(t('memory.nearLimit', { pct, threshold: Math.round(settings.compactThreshold * 100) }));
  }
  return { text: lines.join('\n'), data: { ok: true, action, target, count, used, limit, pct } };
}

/**
 * Returns a new array and leaves the given one alone. Removing comes first because it needs no
 * content.
 */
function changed(entries: string[], args: MemoryArgs, t: Translate): string[] {
  if (args.action === 'remove') return entries.toSpliced(locate(entries, args, t), 1);
  const adding = args.action === 'add';
  const content = args.content?.trim();
  if (!content) throw new MemoryRefusal(t(adding ? 'memory.addNeedsContent' : 'memory.replaceNeedsContent'));
  return adding ? [...entries, content] : entries.with(locate(entries, args, t), content);
}

/** The position of the one entry that `index` or `old_text` picks. */
function locate(entries: string[], { index, old_text: oldText }: MemoryArgs, t: Translate): number {
  if (index !== undefined) return positionOf(index, entries, t);
  if (!oldText) throw new MemoryRefusal(t('memory.needsSelector'));

  // Matches a literal part of the entry, case included. Several matches are refused with their
  // numbers listed, so that the caller can repeat the request with `index`.
  const matches = [...entries.entries()].filter(([, entry]) => entry.includes(oldText));
  if (matches.length > 1) {
    const rows = matches.map(([position, entry]) => entryLine(position, entry, t));
    throw new MemoryRefusal(t('memory.multiMatch', { count: rows.length, entries: rows.join('\n') }));
  }
  // The pair is tested and not its position, since position 0 would count as false.
  if (matches[0]) return matches[0][0];

  // Looser than the match above: it ignores case and counts single words, so a slightly misquoted
  // text can still point to an entry.
  const [best] = rankEntries(entries, oldText);
  const closest = best ? t('memory.closestHint', { index: best.index, entry: shorten(best.entry) }) : '';
  throw new MemoryRefusal(t('memory.noMatch', { closest }));
}

/**
 * Turns a caller's number into an array position. Of three entries, 3 becomes 2, while 0, 4 and
 * 1.5 are refused; in an empty file every number is.
 */
function positionOf(index: number, entries: string[], t: Translate): number {
  if (Number.isInteger(index) && index >= 1 && index <= entries.length) return index - 1;
  throw new MemoryRefusal(t('memory.badIndex', { index, total: entries.length }));
}

function checkedTarget(target: string, t: Translate): MemoryTarget {
  if (isOneOf(MEMORY_TARGETS, target)) return target;
  throw new MemoryRefusal(t('memory.invalidTarget'));
}

function entryLine(position: number, entry: string, t: Translate): string {
  return t('memory.entryLine', { index: position + 1, entry: shorten(entry) });
}
