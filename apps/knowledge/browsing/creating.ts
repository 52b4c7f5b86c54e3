import { isWebUrl } from '../../../src/common/urls.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import { type KnowledgeApi, LONG_CALL } from '../data/knowledge-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import type { Opening } from './opening.ts';
import { CREATE_KINDS, type CreateKind, type CreateKindName } from './rules/create-kinds.ts';
import type { TreeRename } from './tree-rename.ts';
import type { TreeView } from './stores/tree-view.ts';

interface Context {
  os: Pick<Os, 'prompt' | 'notify'>;
  state: Pick<WindowState, 'kbId' | 'kbMeta' | 'parentId'>;
  api: Pick<KnowledgeApi, 'inv'>;
  tr: Tr;
  run: Running['run'];
  tree: TreeView;
  opening: Pick<Opening, 'openEntry' | 'openNewBoard'>;
  rename: Pick<TreeRename, 'name'>;
  /** Puts the keyboard into the new document. */
  begin(): void;
  refreshTree(): Promise<unknown>;
  /** Shows the entry's row in the tree. */
  reveal(id: string): Promise<unknown>;
}

/** Makes new documents. Each is stored at once, opened in a tab, and named in the tree, but a board when it is saved. */
export function createCreating(context: Context) {
  const { os, state, api, tr, run, tree, opening, rename, begin, refreshTree, reveal } = context;
  const isReadonly = () => !state.kbId.value || state.kbMeta.value?.visibility === 'readonly';

  return {
    async createEntry(name: CreateKindName = 'text', parent = ''): Promise<void> {
      const { title, modality, blank }: CreateKind = CREATE_KINDS[name];
      const kb = state.kbId.value;
      if (isReadonly()) return;
      if (name === 'canvas') {
        await opening.openNewBoard(tr(title), parent);
        return;
      }
      await run(async () => {
        const call = { action: 'create', target: 'entry', kb, title: tr(title), modality, parent } as const;
        const { entry } = await api.inv(blank ? { ...call, blank } : call);
        if (kb !== state.kbId.value) return;
        if (parent) tree.unfold(parent);
        await refreshTree();
        // Editors take the keyboard when they open, so the name comes last.
        await opening.openEntry(entry.id, null, { newTab: true });
        await reveal(entry.id);
        if (!rename.name(entry)) begin();
      });
    },

    /** Brings in a page of the web, by default below the folder on show. */
    async newLink(parent = state.parentId.value): Promise<void> {
      const kb = state.kbId.value;
      if (isReadonly()) return;
      const fields = [{ message: tr('newLinkAsk') }, { message: tr('newLinkTitle') }];
      const [url = '', title = ''] = ((await os.prompt('', '', tr('newLink'), fields)) ?? []).map((text) =>
        text.trim(),
      );
      if (!url) return;
      if (!isWebUrl(url)) {
        os.notify(tr('badUrl'), url, { type: 'error', channel: 'toast' });
        return;
      }
      await run(async () => {
        const { results } = await api.inv({ action: 'ingest', kb, url, parent, ...(title && { title }) }, LONG_CALL);
        const [{ status, error = '', id = '' } = {}] = results;
        if (status === 'failed') throw new Error(error || tr('badUrl'));
        if (kb !== state.kbId.value) return;
        await refreshTree();
        if (id) await opening.openEntry(id);
      });
    },
  };
}
