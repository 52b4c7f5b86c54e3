/*
 * Takes a package from its local archive to the market's verdict. It opens the session, has the
 * market open an upload if there is none yet, and asks for its status. The parts that the market
 * lacks are then sent in order, the upload is completed, and the status is polled until a verdict
 * comes. Ids and statuses are saved as they arrive, and the market's own list decides which parts
 * are missing, so a repeated call can go on from there.
 */
import { existsSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { hasErrorCode } from '../../../common/errors.ts';
import { asRecord, asText, type JsonObject } from '../../../common/json.ts';
import { MARKET_UPLOAD_CANCELLED } from '../../../common/market.ts';
import { isWholeNumber } from '../../../common/numbers.ts';
import { pause } from '../abort.ts';
import { readRange } from '../archive/chunks.ts';
import { ARCHIVE_KIND, toNumber } from '../archive/format.ts';
import { hasStatus, unwrapApiData } from '../service/answers.ts';
import type { ApiRequest, MarketService } from '../service/api.ts';
import { deleteRemoteUpload, openUploadSession, type UploadJob, uploadRoute } from './upload-session.ts';

/**
 * In milliseconds. A part gets 10 minutes, but the request that withdraws an upload only 5
 * seconds, so a cancel is not held up for long.
 */
const TIMEOUT_MS = { init: 60_000, status: 30_000, part: 600_000, complete: 60_000, cancel: 5000 };
/** The shell gives up on a request that stays silent, and a part may take minutes. */
const HEARTBEAT_MS = 15_000;
/**
 * With any of these the market has the whole archive, so no part needs sending again.
 */
const RECEIVED_WHOLE = ['validating', 'submitted', 'rejected'];

/** The tags of the parts that the market has, by part number. It sends them as a list or as a table. */
function uploadedParts(status: JsonObject): Map<number, string> {
  // Both [{ partNumber: 1, etag: "a" }] and { "1": { etag: "a" } } give 1 → "a". An entry without
  // a tag or a proper number is dropped, and its part counts as not sent.
  const sent = status.parts ?? status.uploadedParts;
  const pairs = Array.isArray(sent)
    ? sent.map((part): [unknown, unknown] => [asRecord(part).partNumber, part])
    : Object.entries(asRecord(sent));
  return new Map(
    pairs
      .map(([number, part]) => [toNumber(number), asText(asRecord(part).etag)] as const)
      .filter(([number, etag]) => isWholeNumber(number, 1) && etag),
  );
}

async function readPart(file: string, start: number, length: number): Promise<Buffer<ArrayBuffer>> {
  const handle = await open(file, 'r');
  const bytes = await readRange(handle, start, length).finally(() => handle.close());
  // A short read means that the archive has shrunk since it was measured.
  if (bytes.length < length) throw new Error('package archive changed while uploading');
  return bytes;
}

async function withProgressHeartbeat<T>(beat: () => void, work: () => Promise<T>): Promise<T> {
  beat();
  // Unref keeps the timer from holding the process open by itself.
  const timer = setInterval(beat, HEARTBEAT_MS).unref();
  try {
    return await work();
  } finally {
    clearInterval(timer);
  }
}

/**
 * Sends a package in parts and waits for the market's verdict, which it gives. After any failure but the user's own
 * cancel, the next call with the same package goes on where this one stopped.
 */
export async function submitArchive(service: MarketService, job: UploadJob): Promise<JsonObject> {
  const { publishProvider, signal, report, pollIntervalMs = 1000, pollTimeoutMs = 0 } = job;
  const session = await openUploadSession(service, job);
  const { state } = session;
  // Neither value changes during a session, so they can be taken out of the live state once.
  const { archiveSize: total, partSize } = state;

  const call = async (pathname: string, request: ApiRequest) =>
    unwrapApiData(await service.api(pathname, { ...request, authMode: 'required', publishProvider, signal }));
  const askStatus = () => call(uploadRoute(state.uploadId), { timeoutMs: TIMEOUT_MS.status });

  // A market that names no size is taken to agree. With different sizes, the same part number
  // would stand for different bytes on each side.
  function requireSamePartSize(answer: JsonObject): void {
    const remote = asText(answer.partSize);
    if (remote && Number(remote) !== partSize) {
      throw new Error(`upload partSize mismatch: local ${partSize}, remote ${remote}`);
    }
  }

  async function init(): Promise<void> {
    const { id, version, archiveSha256: sha256, manifestSha256, signature } = state;
    // Only the descriptions go here. The pictures themselves are packed in the archive.
    const screenshots = job.screenshots.map(({ name, mime, path }) => ({ name, mime, path }));
    const body = {
      ...ARCHIVE_KIND,
      id,
      version,
      size: total,
      sha256,
      partSize,
      manifestSha256,
      signature,
      screenshots,
    };
    report({ phase: 'init', status: 'uploading', loaded: 0, total });
    const answer = await call('/uploads/init', { method: 'POST', body, timeoutMs: TIMEOUT_MS.init });
    requireSamePartSize(answer);
    const uploadId = asText(answer.uploadId);
    if (!uploadId) throw new Error('upload init did not return uploadId');
    // Saved before the first part is sent, so an interruption from here on can be resumed under
    // this id.
    session.save({ uploadId, expiresAt: asText(answer.expiresAt), status: 'uploading' });
  }

  async function catchUp(): Promise<JsonObject> {
    const answer = await askStatus().catch((error: unknown) => {
      // Here the market has dropped the upload, so the local session goes too and the next call
      // starts afresh. After any other error the session stays.
      if (!hasStatus(error, 404, 410)) throw error;
      session.discard();
      throw new Error('upload session expired; retry to start a new upload', { cause: error });
    });
    requireSamePartSize(answer);
    const status = asText(answer.status) || state.status;
    const expiresAt = asText(answer.expiresAt) || state.expiresAt;
    // Completed can only turn true here. A market that still reports an earlier status does not
    // take it back.
    session.save({ status, expiresAt, completed: state.completed || RECEIVED_WHOLE.includes(status) });
    return answer;
  }

  /** True once the package is accepted. Either verdict ends the upload. */
  function isAccepted(answer: JsonObject): boolean {
    // Reads the saved state, not the answer, so the new status must be saved before this is
    // called.
    if (state.status !== 'submitted' && state.status !== 'rejected') return false;
    session.discard();
    if (state.status === 'submitted') return true;
    throw new Error(asText(answer.rejectReason) || asText(answer.error) || 'package upload rejected');
  }

  async function putPart(partNumber: number, rawBody: Buffer<ArrayBuffer>): Promise<string> {
    const answer = await call(`${uploadRoute(state.uploadId)}/parts/${partNumber}`, {
      method: 'PUT',
      rawBody,
      headers: { 'content-type': 'application/octet-stream', 'content-length': String(rawBody.length) },
      timeoutMs: TIMEOUT_MS.part,
    });
    const etag = asText(answer.etag);
    if (!etag) throw new Error(`upload part ${partNumber} did not return etag`);
    return etag;
  }

  async function sendParts(etags: Map<number, string>): Promise<void> {
    if (!existsSync(session.archiveFile)) throw new Error('local upload archive is missing');
    // The last part may be shorter. A total of 20 MiB in parts of 8 MiB makes 3, the third running
    // from 16 to 20.
    const totalParts = Math.ceil(total / partSize);
    for (let partNumber = 1; partNumber <= totalParts; partNumber++) {
      const start = (partNumber - 1) * partSize;
      const end = Math.min(start + partSize, total);
      const reportAt = (loaded: number) =>
        report({ phase: 'upload', status: 'uploading', loaded, total, partNumber, totalParts });
      // A part that the market already has is neither read nor sent, but still moves the progress
      // on.
      if (!etags.has(partNumber)) {
        const bytes = await readPart(session.archiveFile, start, end - start);
        const send = () => putPart(partNumber, bytes);
        etags.set(partNumber, await withProgressHeartbeat(() => reportAt(start), send));
      }
      reportAt(end);
    }
    // Every part up to the total has a tag by now, so a surplus means that the market listed a
    // part number beyond the last one, such as 4 of 3.
    if (etags.size !== totalParts) throw new Error('server upload parts are incomplete');

    // The map holds the market's earlier parts first and the new ones after them, so they are put
    // in order by number.
    const parts = [...etags].sort(([a], [b]) => a - b).map(([partNumber, etag]) => ({ partNumber, etag }));
    report({ phase: 'complete', status: 'completing', loaded: total, total });
    // Saved before the request, since its answer may get lost after the market has acted on it.
    // From here on, a cancel no longer withdraws the upload.
    session.save({ completeStarted: true });
    const request = { method: 'POST', body: { parts }, timeoutMs: TIMEOUT_MS.complete } as const;
    await call(`${uploadRoute(state.uploadId)}/complete`, request);
    // This save also deletes the local archive.
    session.save({ completed: true, status: 'validating' });
  }

  async function awaitVerdict(): Promise<JsonObject> {
    // The time is checked between polls, so a wait can overrun by a request and a pause. The
    // session outlives a timeout, and the next call goes back to waiting.
    for (const start = Date.now(); !pollTimeoutMs || Date.now() - start < pollTimeoutMs;) {
      report({ phase: 'validate', status: 'validating', loaded: total, total });
      const answer = await askStatus();
      const status = asText(answer.status);
      session.save({ status: status || state.status });
      if (isAccepted(answer)) return answer;
      // "uploading" is waited out as well, for a market whose status lags behind the completion.
      if (status !== 'uploading' && status !== 'validating') {
        throw new Error(`unexpected upload status: ${status || 'missing'}`);
      }
      await pause(pollIntervalMs, signal);
    }
    throw new Error('package upload validation timed out');
  }

  async function withdraw(): Promise<void> {
    // The job's signal is left out on purpose: it has already been aborted and would stop this
    // request too.
    const request = { publishProvider, timeoutMs: TIMEOUT_MS.cancel };
    // An upload that the market is not told about expires there by itself.
    if (state.uploadId) await deleteRemoteUpload(service, state.uploadId, request).catch(() => {});
    session.discard();
  }

  try {
    if (!state.uploadId) await init();
    const status = await catchUp();
    if (isAccepted(status)) return status;
    // A stored upload that is already complete goes straight to the waiting.
    if (!state.completed && state.status === 'uploading') await sendParts(uploadedParts(status));
    return await awaitVerdict();
  } catch (error) {
    // Only an abort that carries the cancel code gives the upload up. One with another reason
    // leaves the session in place to be resumed.
    const cancelled = signal?.aborted && hasErrorCode(signal.reason, MARKET_UPLOAD_CANCELLED);
    if (cancelled && !state.completeStarted && !state.completed) await withdraw();
    throw error;
  }
}
