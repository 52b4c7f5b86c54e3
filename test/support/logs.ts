import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { readLogLines } from '../../src/platform/foundation/log/log-files.ts';
import { Logger } from '../../src/platform/foundation/log/logger.ts';
import { tempDir } from './home.ts';

export interface LoggedLine {
  level: string;
  event: string;
  detail: Record<string, unknown>;
}

/** The lines of every main log in a directory. */
export function loggedLines(dir: string): LoggedLine[] {
  return readdirSync(dir)
    .filter((name) => name.startsWith('ostrel-'))
    .flatMap((name) => readLogLines(join(dir, name)))
    .map((line) => JSON.parse(line) as LoggedLine);
}

/** A real logger in a temporary directory, and what it has written so far. */
export function tempLogger(): { logger: Logger; dir: string; lines: () => LoggedLine[] } {
  const dir = tempDir();
  return { logger: new Logger({ dir, level: 'debug' }), dir, lines: () => loggedLines(dir) };
}
