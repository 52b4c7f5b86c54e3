import { t } from '../../core/i18n/translate.ts';
import { fileUrl } from '../files/file-urls.ts';

export interface UploadResult {
  path: string;
  size: number;
  /** The server had this content already, so nothing was sent. */
  deduped?: true;
}

export interface TransportOptions {
  signal?: AbortSignal;
  onProgress?: (loaded: number, total: number) => void;
  /** The session in whose workspace the path is resolved. */
  sid?: string;
}

export interface PieceOptions extends TransportOptions {
  /** Where in the file the bytes go. 0 begins the file afresh. */
  offset?: number;
  /** These are the file's last bytes. */
  complete?: boolean;
}

export interface ChunkOptions extends TransportOptions {
  /** The most that the server takes in one request. */
  chunkLimit: number;
  chunkBytes: number;
  baseOffset?: number;
  /** `file` is a piece of a longer file, to be written at `baseOffset`; `complete` then says if it is the last. */
  explicitOffset?: boolean;
  complete?: boolean;
}

/** Callers look for `aborted` to keep quiet about an upload that the user stopped. */
export class UploadCancelledError extends Error {
  readonly aborted = true;

  constructor() {
    super(t('uploadCancelled'));
  }
}

/** One PUT request. It is not made with `fetch`, which cannot report the progress of an upload. */
export function rawUpload(file: Blob, dest: string, options: PieceOptions = {}): Promise<UploadResult> {
  const { signal, onProgress, sid = '', offset, complete } = options;
  if (signal?.aborted) return Promise.reject(new UploadCancelledError());

  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    const abort = () => request.abort();
    signal?.addEventListener('abort', abort);
    request.onloadend = () => signal?.removeEventListener('abort', abort);
    request.upload.onprogress = ({ loaded, total }) => onProgress?.(loaded, total || file.size);
    request.onerror = () => reject(new Error(t('uploadFailed')));
    request.onabort = () => reject(new UploadCancelledError());
    request.onload = () => {
      const answer: Partial<UploadResult> & { error?: string } = request.response ?? {};
      const ok = request.status >= 200 && request.status < 300;
      if (ok) resolve({ path: answer.path || dest, size: answer.size ?? file.size });
      else reject(new Error(answer.error || t('uploadFailed')));
    };

    const place = (offset === undefined ? '' : `&offset=${offset}`) + (complete ? '&complete=1' : '');
    request.open('PUT', fileUrl(dest, { sid }) + place);
    request.responseType = 'json';
    request.send(file);
  });
}

/** Whether to cut a file, and into chunks of what size: never more than one request may carry. */
export function silentChunkPlan(fileSize: number, requestLimit: number, chunkBytes: number) {
  const limit = Math.max(1, requestLimit || 1);
  const chunkSize = Math.min(limit, Math.max(1, chunkBytes || limit));
  return { chunk: fileSize > chunkSize, chunkSize };
}

/** Sends a file in as many requests as it takes, one after another, without ever reading it into memory. */
export async function rawUploadChunked(file: Blob, dest: string, options: ChunkOptions): Promise<UploadResult> {
  const { chunkLimit, chunkBytes, baseOffset = 0, explicitOffset = false, complete = true, ...transport } = options;
  const { chunk, chunkSize } = silentChunkPlan(file.size, chunkLimit, chunkBytes);
  if (!chunk) return rawUpload(file, dest, explicitOffset ? { ...transport, offset: baseOffset, complete } : transport);

  for (let start = 0; start < file.size; start += chunkSize) {
    const end = Math.min(file.size, start + chunkSize);
    await rawUpload(file.slice(start, end), dest, {
      ...transport,
      offset: baseOffset + start,
      complete: end === file.size && (complete || !explicitOffset),
      onProgress: (loaded) => transport.onProgress?.(start + loaded, file.size),
    });
  }
  return { path: dest, size: baseOffset + file.size };
}
