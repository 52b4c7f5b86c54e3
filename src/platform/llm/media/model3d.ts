/*
 * Runs 3D model jobs. It builds and checks the request body, and leaves creating, waiting and
 * downloading to the shared job functions, which learn the path and the way to read a result from
 * `MODEL3D`. Generating creates the job first, then hands it to `awaitJob` with the same request,
 * which therefore carries the wait settings too.
 */
import { attachmentName } from '../../net/response-body.ts';
import { readMedia } from '../http.ts';
import { asList } from '../../../common/json.ts';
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
import { unwrapModel3dDownload, type Model3dFile } from './model3d-archive.ts';

export interface Model3dRequest extends JobRequest {
  /** URLs or data URLs. */
  images?: readonly string[];
}

const MODEL3D: JobFamily<Model3dFile> = {
  word: 'model3d',
  path: '/models3d',
  // The response's type and attachment name are passed on as hints; `unwrapModel3dDownload` goes
  // by the bytes, since the body may be an archive.
  async readResult(response) {
    const { buffer, mimeType } = await readMedia(response, 'model/gltf-binary');
    return unwrapModel3dDownload(buffer, { mimeType, filename: attachmentName(response) });
  },
};

export async function createModel3dJob(request: Model3dRequest): Promise<CreatedJob> {
  const { model, prompt, images = [], options } = request;
  const body = withOptions({ model, ...(prompt && { prompt }), ...(images.length > 0 && { images }) }, options);
  // Checked on the merged body, not on the request, so that a prompt or images given through
  // `options` count as well.
  if (!body.prompt && asList(body.images).length === 0) throw new Error('prompt or images is required');
  return createJob(MODEL3D, request, body);
}

export async function getModel3dJob(lookup: JobLookup): Promise<JobState> {
  return toJobState(await fetchJob(MODEL3D, lookup));
}

/** Downloads the model, taking it out of its archive when it comes in one. */
export function downloadModel3d(download: JobDownload): Promise<Model3dFile> {
  return downloadJob(MODEL3D, download);
}

/** Creates a job, waits for it and downloads the model. */
export async function generateModel3d(request: Model3dRequest & JobWait): Promise<JobOutcome<Model3dFile>> {
  return awaitJob(MODEL3D, await createModel3dJob(request), request);
}
