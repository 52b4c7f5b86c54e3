/*
 * Ties each opened board to the documents behind its cards and gives the window one object for
 * previews, drops and zone filling. When a board opens, its cards begin to be followed and a set
 * of document trees is made for it, kept by session. Those trees are filled whenever the board
 * settles and read again after changes to its knowledge base. Drops and picked files share one
 * context, through which they reach the same trees.
 */
import { type InjectionKey, onScopeDispose, watch } from 'vue';
import type { CanvasNode } from '../../../../src/common/board/model/records.ts';
import type { Shell } from '../../../../web/app-kit/shell.ts';
import { createTimer } from '../../../../web/widgets/lifetime.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import type { EditorApi } from '../../documents/editor-api.ts';
import type { Tr } from '../../texts/dictionary.ts';
import { collectPickedFiles } from '../../tree/collect-files.ts';
import type { BrowsePort } from '../../window/browse-port.ts';
import type { Status } from '../../window/status.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import type { BoardSession } from '../session/board-session.ts';
import type { Boards } from '../session/boards.ts';
import { createDocumentTrees, type DocumentTrees } from './document-trees.ts';
import { followCards } from './follow-cards.ts';
import { createPreviews } from './previews.ts';
import { type DropContext, fillZone, readDrop, takeDrop } from './take-drop.ts';

export type BoardFiles = ReturnType<typeof createBoardFiles>;
export const BOARD_FILES: InjectionKey<BoardFiles> = Symbol('files on boards');

/** A burst of changes makes one look. */
const LOOK_AGAIN_MS = 800;

interface Context {
  shell: Shell;
  tr: Tr;
  api: KnowledgeApi;
  boards: Pick<Boards, 'onOpen' | 'attachments' | 'places'>;
  editor: Pick<EditorApi, 'save'>;
  browse: Pick<BrowsePort, 'jumpTo' | 'refreshTree'>;
  status: Status;
}

/** What lies behind the cards of the window's boards, and what is dropped on them. */
export function createBoardFiles({ shell, tr, api, boards, editor, browse, status }: Context) {
  const { os } = shell;
  // Weakly keyed, so a session that is let go takes its trees along without any cleanup here.
  const trees = new WeakMap<BoardSession, DocumentTrees>();

  /** Lists the documents of each section that has one, and of each card whose results are several. */
  function listDocuments(board: BoardSession): void {
    const listed = createDocumentTrees(board, api);
    trees.set(board, listed);
    // A section's own document wins over the root of a generation: doc 'a' with gen root 'b' lists
    // 'a', and a card with neither gets '' and is skipped.
    const roots = () => board.doc.value.nodes.flatMap(({ id, doc, gen }) => [{ id, root: doc ?? gen?.root ?? '' }]);
    watch(
      board.settled,
      () => {
        // Cheap to repeat on each settling, as `show` returns at once while the root is unchanged.
        for (const { id, root } of roots()) if (root) void listed.show(id, root);
      },
      { immediate: true },
    );
    const timer = createTimer(LOOK_AGAIN_MS);
    const lookAgain = () =>
      timer.start(() => {
        for (const { id, root } of roots()) if (root) void listed.refresh(id);
      });
    // Changes in other knowledge bases are ignored, and the listener goes with the scope.
    onScopeDispose(os.bus.on('ev:knowledge_changed', ({ kb }) => kb === board.document.kb && lookAgain()));
  }

  // Both calls register watchers and disposers, so this has to run in a scope that ends with the
  // board.
  boards.onOpen((board) => {
    followCards(board, { api, os });
    listDocuments(board);
  });

  function treesOf(board: BoardSession): DocumentTrees {
    const found = trees.get(board);
    if (!found) throw new Error('The board is not open');
    return found;
  }

  const context: DropContext = {
    os,
    tr,
    api,
    places: boards.places,
    status,
    treesOf,
    attachments: boards.attachments,
    refreshTree: browse.refreshTree,
    tellFailed(names) {
      if (names.length === 0) return;
      os.notify(tr('canvasDropFailedTitle'), tr('canvasDropFailed', { names: names.join('\n') }), { type: 'warn' });
    },
  };

  return {
    treesOf,
    /** Files can be dropped into it. One that has no document yet is known by its name. */
    isZone: ({ type, doc, label }: CanvasNode) => type === 'group' && (Boolean(doc) || label === tr('canvasRegion')),
    ...createPreviews({ os, api, browse, save: editor.save }),

    /** To be called while the drop event is being handled. */
    drop(surface: BoardSurface, event: DragEvent): void {
      if (!event.dataTransfer) return;
      // The drop is read before anything is awaited, as the browser empties the transfer once the
      // event is over.
      void takeDrop(surface, readDrop(event.dataTransfer), surface.pointAt(event), context);
    },

    async fillZone(surface: BoardSurface, zone: string, files: readonly File[]): Promise<void> {
      // The inner call is the imported function, not this method. An empty list of failures shows
      // nothing.
      context.tellFailed(await fillZone(surface, zone, collectPickedFiles(files), context));
    },
  };
}
