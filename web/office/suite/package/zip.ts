import { crc32 } from '../../../../src/common/crc32.ts';
import { codedError, hasErrorCode } from '../../../../src/common/errors.ts';
import {
  CENTRAL_HEADER,
  DEFLATED,
  dosDateTime,
  END_RECORD,
  LOCAL_HEADER,
  STORED,
} from '../../../../src/common/zip-format.ts';
import { isCompoundFile, readCompoundFile } from '../crypto/compound-file.ts';
import { inflateRawOwn } from './inflate.ts';

export { crc32, inflateRawOwn };

export type Bytes = Uint8Array<ArrayBuffer>;

export interface ZipEntry {
  name: string;
  /** As stored; only 0 (stored) and 8 (deflated) can be read. */
  method: number;
  csize: number;
  /** 0 where the recovery scan could not learn it. */
  usize: number;
  /** Of the local header. */
  loff: number;
  /** Absent for entries that the recovery scan found. It is never checked. */
  crc?: number;
  /** The content. Later calls give the same array, so copy it before changing it. */
  bytes(): Promise<Bytes>;
  text(): Promise<string>;
}

/** Name to entry, in archive order. A name with backslashes leads to its entry under "/" too. */
export type ZipEntries = Map<string, ZipEntry> & {
  /** Set when entries had to be found without the archive's directory. */
  repaired?: boolean;
};

export interface ZipInput {
  name: string;
  data: string | Uint8Array | ArrayBuffer;
  /** Never compress it. */
  store?: boolean;
}

const NOT_A_PACKAGE = 'This file is not a valid Office Open XML (ZIP) package.';

const ZIP64_EXTRA = 1;
const ZIP64_LOCATOR = { signature: 0x07064b50, size: 20 };
const DATA_DESCRIPTOR = { signature: 0x08074b50, size: 16 };
const MAX_16 = 0xffff;
const MAX_32 = 0xffffffff;
const LONGEST_COMMENT = 65_535;
const UTF8_NAME = 0x0800;
const HAS_DESCRIPTOR = 0x0008;
const VERSION = 20;
/** Smaller data is not worth compressing. */
const SMALLEST_DEFLATED = 65;

const PIECE = 2 ** 16;

/** The page has a turn each time so much has been unpacked. Few documents hold as much. */
const TURN = 2 ** 25;

const pageTurn = () => new Promise<void>((resolve) => setTimeout(resolve));

/** What an archive may unpack to, all entries together: a small hostile file could fill the memory otherwise. */
const MAX_UNPACKED = 2 ** 30;

export function encode(text: string): Bytes {
  return new TextEncoder().encode(text);
}

export function decode(bytes: Uint8Array): string {
  return new TextDecoder().decode(bytes);
}

/* ------------------------------------------------------------------ reading */

/** An archive's bytes, and what its entries may still unpack to. */
class Archive {
  readonly bytes: Bytes;
  readonly view: DataView;
  private room: number;
  private sinceTurn = 0;
  private turn: Promise<void> | undefined;

  constructor(bytes: Bytes, room: number) {
    this.bytes = bytes;
    this.room = room;
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  }

  get length(): number {
    return this.bytes.length;
  }

  u16(at: number): number {
    return this.view.getUint16(at, true);
  }

  u32(at: number): number {
    return this.view.getUint32(at, true);
  }

  u64(at: number): number {
    return Number(this.view.getBigUint64(at, true));
  }

  holds({ signature, size }: { signature: number; size: number }, at: number): boolean {
    return at >= 0 && at + size <= this.length && this.u32(at) === signature;
  }

  name(at: number, length: number, flags: number): string {
    const bytes = this.bytes.subarray(at, at + length);
    return flags & UTF8_NAME ? decode(bytes) : Array.from(bytes, (byte) => String.fromCharCode(byte)).join('');
  }

  /** What is stored of an entry. */
  private data({ name, method, loff, dataAt, csize }: EntryRecord): Bytes {
    if (method !== STORED && method !== DEFLATED)
      throw new Error(`Unsupported compression method ${method} in ${name}`);
    if (dataAt === undefined && !this.holds(LOCAL_HEADER, loff)) throw new Error(`Damaged entry ${name}`);
    const start = dataAt ?? loff + LOCAL_HEADER.size + this.u16(loff + 26) + this.u16(loff + 28);
    return this.bytes.subarray(start, start + csize);
  }

  /** Entries that are unpacked side by side share the room. Once it has run out, those still at it stop too. */
  private take(size: number): void {
    this.room -= size;
    if (this.room < 0) throw tooLarge();
  }

  /** Streams alone would not let the page do anything else until all is unpacked. */
  private async takePiece(size: number): Promise<void> {
    this.take(size);
    this.sinceTurn += size;
    if (this.sinceTurn > TURN) {
      this.sinceTurn = 0;
      this.turn = pageTurn();
    }
    await this.turn;
  }

  async unpack(record: EntryRecord): Promise<Bytes> {
    if (record.method !== DEFLATED) return this.unpackNow(record);
    return (await inflateRaw(this.data(record), (size) => this.takePiece(size))) ?? this.unpackNow(record);
  }

  /** The same without a wait, which takes longer. */
  unpackNow(record: EntryRecord): Bytes {
    const data = this.data(record);
    const content = record.method === STORED ? data.slice() : inflateRawOwn(data, record.usize, this.room);
    this.take(content.length);
    return content;
  }
}

interface EntryRecord {
  name: string;
  method: number;
  csize: number;
  usize: number;
  loff: number;
  crc?: number;
  /** Where the content begins; the local header tells where it is absent. */
  dataAt?: number;
}

const TOO_LARGE = 'too-large';
const tooLarge = () => codedError(TOO_LARGE, 'This file holds more than 1 GB of data and can’t be opened.');

/** Refuses at once what says of itself that it is too large. What says less is refused while it is being unpacked. */
export function requireRoom(entries: readonly ZipEntry[]): void {
  if (entries.reduce((sum, { usize }) => sum + usize, 0) > MAX_UNPACKED) throw tooLarge();
}

function entryOf(archive: Archive, record: EntryRecord): ZipEntry {
  const { dataAt: _, ...listed } = record;
  let content: Bytes | undefined;

  async function bytes(): Promise<Bytes> {
    content ??= await archive.unpack(record);
    return content;
  }

  return { ...listed, bytes, text: async () => decode(await bytes()) };
}

interface Directory {
  records: EntryRecord[];
  /** What the end record counts; more than `records` when the directory breaks off. */
  count: number;
}

function endRecordAt(archive: Archive): number {
  const last = archive.length - END_RECORD.size;
  for (let at = last; at >= Math.max(0, last - LONGEST_COMMENT); at--) {
    if (archive.holds(END_RECORD, at)) return at;
  }
  return -1;
}

function readCentralDirectory(archive: Archive): Directory {
  const records: EntryRecord[] = [];
  const end = endRecordAt(archive);
  if (end < 0) return { records, count: 0 };
  let count = archive.u16(end + 10);
  let at = archive.u32(end + 16);
  const locator = end - ZIP64_LOCATOR.size;
  if ((at === MAX_32 || count === MAX_16) && archive.holds(ZIP64_LOCATOR, locator)) {
    const record = archive.u64(locator + 8);
    count = archive.u64(record + 32);
    at = archive.u64(record + 48);
  }
  while (records.length < count && archive.holds(CENTRAL_HEADER, at)) {
    const flags = archive.u16(at + 8);
    const [nameLength, extraLength, commentLength] = [archive.u16(at + 28), archive.u16(at + 30), archive.u16(at + 32)];
    const extraAt = at + CENTRAL_HEADER.size + nameLength;
    const record = {
      name: archive.name(at + CENTRAL_HEADER.size, nameLength, flags),
      method: archive.u16(at + 10),
      crc: archive.u32(at + 16),
      csize: archive.u32(at + 20),
      usize: archive.u32(at + 24),
      loff: archive.u32(at + 42),
    };
    readZip64Extra(archive, record, extraAt, Math.min(extraAt + extraLength, archive.length));
    records.push(record);
    at = extraAt + extraLength + commentLength;
  }
  return { records, count };
}

/** Takes the sizes that do not fit a 32-bit field. */
function readZip64Extra(archive: Archive, record: EntryRecord, from: number, to: number): void {
  for (let at = from; at + 4 <= to; at += 4 + archive.u16(at + 2)) {
    if (archive.u16(at) !== ZIP64_EXTRA) continue;
    let value = at + 4;
    for (const field of ['usize', 'csize', 'loff'] as const) {
      if (record[field] !== MAX_32) continue;
      record[field] = archive.u64(value);
      value += 8;
    }
  }
}

/** The next "PK" from a position on that is followed by `room` bytes or more, itself included; -1 without one. */
function nextMark(archive: Archive, from: number, room: number): number {
  let at = archive.bytes.indexOf(0x50, from);
  while (at >= 0 && archive.bytes[at + 1] !== 0x4b) at = archive.bytes.indexOf(0x50, at + 1);
  return at >= 0 && at + room <= archive.length ? at : -1;
}

/** Where content of unknown length ends: at its descriptor, or at the next header. */
function findDataEnd(archive: Archive, start: number): { csize: number; usize: number; next: number } {
  for (let at = nextMark(archive, start, 16); at >= 0; at = nextMark(archive, at + 1, 16)) {
    const signature = archive.u32(at);
    const csize = at - start;
    if (signature === DATA_DESCRIPTOR.signature && archive.u32(at + 8) === csize) {
      return { csize, usize: archive.u32(at + 12), next: at + DATA_DESCRIPTOR.size };
    }
    if (signature === LOCAL_HEADER.signature || signature === CENTRAL_HEADER.signature) {
      return { csize, usize: 0, next: at };
    }
  }
  return { csize: archive.length - start, usize: 0, next: archive.length };
}

/** The entries as their local headers tell of them, for an archive whose directory is missing or broken. */
function scanLocalHeaders(archive: Archive): EntryRecord[] {
  const records: EntryRecord[] = [];
  let at = 0;
  while (at >= 0 && at + LOCAL_HEADER.size <= archive.length) {
    if (!archive.holds(LOCAL_HEADER, at)) {
      at = nextMark(archive, at + 1, LOCAL_HEADER.size);
      continue;
    }
    const flags = archive.u16(at + 6);
    const method = archive.u16(at + 8);
    const nameLength = archive.u16(at + 26);
    const dataAt = at + LOCAL_HEADER.size + nameLength + archive.u16(at + 28);
    if (dataAt > archive.length) break;
    let found = { csize: archive.u32(at + 18), usize: archive.u32(at + 22), next: dataAt + archive.u32(at + 18) };
    const unknown = flags & HAS_DESCRIPTOR || found.csize === MAX_32 || (found.csize === 0 && method === DEFLATED);
    if (unknown) found = findDataEnd(archive, dataAt);
    const { next, ...sizes } = found;
    records.push({ name: archive.name(at + LOCAL_HEADER.size, nameLength, flags), method, loff: at, dataAt, ...sizes });
    at = Math.max(next, at + LOCAL_HEADER.size);
  }
  return records;
}

/** An archive of 65,536 entries or more may count them modulo that number. */
function listEntries(archive: Archive): { records: EntryRecord[]; repaired: boolean } {
  let directory: Directory;
  try {
    directory = readCentralDirectory(archive);
  } catch {
    // A field pointed outside the file, so the directory is as good as missing.
    directory = { records: [], count: 0 };
  }
  const { records, count } = directory;
  if (records.length > 0 && records.length >= count) return { records, repaired: false };
  const listed = new Set(records.map(({ name }) => name));
  const found = scanLocalHeaders(archive).filter(({ name }) => !listed.has(name));
  return { records: [...records, ...found], repaired: found.length > 0 };
}

/** A binary Office 97 file, or an encrypted package, which may still be opened another way. */
function compoundFileError(bytes: Bytes) {
  let encrypted = false;
  try {
    encrypted = readCompoundFile(bytes).has('EncryptedPackage');
  } catch {
    // Too damaged to have a directory, so there is nothing to decrypt.
  }
  const message = encrypted
    ? 'This file is password-protected.'
    : 'This is a binary Office 97–2003 file, not an Office Open XML package.';
  return Object.assign(codedError('ole', message), { encrypted, bytes });
}

/** Lists an archive's entries. Nothing is unpacked before it is asked for, and in all no more than `limit`. */
export async function read(input: Uint8Array | ArrayBuffer, limit = MAX_UNPACKED): Promise<ZipEntries> {
  const bytes = input instanceof Uint8Array ? (input as Bytes) : new Uint8Array(input);
  if (bytes.length < END_RECORD.size) throw new Error(NOT_A_PACKAGE);
  if (isCompoundFile(bytes)) throw compoundFileError(bytes);
  const archive = new Archive(bytes, limit);
  const { records, repaired } = listEntries(archive);
  const files = records.filter(({ name }) => !name.endsWith('/'));
  if (files.length === 0) {
    throw new Error(archive.holds(LOCAL_HEADER, 0) ? 'This file is damaged and could not be repaired.' : NOT_A_PACKAGE);
  }
  const entries: ZipEntries = new Map();
  for (const record of files) entries.set(record.name, entryOf(archive, record));
  for (const [name, entry] of Array.from(entries)) {
    const slashed = name.replaceAll('\\', '/');
    if (!entries.has(slashed)) entries.set(slashed, entry);
  }
  if (repaired) entries.repaired = true;
  return entries;
}

/** `take` is told of each piece. Null where there is no such stream, or one stricter than need be. */
async function inflateRaw(data: Bytes, take: (size: number) => Promise<void>): Promise<Bytes | null> {
  const chunks: Bytes[] = [];
  let size = 0;
  try {
    const stream = piecesOf(data).pipeThrough(new DecompressionStream('deflate-raw'));
    for await (const chunk of readAll(stream)) {
      size += chunk.length;
      chunks.push(chunk);
      await take(chunk.length);
    }
  } catch (error) {
    if (hasErrorCode(error, TOO_LARGE)) throw error;
    await take(-size);
    return null;
  }
  return join(chunks, size);
}

/** The contents of a small archive within a document, at once. Null for a file of another kind. */
export function unpackNow(bytes: Bytes): Map<string, Bytes> | null {
  if (bytes.length < END_RECORD.size || isCompoundFile(bytes)) return null;
  const archive = new Archive(bytes, MAX_UNPACKED);
  const files = listEntries(archive).records.filter(({ name }) => !name.endsWith('/'));
  return files.length > 0 ? new Map(files.map((record) => [record.name, archive.unpackNow(record)])) : null;
}

/**
 * A stream of the bytes, twice as fast as that of a Blob. The pieces are small because one that unpacks to much more is
 * unpacked whole before anybody can stop it.
 */
function piecesOf(bytes: Bytes): ReadableStream<Bytes> {
  let at = 0;
  return new ReadableStream({
    pull(controller) {
      if (at < bytes.length) controller.enqueue(bytes.subarray(at, (at += PIECE)));
      else controller.close();
    },
  });
}

/** Not every browser lets a stream be iterated. Leaving the loop cancels it. */
async function* readAll(stream: ReadableStream<Bytes>): AsyncGenerator<Bytes> {
  const reader = stream.getReader();
  try {
    for (let next = await reader.read(); !next.done; next = await reader.read()) yield next.value;
  } finally {
    await reader.cancel();
  }
}

async function join(chunks: readonly Bytes[], size: number): Promise<Bytes> {
  const [first] = chunks;
  if (first && chunks.length === 1) return first;
  const bytes = new Uint8Array(size);
  let at = 0;
  for (const chunk of chunks) {
    bytes.set(chunk, at);
    const before = at;
    at += chunk.length;
    if (Math.floor(at / TURN) > Math.floor(before / TURN)) await pageTurn();
  }
  return bytes;
}

/* ------------------------------------------------------------------ writing */

/** Null where the browser cannot compress. */
async function deflateRaw(data: Bytes): Promise<Bytes | null> {
  try {
    const stream = piecesOf(data).pipeThrough(new CompressionStream('deflate-raw'));
    return new Uint8Array(await new Response(stream).arrayBuffer());
  } catch {
    return null;
  }
}

function toBytes(data: ZipInput['data']): Bytes {
  if (typeof data === 'string') return encode(data);
  return data instanceof Uint8Array ? (data as Bytes) : new Uint8Array(data);
}

/** Writes an archive of at most 65,535 entries and 4 GiB. */
export async function write(inputs: readonly ZipInput[], type = 'application/zip'): Promise<Blob> {
  const { time, date } = dosDateTime(new Date());
  const parts: Bytes[] = [];
  const directory: Bytes[] = [];
  let offset = 0;
  let directorySize = 0;
  for (const { name, data, store } of inputs) {
    const content = toBytes(data);
    const deflated = store || content.length < SMALLEST_DEFLATED ? null : await deflateRaw(content);
    const smaller = deflated && deflated.length < content.length ? deflated : null;
    const stored = smaller ?? content;
    const nameBytes = encode(name);

    // Both headers share these fields, from the version that is needed to the length of the extra field.
    const shared = new DataView(new ArrayBuffer(26));
    shared.setUint16(0, VERSION, true);
    shared.setUint16(2, UTF8_NAME, true);
    shared.setUint16(4, smaller ? DEFLATED : STORED, true);
    shared.setUint16(6, time, true);
    shared.setUint16(8, date, true);
    shared.setUint32(10, crc32(content), true);
    shared.setUint32(14, stored.length, true);
    shared.setUint32(18, content.length, true);
    shared.setUint16(22, nameBytes.length, true);

    const local = new Uint8Array(LOCAL_HEADER.size);
    new DataView(local.buffer).setUint32(0, LOCAL_HEADER.signature, true);
    local.set(new Uint8Array(shared.buffer), 4);
    parts.push(local, nameBytes, stored);

    const central = new Uint8Array(CENTRAL_HEADER.size);
    const centralView = new DataView(central.buffer);
    centralView.setUint32(0, CENTRAL_HEADER.signature, true);
    centralView.setUint16(4, VERSION, true);
    central.set(new Uint8Array(shared.buffer), 6);
    centralView.setUint32(42, offset, true);
    directory.push(central, nameBytes);

    offset += local.length + nameBytes.length + stored.length;
    directorySize += central.length + nameBytes.length;
  }
  const end = new DataView(new ArrayBuffer(END_RECORD.size));
  end.setUint32(0, END_RECORD.signature, true);
  end.setUint16(8, inputs.length, true);
  end.setUint16(10, inputs.length, true);
  end.setUint32(12, directorySize, true);
  end.setUint32(16, offset, true);
  return new Blob([...parts, ...directory, end.buffer], { type });
}
