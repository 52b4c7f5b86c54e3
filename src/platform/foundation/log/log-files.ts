import { readFileSync } from 'node:fs';
import { isPlainObject, type JsonObject, parseJson } from '../../../common/json.ts';

/** A main log; `cli-` is the prefix of older versions. */
const MAIN_LOG = /^(?:ostrel|cli)-(?<day>\d{8})(?:-[\w.-]+)?\.jsonl$/;

/** A security log; older versions shared one file a day, without a writer id. */
export const SECURITY_LOG = /^security-(?<day>\d{4}-\d{2}-\d{2})(?:-(?<writer>\d+-[0-9a-f]+))?\.jsonl$/;

/** The `prev` of the first signed line of a file. */
export const GENESIS = 'genesis';

/** A line as read back. Anyone may have written it. */
export type StoredLine = JsonObject;

/** The UTC day of an ISO time, as `yyyymmdd`. */
export function compactDay(iso: string): string {
  return iso.slice(0, 10).replaceAll('-', '');
}

/** The day that a log file's name gives, as `yyyymmdd`; null for any other name. */
export function dayOfLogFile(name: string): string | null {
  const day = (MAIN_LOG.exec(name) ?? SECURITY_LOG.exec(name))?.groups?.day;
  return day ? compactDay(day) : null;
}

export function readLogLines(file: string): string[] {
  return readFileSync(file, 'utf8').split('\n').filter(Boolean);
}

export function readLogLinesOrNone(file: string): string[] {
  try {
    return readLogLines(file);
  } catch {
    return [];
  }
}

/** Null unless the line is a JSON object. */
export function parseLogLine(line: string): StoredLine | null {
  const value = parseJson(line);
  return isPlainObject(value) ? value : null;
}
