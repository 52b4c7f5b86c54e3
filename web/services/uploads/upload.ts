import { reactive } from 'vue';
import { MIB } from '../../../src/common/human-size.ts';
import { fileNameOf } from '../../../src/common/ref-markers.ts';
import { t } from '../../core/i18n/translate.ts';
import type { Transfer } from '../../core/records/desktop.ts';
import { store } from '../../core/store.ts';
import { notify } from '../notices/notify.ts';
import { findDuplicate } from './duplicates.ts';
import {
  type PieceOptions,
  rawUpload,
  rawUploadChunked,
  type TransportOptions,
  UploadCancelledError,
  type UploadResult,
} from './raw-upload.ts';

const DEDUPED_TOAST_MS = 2600;

/** How long a finished upload stays in the transfers panel. */
const LINGER_MS = { done: 1600, otherwise: 4000 };

export interface UploadOptions extends TransportOptions {
  /** For an app's own data: no transfers panel, no search for a duplicate, and large files go in chunks. */
  silent?: boolean;
}

/** Leaves room for what is put before a name. */
const NAME_BYTES = 200;

type Uploadable = Blob & { name?: string };

let transferCount = 0;

/** Stores a file in the workspace: at `destPath`, or under "uploads/" when there is none. */
export async function uploadFile(file: Uploadable, destPath = '', options: UploadOptions = {}): Promise<UploadResult> {
  const { silent, signal, onProgress, sid } = options;
  const transport = { signal, onProgress, sid };
  if (silent) return rawUploadChunked(file, destPath || defaultPath(file), { ...transport, ...chunking(file.size) });

  const mb = serverLimit(store.maxUploadMb);
  if (file.size > Math.floor(mb * MIB)) throw new Error(t('uploadTooLarge', { mb }));

  const duplicate = await findDuplicate(file, destPath, sid);
  const path = destPath || defaultPath(file);
  // The same content under another name is another file: this month's empty form beside last month's.
  if (!duplicate || uploadedName(duplicate.path) !== uploadedName(path)) return uploadInPanel(file, path, transport);
  notify(t('uploadDeduped', { name: file.name || fileNameOf(duplicate.path) }), '', { timeout: DEDUPED_TOAST_MS });
  return duplicate;
}

/** Writes a piece of a file that is still growing, such as a recording. Pieces have to be sent in order. */
export async function uploadPart(file: Blob, destPath: string, options: PieceOptions = {}): Promise<UploadResult> {
  const { offset = 0, complete, signal, onProgress, sid } = options;
  const baseOffset = Number(offset);
  const dest = String(destPath ?? '');
  if (!Number.isFinite(file?.size) || !dest.trim() || !Number.isSafeInteger(baseOffset) || baseOffset < 0) {
    throw new Error(t('uploadPartInvalid'));
  }
  const piece = { baseOffset, explicitOffset: true, complete: complete === true };
  return rawUploadChunked(file, dest, { signal, onProgress, sid, ...piece, ...chunking(baseOffset + file.size) });
}

/** The chunk sizes for a silent upload that will end at byte `end`, if the server takes that much. */
function chunking(end: number): { chunkLimit: number; chunkBytes: number } {
  const chunkLimit = Math.floor(serverLimit(store.maxUploadMb) * MIB);
  const chunkBytes = Math.floor(serverLimit(store.uploadChunkMb) * MIB);
  const maxBytes = serverLimit(store.silentUploadMaxBytes);
  if (end > maxBytes) throw new Error(t('uploadTooLarge', { mb: Math.round(maxBytes / MIB) }));
  return { chunkLimit, chunkBytes };
}

/** The limits come with the server's state; without them the page has not been connected yet. */
function serverLimit(limit: number | null): number {
  if (limit === null || !Number.isFinite(limit) || limit <= 0) throw new Error(t('connectionLost'));
  return limit;
}

function defaultPath({ name }: Uploadable): string {
  return `uploads/${Date.now()}-${fittingName((name || 'file').replace(/[/\\:*?"<>|\u0000-\u001f]/g, '_'))}`;
}

/** The name without the time that stands before it. */
function uploadedName(path: string): string {
  return fileNameOf(path).replace(/^\d+-/, '');
}

/** File systems hold 255 bytes of a name, and a Chinese character takes three. The extension stays. */
function fittingName(name: string): string {
  const [, stem = '', extension = ''] = /^(.+?)(\.[^.]{1,16})?$/su.exec(name) ?? [];
  const room = NAME_BYTES - new TextEncoder().encode(extension).length;
  const { read } = new TextEncoder().encodeInto(stem, new Uint8Array(room));
  return stem.slice(0, read) + extension;
}

async function uploadInPanel(file: Uploadable, dest: string, options: TransportOptions): Promise<UploadResult> {
  const panel = new AbortController();
  const transfer = reactive<Transfer>({
    id: ++transferCount,
    name: file.name || fileNameOf(dest),
    loaded: 0,
    total: file.size,
    status: 'active',
    abort: () => panel.abort(),
  });
  store.transfers.push(transfer);

  try {
    const result = await rawUpload(file, dest, {
      sid: options.sid,
      signal: options.signal ? AbortSignal.any([panel.signal, options.signal]) : panel.signal,
      onProgress(loaded, total) {
        Object.assign(transfer, { loaded, total });
        options.onProgress?.(loaded, total);
      },
    });
    transfer.status = 'done';
    return result;
  } catch (error) {
    transfer.status = error instanceof UploadCancelledError ? 'cancelled' : 'failed';
    throw error;
  } finally {
    const unlist = () => (store.transfers = store.transfers.filter(({ id }) => id !== transfer.id));
    setTimeout(unlist, transfer.status === 'done' ? LINGER_MS.done : LINGER_MS.otherwise);
  }
}
