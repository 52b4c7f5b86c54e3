import { shallowReactive } from 'vue';
import type { ListedEntry, TreeNode } from '../../../../src/common/knowledge/records.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import { baseName } from '../../entries/origin.ts';
import type { BoardSession } from '../session/board-session.ts';

/** The documents below one, as a card lists them. */
interface DocumentTree {
  readonly root: string;
  /** The children of each document that was unfolded. */
  readonly layers: Readonly<Record<string, readonly TreeNode[]>>;
  readonly open: ReadonlySet<string>;
  /** How many layers are being read. */
  readonly reading: number;
  readonly isMissing: boolean;
}

export interface DocumentRow extends Pick<ListedEntry, 'id' | 'title' | 'modality' | 'source'> {
  /** How many documents lie below it. */
  count: number;
  isOpen: boolean;
  depth: number;
}

export type DocumentTrees = ReturnType<typeof createDocumentTrees>;

const newTree = (root: string): DocumentTree => ({
  root,
  layers: {},
  open: new Set(),
  reading: 0,
  isMissing: false,
});

function rowsBelow(tree: DocumentTree, parent: string, depth: number): DocumentRow[] {
  return (tree.layers[parent] ?? []).flatMap((entry) => {
    const { id, source, modality, childCount: count } = entry;
    const path = 'path' in entry ? entry.path : '';
    const title = entry.title || baseName(path) || baseName(source);
    const isOpen = tree.open.has(id);
    return [{ id, title, source, modality, count, isOpen, depth }, ...(isOpen ? rowsBelow(tree, id, depth + 1) : [])];
  });
}

/** The documents that the cards of a board list: those of a file zone, or the results of a generation. */
export function createDocumentTrees({ document }: Pick<BoardSession, 'document'>, api: Pick<KnowledgeApi, 'inv'>) {
  const trees = shallowReactive(new Map<string, DocumentTree>());
  /** Cards whose documents are on their way. */
  const filling = shallowReactive(new Set<string>());

  /** Answers that come late meet whatever the card shows by then. */
  function patch(card: string, root: string, change: (tree: DocumentTree) => Partial<DocumentTree>): void {
    const tree = trees.get(card);
    if (tree?.root === root) trees.set(card, { ...tree, ...change(tree) });
  }

  async function readLayer(card: string, parent: string): Promise<void> {
    const { root } = trees.get(card) ?? newTree('');
    patch(card, root, ({ reading }) => ({ reading: reading + 1, isMissing: false }));
    const call = { action: 'list', target: 'entry', kb: document.kb, parent, depth: 1, embedded: true } as const;
    const found = await api.inv(call, { reportError: false }).then(
      ({ tree }) => tree?.children,
      () => undefined,
    );
    patch(card, root, ({ layers, reading }) => ({
      reading: reading - 1,
      ...(found ? { layers: { ...layers, [parent]: found } } : { isMissing: true }),
    }));
  }

  return {
    /** Has a card list the documents below `root`. */
    async show(card: string, root: string): Promise<void> {
      if (trees.get(card)?.root === root) return;
      trees.set(card, newTree(root));
      await readLayer(card, root);
    },

    /** Reads again what a card lists, as something was added. */
    async refresh(card: string): Promise<void> {
      const { root, layers = {} } = trees.get(card) ?? {};
      if (root) await Promise.all([...new Set([root, ...Object.keys(layers)])].map((each) => readLayer(card, each)));
    },

    toggle(card: string, id: string): void {
      const tree = trees.get(card);
      if (!tree) return;
      const open = new Set(tree.open);
      if (!open.delete(id)) open.add(id);
      trees.set(card, { ...tree, open });
      if (open.has(id) && !tree.layers[id]) void readLayer(card, id);
    },

    rows(card: string): DocumentRow[] {
      const tree = trees.get(card);
      return tree ? rowsBelow(tree, tree.root, 0) : [];
    },

    /** `work` brings documents that the card will list. */
    async whileFilling<Answer>(card: string, work: () => Promise<Answer>): Promise<Answer> {
      filling.add(card);
      try {
        return await work();
      } finally {
        filling.delete(card);
      }
    },

    isReading: (card: string): boolean => filling.has(card) || (trees.get(card)?.reading ?? 0) > 0,
    isMissing: (card: string): boolean => trees.get(card)?.isMissing ?? false,
  };
}
