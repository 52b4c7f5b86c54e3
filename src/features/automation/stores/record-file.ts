import { readFileSync, renameSync } from 'node:fs';
import { errorMessage, hasErrorCode } from '../../../common/errors.ts';
import type { JsonObject } from '../../../common/json.ts';
import { asRecord, isRecord, parseJson } from '../../../common/json.ts';
import { reportWriteError, writeJsonOrThrow } from '../../../platform/foundation/json-file.ts';
import { withChangeLock } from '../../../platform/foundation/process/lock.ts';

/**
 * A JSON file that holds one list of records under `key`. Nothing is kept in memory, so a change by another process
 * counts from the next operation.
 */
export function createRecordFile<T extends { id: string }>(
  file: string,
  key: string,
  revive: (stored: JsonObject) => T,
) {
  /** The records, and the way to write back what was made of them. That gives the failure, if there is one. */
  function open(): { records: T[]; save: (records: T[]) => Error | null } {
    const refuse = (error: unknown) => {
      reportWriteError(error, file);
      return new Error(`could not write ${file}: ${errorMessage(error)}`, { cause: error });
    };
    const save = (records: T[]) => {
      try {
        writeJsonOrThrow(file, { [key]: records });
        return null;
      } catch (error) {
        return refuse(error);
      }
    };

    let text: string;
    try {
      text = readFileSync(file, 'utf8');
    } catch (error) {
      // Records that cannot be read just now must not be written over.
      return { records: [], save: hasErrorCode(error, 'ENOENT') ? save : () => refuse(error) };
    }
    const stored = asRecord(parseJson(text))[key];
    if (Array.isArray(stored)) return { records: stored.filter(isRecord).map(revive), save };

    // One typo in a hand-edited file must not cost the user all its records.
    const setAsideAndSave = (records: T[]) => {
      try {
        renameSync(file, `${file}.corrupt-${Date.now()}`);
      } catch (error) {
        return refuse(error);
      }
      return save(records);
    };
    return { records: [], save: text.trim() ? setAsideAndSave : save };
  }

  const alone = <Result>(change: () => Result): Result => withChangeLock(`${file}.lock`, change);

  function demand(failure: Error | null): void {
    if (failure) throw failure;
  }

  return {
    list: (): T[] => open().records,
    get: (id: string): T | null => open().records.find((record) => record.id === id) ?? null,

    /** Replaces the record with that id by what `build` makes of it, or appends a new one. Throws when not saved. */
    put: (id: unknown, build: (existing: T | null) => T): T =>
      alone(() => {
        const { records, save } = open();
        const position = id ? records.findIndex((record) => record.id === id) : -1;
        const record = build(records[position] ?? null);
        demand(save(position < 0 ? [...records, record] : records.with(position, record)));
        return record;
      }),

    /** False when there is no such record. Throws when not saved. */
    remove: (id: string): boolean =>
      alone(() => {
        const { records, save } = open();
        const rest = records.filter((record) => record.id !== id);
        if (rest.length === records.length) return false;
        demand(save(rest));
        return true;
      }),

    /** The bookkeeping of a run, which a failed write must not break off. Null when the record is gone. */
    mark: <Flags extends object>(
      id: string,
      change: (record: T) => Flags,
    ): (T & Flags & { recorded: boolean }) | null =>
      alone(() => {
        const { records, save } = open();
        const record = records.find((candidate) => candidate.id === id);
        if (!record) return null;
        const flags = change(record);
        return { ...record, ...flags, recorded: !save(records) };
      }),
  };
}
