/*
 * Runs video jobs as a thin layer over the shared job functions, which learn the path and the way
 * to read a result from `VIDEO`. Generating creates the job, then passes it to `awaitJob` with the
 * same request, which therefore carries the wait settings too.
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

const VIDEO: JobFamily<MediaBytes> = {
  word: 'video',
  path: '/videos',
  readResult: (response) => readMedia(response, 'video/mp4'),
};

export function createVideoJob(request: JobRequest): Promise<CreatedJob> {
  const { model, prompt, options } = request;
  // The prompt is not checked here; a missing one is handed on as undefined.
  return createJob(VIDEO, request, withOptions({ model, prompt }, options));
}

export async function getVideoJob(lookup: JobLookup): Promise<JobState> {
  return toJobState(await fetchJob(VIDEO, lookup));
}

export function downloadVideo(download: JobDownload): Promise<MediaBytes> {
  return downloadJob(VIDEO, download);
}

/** Creates a job, waits for it and downloads the video. */
export async function generateVideo(request: JobRequest & JobWait): Promise<JobOutcome> {
  return awaitJob(VIDEO, await createVideoJob(request), request);
}
