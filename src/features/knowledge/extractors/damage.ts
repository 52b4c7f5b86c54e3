import { closeSync, fstatSync, openSync, readSync } from 'node:fs';
import { findDirectory, MAX_TAIL } from '../../../platform/foundation/zip/directory.ts';
import { isGarbled } from './garbled.ts';

/** Documents that are archives of their parts. */
const ARCHIVES = new Set(['docx', 'xlsx', 'xlsm', 'pptx', 'pptm', 'odt', 'ods', 'odp', 'epub']);

/** Those with a password are in Microsoft's older container. */
const SIGNATURES = ['504b0304', 'd0cf11e0'];

function readAt(file: number, length: number, position: number): Buffer {
  const bytes = Buffer.alloc(length);
  return bytes.subarray(0, readSync(file, bytes, 0, length, position));
}

/**
 * Tells a document that nothing can be read from, as its end is missing or it never was one. Others are found out by
 * their converters. An empty file is an empty document.
 */
export function isDamagedDocument(path: string, ext: string): boolean {
  if (!ARCHIVES.has(ext)) return false;
  const file = openSync(path, 'r');
  try {
    const { size } = fstatSync(file);
    const start = readAt(file, Math.min(size, 1000), 0);
    const [archive, sealed] = SIGNATURES.map((signature) => start.toString('hex', 0, 4) === signature);
    if (archive) return !findDirectory(readAt(file, Math.min(size, MAX_TAIL), Math.max(0, size - MAX_TAIL)));
    return !sealed && isGarbled(start.toString());
  } finally {
    closeSync(file);
  }
}
