import type { IngestAnswer } from '../data/tool-answers.ts';
import type { Tr } from '../texts/dictionary.ts';

/** The most refusals that the notice at the end spells out. */
const SHOWN_FAILURES = 5;

export interface ImportJob {
  total: number;
  /** Finished files, whatever came of them. */
  done: number;
  /** The file that is being imported. */
  name: string;
  created: number;
  updated: number;
  skipped: number;
  failed: number;
  /** Why files could not be imported, or not be read, each naming its file. */
  failures: string[];
  /** Files beyond the limit, which are left out. */
  omitted: number;
  phase: 'running' | 'paused' | 'cancel';
  /** It ends without a notice. */
  silent: boolean;
}

export const newImportJob = (total: number, name = ''): ImportJob => ({
  total,
  done: 0,
  name,
  created: 0,
  updated: 0,
  skipped: 0,
  failed: 0,
  failures: [],
  omitted: 0,
  phase: 'running',
  silent: false,
});

export function noteFailure(job: ImportJob, name: string, reason: string): void {
  const text = reason.trim();
  job.failures.push(text.includes(name) ? text : `${name}: ${text}`);
}

/** Counts what the base has made of a file or a folder. */
export function noteAnswer(job: ImportJob, { summary, results }: Partial<IngestAnswer>): void {
  for (const count of ['created', 'updated', 'skipped', 'failed'] as const) job[count] += summary?.[count] ?? 0;
  for (const { error, source } of results ?? []) if (error?.trim()) noteFailure(job, source, error);
}

function listFailures({ failures }: ImportJob, tr: Tr): string[] {
  const hidden = failures.length - SHOWN_FAILURES;
  return [...failures.slice(0, SHOWN_FAILURES), ...(hidden > 0 ? [tr('importMoreFailures', { n: hidden })] : [])];
}

/** "3 new, 0 updated" says no more than "3 new". */
function withoutZeros(counts: string): string {
  const [separator] = /, |，/.exec(counts) ?? [', '];
  const parts = counts.split(separator);
  const telling = parts.filter((part) => !/\b0\b/.test(part));
  return telling.length > 0 ? telling.join(separator) : counts;
}

/** What the user is told at the end. An import of which nothing came says only why. */
export function importFinishText(tr: Tr, job: ImportJob): string {
  const failures = listFailures(job, tr);
  const isRefused = job.failed > 0 && job.created + job.updated === 0 && failures.length > 0;
  const { created, updated, skipped, failed, omitted } = job;
  const counts = withoutZeros(tr('importDone', { created, updated, skipped, failed }));
  const outcome = [counts, tr('importIndexHint')].join(' · ');
  const missing = omitted > 0 ? [tr('importOmitted', { n: omitted })] : [];
  return [...(isRefused ? [] : [outcome]), ...missing, ...failures].join('\n');
}
