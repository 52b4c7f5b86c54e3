import type { DeliveredFile } from '../message/record.ts';
import { preview } from '../shorten.ts';

export interface UserNavEntry {
  id: string;
  label: string;
  time: string;
}

export interface FileNavEntry extends DeliveredFile {
  time: string;
}

/** What message records and history rows have in common, so that an outline can be drawn from either. */
export interface OutlineSource {
  role: string;
  id?: string;
  name?: string;
  content?: string;
  time?: string;
  file?: Partial<DeliveredFile>;
  meta?: { timestamp?: string; file?: Partial<DeliveredFile> };
}

/** The label of a question in the outline. */
export function clipNavText(text: string | null | undefined, max = 20): string {
  return preview(text, max);
}

function timeOf(record: OutlineSource): string {
  return record.meta?.timestamp || record.time || '';
}

/** The user's questions, oldest first. */
export function historyUserNav(records: readonly OutlineSource[]): UserNavEntry[] {
  return records.flatMap((record) =>
    record.role === 'user' && record.id
      ? { id: record.id, label: clipNavText(record.content), time: timeOf(record) }
      : [],
  );
}

/** The files that the agent delivered, newest first; a file sent twice counts at its latest delivery. */
export function historyFileNav(records: readonly OutlineSource[]): FileNavEntry[] {
  const byPath = new Map<string, FileNavEntry>();
  for (const record of records) {
    if (record.role === 'user' || (record.name && record.name !== 'send_file')) continue;
    const { path, name, size } = record.file ?? record.meta?.file ?? {};
    if (!path) continue;
    byPath.delete(path);
    byPath.set(path, { path, name: name || path.split('/').at(-1) || path, size: size ?? 0, time: timeOf(record) });
  }
  return [...byPath.values()].toReversed();
}
