import { isWithin } from '../../src/common/browser-path.ts';
import type { FileChanged, FileEntry, FileInfo, FileListing, FileStat } from '../../src/common/file-api.ts';
import type { Os } from '../../web/shell/api/app-api.ts';
import { HttpError, responseError } from '../../web/widgets/failed-response.ts';
import { TRASH_ROOT } from './browse/places.ts';
import type { Text } from './texts/texts.ts';

/** What becomes of an entry that has the name already. Without a word on it, the transfer is refused. */
export type WhenTaken = 'keepBoth' | 'overwrite';

export type FilesApi = ReturnType<typeof createFilesApi>;

/** The server refused with one of these; anything else means that it wasn't reached, or something graver. */
export function isRefusal(error: unknown, ...status: number[]): error is HttpError {
  return error instanceof HttpError && (status.length === 0 || status.includes(error.status));
}

/** What the window asks of the file API. A refusal rejects with an `HttpError` in the server's words. */
export function createFilesApi({ fileUrl, bus }: Pick<Os, 'fileUrl' | 'bus'>, t: Text) {
  async function ask<Answer>(path: string, op = '', init: RequestInit = {}): Promise<Answer> {
    const response = await fetch(fileUrl(path) + (op && `&op=${op}`), init).catch((cause: unknown) => {
      throw new Error(t('notConnected'), { cause });
    });
    if (!response.ok) throw await responseError(response, response.statusText);
    return response.json();
  }

  /** Gives the entry's new path, which `keepBoth` makes a free one. */
  async function transfer(kind: 'move' | 'copy', from: string, to: string, taken?: WhenTaken): Promise<string> {
    const [op, method] = kind === 'copy' ? ['copy', 'POST'] : ['', 'PATCH'];
    const headers = { 'Content-Type': 'application/json' };
    const body = JSON.stringify({ to, ...(taken && { [taken]: true }) });
    const { path } = await ask<FileChanged>(from, op, { method, headers, body });
    const now = path || to;
    // Nobody goes on working in the trash: what is removed is missed at its old place.
    if (kind === 'move' && !isWithin(now, TRASH_ROOT)) bus.emit('files:moved', { from, to: now });
    return now;
  }

  return {
    transfer,
    list: (path: string) => ask<FileListing>(path),
    info: (path: string) => ask<FileInfo>(path, 'info'),
    stat: (path: string) => ask<FileStat>(path, 'stat'),
    makeFolder: (path: string) => ask<FileChanged>(path, 'mkdir', { method: 'POST' }),
    makeFile: (path: string) => ask<FileChanged>(path, '', { method: 'PUT', body: '' }),
    /** Removes for good, a folder with all it holds. */
    remove: (path: string) => ask<object>(path, '', { method: 'DELETE' }),

    async exists(path: string): Promise<boolean> {
      try {
        await ask<FileEntry>(path, 'stat');
        return true;
      } catch (error) {
        if (isRefusal(error, 404)) return false;
        throw error;
      }
    },
  };
}
