import type { SessionListRow } from './protocol/payloads/session.ts';

const SEARCHED_FIELDS = [
  'displayTitle',
  'lastUserMessage',
  'id',
  'workspace',
  'model',
  'taskName',
  'appTitle',
] as const;

/** The test that a search box puts session rows to. A blank text lets every row through. */
export function sessionSearch(text: string): (row: SessionListRow) => boolean {
  const wanted = text.trim().toLowerCase();
  return (row) => !wanted || SEARCHED_FIELDS.some((field) => row[field].toLowerCase().includes(wanted));
}
