import type { DatabaseSync, SQLInputValue, StatementSync } from 'node:sqlite';
import { clamp } from '../../../common/clamp.ts';
import { errorCode, errorMessage } from '../../../common/errors.ts';

/** Looked up and not imported, so that a runtime without SQLite loses the knowledge bases and nothing else. */
export const sqlite = () => process.getBuiltinModule('node:sqlite');

export function sqliteAvailable(): boolean {
  try {
    return typeof sqlite().DatabaseSync === 'function';
  } catch {
    return false;
  }
}

const BUSY_TIMEOUT_MS = 5000;

/** The values to bind, in order; a list stands for its items. */
type Params = (SQLInputValue | SQLInputValue[])[];

/** Follows `IN` to test against a list of any length, which is bound as one parameter by `jsonList`. */
export const LIST = '(SELECT value FROM json_each(?))';

export const jsonList = (values: Iterable<string>): string => JSON.stringify([...values]);

/** A condition that confines a column to the listed values, and its parameters; without a list it always holds. */
export function confinedTo(column: string, values: Iterable<string> | null | undefined): [string, string[]] {
  return values ? [`${column} IN ${LIST}`, [jsonList(values)]] : ['1', []];
}

/** A number of rows to ask for: whole and at least 1, with `fallback` for zero and for none. */
export function rowCount(count: number | undefined, fallback: number): number {
  return clamp(Math.floor(count || fallback), 1, Number.MAX_SAFE_INTEGER);
}

export function isBusyError(error: unknown): boolean {
  return /SQLITE_(?:BUSY|LOCKED)|database (?:table )?is locked/.test(`${errorCode(error)} ${errorMessage(error)}`);
}

/** A connection that prepares each statement once. The type of a row is the caller's word for what its SQL selects. */
export class Connection {
  readonly raw: DatabaseSync;
  readonly #statements = new Map<string, StatementSync>();

  constructor(file: string, { readOnly = false } = {}) {
    this.raw = new (sqlite().DatabaseSync)(file, { readOnly, timeout: BUSY_TIMEOUT_MS });
  }

  #prepared(sql: string): StatementSync {
    let statement = this.#statements.get(sql);
    if (!statement) this.#statements.set(sql, (statement = this.raw.prepare(sql)));
    return statement;
  }

  #rows(sql: string, params: Params, asArrays: boolean): unknown[] {
    const statement = this.#prepared(sql);
    statement.setReturnArrays(asArrays);
    return statement.all(...params.flat());
  }

  all<Row>(sql: string, ...params: Params): Row[] {
    return this.#rows(sql, params, false) as Row[];
  }

  /** Rows as lists of their columns: cheaper than records, and pairs make a map as they are. */
  tuples<Row extends unknown[]>(sql: string, ...params: Params): Row[] {
    return this.#rows(sql, params, true) as Row[];
  }

  /** Rows as ordinary objects, fit to be handed out; those of `all` have no prototype. */
  records<Row>(sql: string, ...params: Params): Row[] {
    return this.all<Row>(sql, ...params).map((row) => ({ ...row }));
  }

  get<Row>(sql: string, ...params: Params): Row | undefined {
    return this.all<Row>(sql, ...params)[0];
  }

  /** The first column of every row. */
  column<Value = string>(sql: string, ...params: Params): Value[] {
    return this.tuples<[Value]>(sql, ...params).map(([value]) => value);
  }

  value<Value = string>(sql: string, ...params: Params): Value | undefined {
    return this.column<Value>(sql, ...params)[0];
  }

  /** Counts the rows of `source`, which is what follows `FROM`. */
  count(source: string, ...params: Params): number {
    return this.value<number>(`SELECT count(*) FROM ${source}`, ...params) ?? 0;
  }

  /** Whether `source`, which is what follows `FROM`, has a row. */
  has(source: string, ...params: Params): boolean {
    return this.value(`SELECT 1 FROM ${source} LIMIT 1`, ...params) !== undefined;
  }

  /** Gives the number of rows changed. */
  run(sql: string, ...params: Params): number {
    return Number(this.#prepared(sql).run(...params.flat()).changes);
  }

  /** Gives the new row's id. */
  insert(sql: string, ...params: Params): number {
    return Number(this.#prepared(sql).run(...params.flat()).lastInsertRowid);
  }

  exec(sql: string): void {
    this.raw.exec(sql);
  }

  /** Runs upkeep that may fail without harm, such as a checkpoint that a reader is in the way of. */
  attempt(sql: string): void {
    try {
      this.exec(sql);
    } catch {
      // The data is as it was, and the next attempt may succeed.
    }
  }

  /** Changes whenever another connection has committed, and only then. */
  dataVersion(): number {
    return this.value<number>('PRAGMA data_version') ?? 0;
  }

  /** Takes the write lock at once, so that it fails before doing anything or not for a lock at all. */
  transaction<T>(work: () => T): T {
    this.run('BEGIN IMMEDIATE');
    try {
      const result = work();
      this.run('COMMIT');
      return result;
    } catch (error) {
      this.attempt('ROLLBACK');
      throw error;
    }
  }

  get isOpen(): boolean {
    return this.raw.isOpen;
  }

  close(): void {
    this.#statements.clear();
    if (this.isOpen) this.raw.close();
  }
}

/** Two connections that both switch a new file's journal deadlock, and SQLite fails one without waiting. */
export function useWriteAheadLog(db: Connection): void {
  const deadline = Date.now() + BUSY_TIMEOUT_MS;
  for (;;) {
    try {
      return db.exec('PRAGMA journal_mode = WAL');
    } catch (error) {
      if (!isBusyError(error) || Date.now() > deadline) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 5);
    }
  }
}

/** Step n brings the database to version n. */
export function migrate(db: Connection, steps: readonly string[]): void {
  const version = () => db.value<number>('PRAGMA user_version') ?? 0;
  while (version() < steps.length) {
    db.transaction(() => {
      // Read again under the lock: another process may have taken this step meanwhile.
      const current = version();
      const step = steps[current];
      if (step) db.exec(`${step}; PRAGMA user_version = ${current + 1}`);
    });
  }
}

/** Opens a database for writing; when `setUp` fails, nothing is left open. */
export function openDatabase(file: string, setUp: (db: Connection) => void): Connection {
  const db = new Connection(file);
  try {
    setUp(db);
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}
