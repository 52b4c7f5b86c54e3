// Unsaved work that is too large for the app's storage lies in a file of its own: an Office document always, a text
// when it is very long.

import { responseError } from '../../../web/widgets/failed-response.ts';
import { fetchBeyondPage } from '../../../web/widgets/fetch-beyond-page.ts';

const FOLDER = '~/.ostrel/web/appdata/knowledge/office-drafts';
const safe = (text: string) => text.replaceAll(/[^\w-]/g, '_');

/** Where the work on one document lies. `name` is the document's own file name. */
export function officeDraftRel(kb: string, id: string, name: string): string {
  const ext = /\.([a-z0-9]{1,8})$/i.exec(name)?.[1]?.toLowerCase() ?? 'bin';
  return `${FOLDER}/${safe(kb)}.${safe(id)}.${ext}`;
}

export function createDraftFiles(fileUrl: (path: string) => string) {
  return {
    async write(path: string, body: string | Blob, { keepalive = false } = {}): Promise<void> {
      const response = await (keepalive ? fetchBeyondPage : fetch)(fileUrl(path), { method: 'PUT', body });
      if (!response.ok) throw await responseError(response);
    },

    /** Null when it can't be read. */
    async read(path: string): Promise<Blob | null> {
      const response = await fetch(fileUrl(path)).catch(() => null);
      return response?.ok ? response.blob() : null;
    },

    /** A file that stays behind does no harm: the next draft of its document replaces it. */
    remove(path: string): void {
      fetch(fileUrl(path), { method: 'DELETE', keepalive: true }).catch(() => {});
    },
  };
}
