import { appendFileSync } from 'node:fs';
import { join } from 'node:path';
import { jsonLine } from '../../../common/json.ts';
import { nowIso } from '../../../common/time.ts';
import { ensureDir } from '../paths.ts';
import { type Chain, chainHash, openChain } from './chain.ts';
import { saveTail } from './checkpoints.ts';
import type { LogEvent } from './events.ts';
import { compactDay } from './log-files.ts';
import { redactLoggedText } from './redaction.ts';
import { recordSecurityEvent } from './security-log.ts';

export const LEVELS = { debug: 10, info: 20, warn: 30, error: 40 } as const;

export type LogLevel = keyof typeof LEVELS;

export interface LoggerOptions {
  /** Without it, nothing is written. */
  dir?: string;
  /** An unknown name means "info". */
  level?: string;
  /** Processes that write at the same time need different names, or they break each other's chain. */
  name?: string;
}

/** The writer name for a role that several processes may play at once, such as "chat" or "knowledge". */
export function processWriterName(role: string): string {
  return `${role}-${process.pid}`;
}

function isLevel(name: string): name is LogLevel {
  return Object.hasOwn(LEVELS, name);
}

function redactLogDetail(detail: object): object {
  try {
    const redacted: unknown = JSON.parse(redactLoggedText(JSON.stringify(detail)));
    return typeof redacted === 'object' && redacted !== null ? redacted : {};
  } catch {
    // What cannot be redacted is not written.
    return {};
  }
}

/**
 * Writes redacted JSON lines, one file for each UTC day and writer. Every line is chained to the one before, so
 * that whoever lacks the key cannot edit, insert or cut off lines unnoticed. Only the constructor ever throws.
 */
export class Logger {
  readonly dir: string;
  readonly name: string;
  threshold: number = LEVELS.info;
  #current: { file: string; chain: Chain } | undefined;
  #alerted = false;

  constructor({ dir = '', level = 'info', name = '' }: LoggerOptions = {}) {
    this.dir = dir;
    this.name = name.replace(/[^\w.-]/g, '');
    this.setLevel(level);
    if (dir) ensureDir(dir);
  }

  setLevel(level: string | undefined): void {
    this.threshold = LEVELS[level && isLevel(level) ? level : 'info'];
  }

  log(level: LogLevel, event: LogEvent, detail: object = {}): void {
    if (!this.dir || !isLevel(level) || LEVELS[level] < this.threshold) return;
    try {
      this.#write({ ts: nowIso(), level, event, detail: redactLogDetail(detail) });
    } catch {
      // Logging never disturbs its caller. A lost line leaves the chain whole; a lost checkpoint shows in verifyLog.
    }
  }

  debug(event: LogEvent, detail?: object): void {
    this.log('debug', event, detail);
  }

  info(event: LogEvent, detail?: object): void {
    this.log('info', event, detail);
  }

  warn(event: LogEvent, detail?: object): void {
    this.log('warn', event, detail);
  }

  error(event: LogEvent, detail?: object): void {
    this.log('error', event, detail);
  }

  #write(line: { ts: string; level: LogLevel; event: LogEvent; detail: object }): void {
    const file = join(this.dir, `ostrel-${compactDay(line.ts)}${this.name && `-${this.name}`}.jsonl`);
    const chain = this.#chainOf(file);
    if (!chain.signed) {
      appendFileSync(file, jsonLine({ ...line, chain: 'untrusted' }));
      return;
    }
    const seq = chain.tail.seq + 1;
    const prev = chain.tail.hash;
    const hash = chainHash(chain.key, prev, seq, line);
    appendFileSync(file, jsonLine({ ...line, seq, prev, hash }));
    chain.tail = { seq, hash };
    saveTail(this.dir, chain.key, file, seq, hash);
  }

  #chainOf(file: string): Chain {
    if (this.#current?.file === file) return this.#current.chain;
    const chain = openChain(file);
    this.#current = { file, chain };
    if (!chain.signed) this.#raiseKeyAlert(chain.reason.slice(0, 80));
    return chain;
  }

  #raiseKeyAlert(reason: string): void {
    if (this.#alerted) return;
    this.#alerted = true;
    // Unlike the stream itself, the console swallows a broken pipe.
    console.error('ostrel logkey', reason);
    recordSecurityEvent(
      { logsDir: this.dir },
      { kind: 'log', action: 'logkey', resource: '.logkey', result: 'degraded', rule: reason, reason },
    );
  }
}

/** The logger of whoever was given none. */
export class NullLogger extends Logger {
  constructor() {
    super({ level: 'error' });
  }
}
