import { readFileSync } from 'node:fs';
import { hasErrorCode } from '../../../common/errors.ts';
import { isPlainObject, type JsonObject } from '../../../common/json.ts';
import { DEFAULT_CONFIG } from './defaults.ts';
import { configDamaged } from './errors.ts';

/**
 * The JSON object in a file. A missing file reads as an empty object unless `missing` is false. A damaged one never
 * does, or the next change of a single key would be saved over all that it still holds.
 */
export function readConfigObject(file: string, { missing = true } = {}): JsonObject {
  let content: unknown;
  try {
    // Some editors begin a file with a byte-order mark.
    content = JSON.parse(readFileSync(file, 'utf8').replace(/^\uFEFF/, ''));
  } catch (error) {
    if (missing && hasErrorCode(error, 'ENOENT')) return {};
    // The parser's message quotes the file, credentials included, so it is no cause to pass on.
    throw configDamaged(error instanceof SyntaxError ? undefined : error);
  }
  if (!isPlainObject(content)) throw configDamaged();
  return content;
}

/** Throws unless each known section that is present is an object. */
export function checkConfigShape(content: JsonObject): void {
  const sections = Object.keys(DEFAULT_CONFIG).map((name) => content[name]);
  if (sections.some((section) => section !== undefined && !isPlainObject(section))) throw configDamaged();
}
