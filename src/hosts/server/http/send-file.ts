import { createReadStream, type Stats } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname } from 'node:path';
import { pipeline } from 'node:stream';
import { createGzip } from 'node:zlib';
import type { Exchange } from './answers.ts';
import { mimeFor } from './content-types.ts';

/** Pictures and fonts are compressed already, and a file below the minimum often grows. */
const GZIP_EXT = new Set(['.js', '.mjs', '.css', '.html', '.json', '.svg', '.txt', '.wasm']);
const GZIP_MIN = 1024;

type Request = Pick<IncomingMessage, 'headers'>;
type Headers = Record<string, string>;

/** A regular file with its status. */
export interface ServedFile {
  abs: string;
  stat: Stats;
}

/** Both ends are inclusive. */
interface ByteRange {
  start: number;
  end: number;
}

export function etagOf({ size, mtimeMs }: Pick<Stats, 'size' | 'mtimeMs'>): string {
  return `"${size.toString(16)}-${Math.round(mtimeMs).toString(16)}"`;
}

export function notModified(req: Request, { etag, lastModified }: { etag?: string; lastModified: string }): boolean {
  const tag = req.headers['if-none-match'];
  return tag ? tag === '*' || tag === etag : req.headers['if-modified-since'] === lastModified;
}

/** One range of bytes. Null means the whole file: there is no header, or it asks for something else. */
export function parseRange(header: string | undefined, size: number): ByteRange | { unsatisfiable: true } | null {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? '') ?? [];
  if (!from && !to) return null;
  const start = from ? Number(from) : Math.max(size - Number(to), 0);
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  return start > end ? { unsatisfiable: true } : { start, end };
}

export function acceptsGzip(req: Request): boolean {
  const weights = new Map<string, number>();
  for (const part of (req.headers['accept-encoding'] ?? '').toLowerCase().split(',')) {
    const [coding = '', ...parameters] = part.split(';').map((piece) => piece.trim());
    const weight = Number(parameters.find((parameter) => parameter.startsWith('q='))?.slice(2) ?? 1);
    weights.set(coding, Number.isFinite(weight) ? weight : 0);
  }
  return (weights.get('gzip') ?? weights.get('*') ?? 0) > 0;
}

/** The whole file with its length. */
export function sendWhole({ req, res }: Exchange, { abs, stat }: ServedFile, headers: Headers): void {
  res.writeHead(200, { ...headers, 'Content-Length': stat.size });
  if (req.method === 'HEAD' || stat.size === 0) res.end();
  else pipeFileStream(res, abs, { start: 0, end: stat.size - 1 });
}

/** Sends the file compressed. False when that does not apply, and nothing was sent. */
export function pipeGzip({ req, res }: Exchange, { abs, stat }: ServedFile, headers: Headers): boolean {
  const worthIt = stat.isFile() && stat.size >= GZIP_MIN && GZIP_EXT.has(extname(abs).toLowerCase());
  if (!worthIt || req.headers.range !== undefined || !acceptsGzip(req)) return false;
  res.writeHead(200, { ...headers, 'Content-Encoding': 'gzip', Vary: 'Accept-Encoding' });
  if (req.method === 'HEAD') res.end();
  else pipeline(createReadStream(abs), createGzip(), res, streamEnded);
  return true;
}

/** Sends the range that was asked for, else the whole file. Conditional requests are the caller's to answer. */
export function streamWithRange(exchange: Exchange, file: ServedFile, headers: Headers): void {
  const { req, res } = exchange;
  const { size } = file.stat;
  const ifRange = req.headers['if-range'];
  const unchanged = ifRange === undefined || ifRange === headers.ETag || ifRange === headers['Last-Modified'];
  const range = unchanged ? parseRange(req.headers.range, size) : null;
  const withRanges = { ...headers, 'Accept-Ranges': 'bytes' };

  if (!range) {
    if (!pipeGzip(exchange, file, headers)) sendWhole(exchange, file, withRanges);
  } else if ('unsatisfiable' in range) {
    res.writeHead(416, { ...withRanges, 'Content-Range': `bytes */${size}` }).end();
  } else {
    const { start, end } = range;
    res.writeHead(206, {
      ...withRanges,
      'Content-Range': `bytes ${start}-${end}/${size}`,
      'Content-Length': end - start + 1,
    });
    if (req.method === 'HEAD') res.end();
    else pipeFileStream(res, file.abs, range);
  }
}

/** One of the user's files: it may change at any time, so the browser asks again each time, and often gets a 304. */
export function sendUserFile(exchange: Exchange, file: ServedFile, headers: Headers = {}): void {
  const etag = etagOf(file.stat);
  const lastModified = file.stat.mtime.toUTCString();
  const validators = { 'Cache-Control': 'no-cache', 'Last-Modified': lastModified, ETag: etag };
  if (notModified(exchange.req, { etag, lastModified })) exchange.res.writeHead(304, validators).end();
  else streamWithRange(exchange, file, { 'Content-Type': mimeFor(file.abs), ...headers, ...validators });
}

/** Always bounded, so that a file that grows meanwhile cannot overrun the length that was promised. */
function pipeFileStream(res: ServerResponse, abs: string, range: ByteRange): void {
  pipeline(createReadStream(abs, { ...range, highWaterMark: 256 * 1024 }), res, streamEnded);
}

/** After a failure the pipeline has destroyed the response, which is all that the client can still be told. */
function streamEnded(): void {}
