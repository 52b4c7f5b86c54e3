/*
 * Turns a regular file into the answer of a read. A request with a line range is streamed, so the
 * file may be of any size; one without is read whole, directly if it is small and in a worker
 * otherwise. Both ways collect lines in an `Excerpt` and meet in `linesResult`, which checks the
 * range against the line count, adds an encoding note and attaches the structured data. Binary
 * content, errors and interruptions leave earlier with their own results.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import { fail, ok, withData, type ToolResult } from '../../../agent/tools/result.ts';
import { humanSize } from '../../../common/human-size.ts';
import { guessEncoding } from '../../../common/text-encoding.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { entryFile } from '../../../platform/foundation/install-tree.ts';
import { GENERIC_BINARY, sniffFileMeta, type FileMeta } from '../file-meta.ts';
import { fileSoftBytes, interruptedResult, readFailed, runWorker } from '../file-worker.ts';
import { Excerpt } from './excerpt.ts';
import {
  hasReadLineRange,
  resolveReadLineRange,
  validateReadArgsShape,
  type LineWindow,
  type RangeArgs,
} from './range.ts';
import { streamReadLines } from './stream-lines.ts';
import { encodingOf, readFileSyncPath, readHead, type WholeFile } from './whole-file.ts';

/**
 * Binds whole reads; a range is limited by what its excerpt can hold.
 */
const READ_HARD_BYTES = 32 * 1024 * 1024;
/** The pictures that the `llm` tool takes as attachments. */
const VISION_FORMATS = ['PNG', 'JPEG', 'WebP', 'GIF'];
const VISION_MAX_BYTES = 10 * 1024 * 1024;

export interface ReadArgs extends RangeArgs {
  no_truncate?: boolean;
}

interface FileFacts {
  /** The path as the caller wrote it. */
  pathLabel: string;
  size: number;
}

type Reader = Pick<ToolContext, 't' | 'signal' | 'structuredOutput'>;

/** Answers with a regular file's numbered lines, or with what it is when it is not text. */
export function runReadFileContent(abs: string, args: ReadArgs, ctx: Reader, file: FileFacts): Promise<ToolResult> {
  // `abs` is the path to open, which `readFile` takes from its hold, so messages must use
  // `file.pathLabel` instead.
  return (hasReadLineRange(args) ? readRange : readWhole)(abs, args, ctx, file);
}

async function readRange(abs: string, args: ReadArgs, ctx: Reader, file: FileFacts): Promise<ToolResult> {
  const { t } = ctx;
  // The content is sniffed before the arguments are checked, so a picture is described even when
  // the range is wrong.
  const meta = sniffFileMeta(readHead(abs));
  if (meta) return notTextResult(abs, file, meta, t);
  const window = validateReadArgsShape(args, t);
  if ('err' in window) return fail(window.err);

  const excerpt = new Excerpt(window.from, args.no_truncate ?? false, t);
  // The stream fills `excerpt` as it goes. Its outcome carries the line count, or says that binary
  // data turned up after the head, or that the read was interrupted.
  const outcome = await streamReadLines(abs, window, excerpt, ctx.signal);
  if ('total' in outcome) return linesResult({ abs, excerpt, window, total: outcome.total }, args, ctx, file);
  return 'binary' in outcome ? binaryMetaResult(file, GENERIC_BINARY, t) : interruptedResult(outcome, t);
}

async function readWhole(abs: string, args: ReadArgs, ctx: Reader, file: FileFacts): Promise<ToolResult> {
  const { t, signal } = ctx;
  if (file.size > READ_HARD_BYTES) return tooLarge(file, t);
  // The direct read is wrapped in `msg` to match the worker's outcome, so the code below need not
  // know which way was taken.
  const outcome =
    file.size <= fileSoftBytes()
      ? { msg: readFileSyncPath(abs) }
      : await runWorker<WholeFile>(entryFile('read-file-worker'), { absPath: abs }, { signal });
  if (!('msg' in outcome)) return interruptedResult(outcome, t);

  const read = outcome.msg;
  if (read.type === 'error') return readFailed(read.message, t);
  if (read.type === 'binary') return notTextResult(abs, file, read.meta, t);
  // Splitting an empty text would give one empty line, and the answer would show a numbered row
  // instead of saying that the file is empty.
  if (read.text === '') {
    const data = { path: file.pathLabel, content: '', totalLines: 0, from: 0, to: 0, truncated: false };
    return withData(ok(t('builtin.emptyFile')), ctx, data);
  }

  const lines = read.text.split('\n');
  const excerpt = new Excerpt(1, args.no_truncate ?? false, t);
  for (const line of lines) {
    excerpt.append(line);
    excerpt.endLine();
    // Later lines would be ignored anyway. The total is taken from `lines`, so it stays right
    // after an early stop.
    if (excerpt.full) break;
  }
  return linesResult({ abs, excerpt, window: { from: 1, to: Infinity }, total: lines.length }, args, ctx, file);
}

interface LinesRead {
  abs: string;
  excerpt: Excerpt;
  window: LineWindow;
  total: number;
}

function linesResult(
  { abs, excerpt, window, total }: LinesRead,
  args: ReadArgs,
  ctx: Reader,
  file: FileFacts,
): ToolResult {
  // Whether the range lies within the file is known only now, once the lines have been counted.
  const range = resolveReadLineRange(window, total, ctx.t);
  if ('err' in range) return fail(range.err);
  // With `no_truncate` the caller expects everything, so an excerpt that overflowed is refused
  // rather than returned in part.
  if (args.no_truncate && excerpt.full) return tooLarge(file, ctx.t);
  const { text, raw, from, to, truncated } = excerpt.formatReadFileBody(range, total, file.size);
  // The file is examined again only if a replacement character shows that some bytes may not have
  // decoded. It can also stand in the file itself, so `encodingOf` decides, and "utf-8" adds no
  // note.
  const encoding = raw.includes('\ufffd') ? encodingOf(abs) : 'utf-8';
  const note = encoding === 'utf-8' ? '' : `\n${ctx.t('builtin.readOtherEncoding', { encoding })}`;
  return withData(ok(text + note), ctx, { path: file.pathLabel, content: raw, totalLines: total, from, to, truncated });
}

function tooLarge({ size }: FileFacts, t: Translate): ToolResult {
  return fail(t('builtin.fileTooLargeForRead', { size: humanSize(size), max: humanSize(READ_HARD_BYTES) }));
}

/** A text in UTF-16 counts as binary, but its mark tells. */
function notTextResult(abs: string, file: FileFacts, meta: FileMeta, t: Translate): ToolResult {
  const result = binaryMetaResult(file, meta, t);
  // Two bytes are enough for the UTF-16 byte order mark. A recognised format takes precedence over
  // it.
  const encoding = guessEncoding(readHead(abs, 2));
  if (meta.format || !encoding.startsWith('utf-16')) return result;
  return ok(`${result.content}\n${t('builtin.readOtherEncoding', { encoding })}`);
}

/** Says what a file that is not text is, and what to do with it instead. */
export function binaryMetaResult({ pathLabel, size }: FileFacts, meta: FileMeta, t: Translate): ToolResult {
  const { format, mime, width, height } = meta;
  const facts = { path: pathLabel, type: format ? `${format} (${mime})` : mime, size: humanSize(size), width, height };
  // The hint for pictures needs both a listed format and a size of at most 10 MiB; a larger PNG
  // gets the generic hint.
  const viewable = VISION_FORMATS.includes(format) && size <= VISION_MAX_BYTES;
  // Without a known width, the message that leaves out the dimensions is used.
  const what = t(width ? 'builtin.binaryImageMeta' : 'builtin.binaryMeta', facts);
  return ok(`${what}\n${t(viewable ? 'builtin.binaryImageHint' : 'builtin.binaryGenericHint')}`);
}
