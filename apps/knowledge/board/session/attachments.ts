import type { Entry } from '../../../../src/common/knowledge/entry.ts';
import type { EntryDetail } from '../../../../src/common/knowledge/records.ts';
import { isOcrEligibleBody } from '../../../../src/common/knowledge/queued-text.ts';
import { isWebUrl } from '../../../../src/common/urls.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import { fetchServer, responseError } from '../../../../web/widgets/failed-response.ts';
import { type KnowledgeApi, LONG_CALL } from '../../data/knowledge-api.ts';
import { runtimeAsset } from '../../entries/files.ts';
import type { OpenedDocument } from '../../documents/opened-document.ts';

const TITLE_MAX = 80;
const INGEST_TIMEOUT_MS = 120_000;

/** The board that things are attached to. It has to have an entry: see `makeEntry` of its session. */
export type Host = Pick<OpenedDocument, 'kb' | 'id'>;

interface Placing {
  /** Empty for the title that the file suggests. */
  title?: string;
  /** The document that takes the file, when that is not the board. */
  parent?: string;
  /** Folders to rebuild below it, separated by slashes. */
  dirPath?: string;
}

export type Attachments = ReturnType<typeof createAttachments>;

export const firstLine = (text: string) => text.trim().split('\n', 1).join('').trim().slice(0, TITLE_MAX).trim();

interface Context {
  api: Pick<KnowledgeApi, 'inv' | 'getEntry'>;
  os: Pick<Os, 'fileUrl' | 'upload'>;
}

/** Makes entries that belong to a board. They stay out of the base's tree. A failure rejects, and marks no window. */
export function createAttachments({ api, os }: Context) {
  const place = ({ kb, id }: Host, parent = id) => ({ kb, parent, embedded: true });

  async function create(host: Host, title: string, content = ''): Promise<Entry> {
    const call = { action: 'create', target: 'entry', ...place(host), title, content } as const;
    return (await api.inv(call, { reportError: false })).entry;
  }

  /**
   * Takes in a file of the workspace, or the page at an address. The title has to be given here: a later one would be
   * lost when the extraction ends, and the entry's path with it.
   */
  async function ingest(host: Host, path: string, { title = '', parent, dirPath }: Placing = {}): Promise<EntryDetail> {
    const name = firstLine(title);
    const call = {
      action: 'ingest',
      ...place(host, parent),
      ...(isWebUrl(path) ? { url: path } : { path }),
      ...(name && { title: name }),
      ...(dirPath && { dirPath }),
    } as const;
    const { results } = await api.inv(call, {
      reportError: false,
      ...(isWebUrl(path) ? LONG_CALL : { timeoutMs: INGEST_TIMEOUT_MS }),
    });
    const [{ id = '', error = '' } = {}] = results;
    const entry = id ? await api.getEntry(host.kb, id) : undefined;
    if (!entry) throw new Error(error || path);
    return entry;
  }

  return {
    create,
    ingest,

    /** An own copy of what belongs to another document, as it will go with that. Null for what stands by itself. */
    async copy(host: Host, kb: string, id: string): Promise<Entry | null> {
      const entry = await api.getEntry(kb, id);
      if (!entry || (kb === host.kb && !entry.embedded)) return null;
      const { title, body, summary, assets } = entry;
      const [asset] = assets;
      if (!asset) return create(host, title, body);
      const file = await fetchServer(os.fileUrl(runtimeAsset(kb, id, asset.name)));
      if (!file.ok) throw await responseError(file);
      const { path } = await os.upload(new File([await file.blob()], asset.name));
      const copied = await ingest(host, path, { title });
      // What was tidied up, or said in a recording, is not read from the file again.
      if (!isOcrEligibleBody(body)) {
        const call = { action: 'update', target: 'entry', kb: host.kb, id: copied.id, content: body, summary } as const;
        await api.inv(call, { reportError: false });
      }
      return copied;
    },
  };
}
