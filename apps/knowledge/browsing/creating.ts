import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import type { Opening } from './opening.ts';
import { CREATE_KINDS, type CreateKind, type CreateKindName } from './rules/create-kinds.ts';
import type { TreeRename } from './tree-rename.ts';
import type { TreeView } from './stores/tree-view.ts';

interface Context {
  state: Pick<WindowState, 'kbId'>;
  api: Pick<KnowledgeApi, 'inv'>;
  tr: Tr;
  run: Running['run'];
  tree: TreeView;
  opening: Pick<Opening, 'openEntry'>;
  rename: TreeRename;
  refreshTree(): Promise<unknown>;
}

/** Makes new documents. Each is stored at once, opened in a tab, and named in the tree. */
export function createCreating({ state, api, tr, run, tree, opening, rename, refreshTree }: Context) {
  return async function createEntry(name: CreateKindName, parent = ''): Promise<void> {
    const { title, modality, blank }: CreateKind = CREATE_KINDS[name];
    const kb = state.kbId.value;
    await run(async () => {
      const call = { action: 'create', target: 'entry', kb, title: tr(title), modality, parent } as const;
      const { entry } = await api.inv(blank ? { ...call, blank } : call);
      if (kb !== state.kbId.value) return;
      await refreshTree();
      if (parent) await tree.expandTo(entry.id);
      // Editors take the keyboard when they open, so the name comes last.
      await opening.openEntry(entry.id, null, { newTab: true });
      rename.start(entry);
    });
  };
}
