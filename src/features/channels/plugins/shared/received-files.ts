import { randomUUID } from 'node:crypto';
import { closeSync, createWriteStream, openSync, readSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { freePath } from '../../../../platform/foundation/free-path.ts';
import { ensureDir } from '../../../../platform/foundation/paths.ts';

const MIB = 2 ** 20;

/** A name from outside, without anything that a path or a file system gives a meaning. */
export function safeFileName(name: string): string {
  // oxlint-disable-next-line no-control-regex
  return name.replace(/[\\/:*?"<>|\u0000-\u001f]/g, '_').slice(-80);
}

interface ReceiveOptions {
  folder: string;
  maxMb: number;
  /** The file's name, told from its first bytes if need be. */
  name: string | ((head: Buffer) => string);
  decipher?: Transform;
  /** Puts the decrypted file right before it gets its name. */
  finish?: (file: string) => void;
}

/** Writes a download to disk as it comes, and gives the file's path. What fails or is too large leaves nothing behind. */
export async function receiveFile(
  body: ReadableStream<Uint8Array> | null,
  { folder, maxMb, name, decipher, finish }: ReceiveOptions,
): Promise<string> {
  async function* limited(source: AsyncIterable<Uint8Array>) {
    let size = 0;
    for await (const chunk of source) {
      size += chunk.length;
      // A cipher's padding adds up to 32 bytes.
      if (size > maxMb * MIB + (decipher ? 32 : 0)) throw new Error(`media exceeds ${maxMb}MB`);
      yield chunk;
    }
  }
  ensureDir(folder);
  const part = join(folder, `.${randomUUID()}.part`);
  try {
    const source = limited(body ?? new Blob([]).stream());
    if (decipher) await pipeline(source, decipher, createWriteStream(part));
    else await pipeline(source, createWriteStream(part));
    finish?.(part);
    const given = typeof name === 'string' ? name : name(headOf(part));
    const path = freePath(join(folder, `${Date.now()}-${safeFileName(given)}`));
    renameSync(part, path);
    return path;
  } catch (error) {
    rmSync(part, { force: true });
    throw error;
  }
}

function headOf(file: string): Buffer {
  const head = Buffer.alloc(16);
  const fd = openSync(file, 'r');
  try {
    return head.subarray(0, readSync(fd, head));
  } finally {
    closeSync(fd);
  }
}
