// Video, music and 3D models take minutes, so providers make them as jobs: create, poll, download.

import { clamp } from '../../../common/clamp.ts';
import { sleep } from '../../../common/time.ts';
import { jsonPost, pathSegment, requestProvider, type MediaBytes, type ProviderCall } from '../http.ts';
import { asRecord, asText, asTexts, isRecord, type JsonObject } from '../../../common/json.ts';

export interface JobRequest extends ProviderCall {
  model: string;
  prompt?: string;
  /** Further members of the request; absent, null and empty ones are left out. */
  options?: JsonObject;
}

export interface JobWait {
  pollIntervalMs?: number;
  maxWaitMs?: number;
}

export interface JobLookup extends ProviderCall {
  jobId: string;
}

export interface JobDownload extends JobLookup {
  index?: number;
}

export interface CreatedJob {
  jobId: string;
  status: string;
}

export interface JobState {
  status: string;
  urls: string[];
  error: string;
  /** Holds the job's `cost`, where the provider reports it. */
  usage: JsonObject | null;
}

/** The finished medium, or, without a `buffer`, the job that outlived the wait and goes on at the provider. */
export type JobOutcome<Media = MediaBytes> =
  | (Media & { status: 'completed'; jobId: string; usage: JsonObject | null })
  | (CreatedJob & { buffer?: undefined });

/** What sets one family of jobs apart. */
export interface JobFamily<Media> {
  /** Names the family in messages. */
  word: string;
  path: string;
  readResult(response: Response): Promise<Media>;
}

const DONE = new Set(['completed', 'succeeded', 'success']);
const FAILED = new Set(['failed', 'error', 'cancelled', 'canceled', 'expired']);

export const isJobDone = (status: string): boolean => DONE.has(status.toLowerCase());
export const isJobFailed = (status: string): boolean => FAILED.has(status.toLowerCase());

export function withOptions(members: JsonObject, options: JsonObject = {}): Record<string, unknown> {
  const given = Object.entries(options).filter(([, value]) => value != null && value !== '');
  return { ...members, ...Object.fromEntries(given) };
}

export async function createJob(family: JobFamily<unknown>, call: ProviderCall, body: JsonObject): Promise<CreatedJob> {
  const response = await requestProvider(call, family.path, jsonPost(body));
  const job = asRecord(await response.json());
  const jobId = asText(job.id);
  if (!jobId) throw new Error(`${family.word} job response has no id`);
  return { jobId, status: asText(job.status) || 'pending' };
}

export async function fetchJob(family: JobFamily<unknown>, lookup: JobLookup): Promise<JsonObject> {
  const response = await requestProvider(lookup, `${family.path}/${pathSegment(lookup.jobId)}`);
  return asRecord(await response.json());
}

export function toJobState({ status, unsigned_urls, error, usage }: JsonObject): JobState {
  return {
    status: asText(status) || 'unknown',
    urls: asTexts(unsigned_urls),
    error: isRecord(error) ? asText(error.message) || JSON.stringify(error) : asText(error),
    usage: isRecord(usage) ? usage : null,
  };
}

export async function downloadJob<Media>(family: JobFamily<Media>, download: JobDownload): Promise<Media> {
  const path = `${family.path}/${pathSegment(download.jobId)}/content?index=${download.index ?? 0}`;
  return family.readResult(await requestProvider(download, path));
}

/** Polls a created job until it is done, has failed or has outlived the wait. */
export async function awaitJob<Media>(
  family: JobFamily<Media>,
  { jobId, status }: CreatedJob,
  { conf, signal, fetchImpl, pollIntervalMs = 5000, maxWaitMs = 600_000 }: ProviderCall & JobWait,
): Promise<JobOutcome<Media>> {
  const lookup = { conf, signal, fetchImpl, jobId };
  const deadline = Date.now() + maxWaitMs;
  let state = toJobState({ status });
  while (!isJobDone(state.status)) {
    if (isJobFailed(state.status)) {
      throw new Error(`${family.word} job ${jobId} ${state.status}${state.error && `: ${state.error}`}`);
    }
    if (signal?.aborted) throw new DOMException('aborted', 'AbortError');
    const timeLeft = deadline - Date.now();
    if (timeLeft <= 0) return { status: state.status, jobId };
    await sleep(clamp(pollIntervalMs, 1, timeLeft));
    state = toJobState(await fetchJob(family, lookup));
  }
  return { status: 'completed', jobId, ...(await downloadJob(family, lookup)), usage: state.usage };
}
