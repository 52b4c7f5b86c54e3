/*
 * Runs music jobs through the shared job functions, which learn the path and the way to read a
 * result from `MUSIC`. Creating a job renames common options to the endpoint's names and insists
 * on a prompt and a duration; generating adds the wait and the download.
 */
import { readMedia, type MediaBytes } from '../http.ts';
import { awaitJob, createJob, downloadJob, fetchJob, toJobState, withOptions } from './jobs.ts';
import type {
  CreatedJob,
  JobDownload,
  JobFamily,
  JobLookup,
  JobOutcome,
  JobRequest,
  JobState,
  JobWait,
} from './jobs.ts';

const MUSIC: JobFamily<MediaBytes> = {
  word: 'music',
  path: '/audio/generations',
  readResult: (response) => readMedia(response, 'audio/mpeg'),
};

/** Option names that the other media use, and what the music endpoint calls them. */
const ALIASES = { duration: 'audio_duration', response_format: 'audio_format' };

export async function createMusicJob(request: JobRequest): Promise<CreatedJob> {
  const { model, prompt, options } = request;
  if (!prompt?.trim()) throw new Error('prompt is required');
  const body = withOptions({ model, prompt }, options);
  for (const [alias, name] of Object.entries(ALIASES)) {
    // The endpoint's own name wins when both are given. Otherwise the value moves: `{ duration: 30
    // }` becomes `{ audio_duration: 30 }`.
    if (alias in body && !(name in body)) {
      body[name] = body[alias];
      delete body[alias];
    }
  }
  // Has to follow the renaming, or a request that gives its length as `duration` would be refused.
  if (!('audio_duration' in body)) throw new Error('audio_duration is required');
  return createJob(MUSIC, request, body);
}

export async function getMusicJob(lookup: JobLookup): Promise<JobState & { metadata: unknown }> {
  const job = await fetchJob(MUSIC, lookup);
  return { ...toJobState(job), metadata: job.metadata ?? null };
}

export function downloadMusic(download: JobDownload): Promise<MediaBytes> {
  return downloadJob(MUSIC, download);
}

/** Creates a job, waits for it and downloads the piece. */
export async function generateMusic(request: JobRequest & JobWait): Promise<JobOutcome> {
  return awaitJob(MUSIC, await createMusicJob(request), request);
}
