/*
 * Reads what a drop on the board carries and turns it into cards or documents. readDrop takes
 * everything out of the browser's transfer at once, and takeDrop works on that snapshot later,
 * after awaits. Tree documents take a path of their own and end the work. Otherwise board files
 * are imported first, then folders become list cards, then loose files get cards, with y carried
 * downwards between these bands. Placing and filling overlap: the fillings are collected as
 * promises of failed names, and takeDrop reports them together at the end.
 */
import { dropCardSize, fileKind } from '../../../../src/common/board/editing/input-rules.ts';
import { addFileNode } from '../../../../src/common/board/editing/cards.ts';
import { newGroup } from '../../../../src/common/board/editing/sections.ts';
import { bottomOf, boundsOf } from '../../../../src/common/board/geometry/boxes.ts';
import { createFlow } from '../../../../src/common/board/layout/flow.ts';
import { isGroup } from '../../../../src/common/board/model/canvas.ts';
import type { CanvasNode, Point } from '../../../../src/common/board/model/records.ts';
import { fileNameOf } from '../../../../src/common/ref-markers.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import { type DraggedEntry as WorkspaceItem, OSTREL_ENTRY_MIME } from '../../../../web/chat/entry/drag-payloads.ts';
import { splitLocalDrop } from '../../../../web/services/files/local-files.ts';
import { type KnowledgeApi, LONG_CALL } from '../../data/knowledge-api.ts';
import { supplyMount } from '../../import/supply-mount.ts';
import { type Collected, collectDroppedFiles } from '../../tree/collect-files.ts';
import { type DraggedEntry, TREE_DRAG_TYPE } from '../../tree/drag-payloads.ts';
import { parseTreeDragItems, parseWorkspaceDrag } from '../../tree/read-drag.ts';
import { selectedItems } from '../commands/selected.ts';
import { bindZone } from '../commands/zones.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import { itemAt } from '../scene/picking.ts';
import type { BoardSession } from '../session/board-session.ts';
import type { DocumentTrees } from './document-trees.ts';
import { fillDocument, type FillingContext } from './fill-document.ts';
import { importBoardFiles, isBoardFile } from './import-board-files.ts';
import { placeFiles, type PlacingContext } from './place-files.ts';

const ROW_WIDTH = 1040;
const GAP = 40;
const LIST_SIZE = { width: 320, height: 360 };

/** What was dropped. The browser empties a drop when its event is over, so all is taken from it at once. */
export interface Dropped {
  /** Documents of the tree. */
  entries: readonly DraggedEntry[];
  /** Files and folders of the workspace. */
  workspace: readonly WorkspaceItem[];
  /** Of the user's own computer. */
  files: readonly File[];
  folders: readonly FileSystemEntry[];
}

/**
 * The first drag type that yields any items wins, and only then are its items narrowed to entries.
 * If that list holds other kinds alone, the later types are not tried and the drop is read as
 * workspace items and local files.
 */
export function readDrop(transfer: DataTransfer): Dropped {
  const items = [TREE_DRAG_TYPE, OSTREL_ENTRY_MIME, 'text/plain'].map((type) =>
    parseTreeDragItems(transfer.getData(type)),
  );
  const entries = (items.find((found) => found.length > 0) ?? []).filter((item) => item.kind === 'entry');
  if (entries.length > 0) return { entries, workspace: [], files: [], folders: [] };
  const { files, dirs: folders } = splitLocalDrop(transfer);
  return { entries, workspace: parseWorkspaceDrag(transfer), files, folders };
}

export interface DropContext extends PlacingContext, FillingContext {
  os: Pick<Os, 'upload' | 'mounts'>;
  api: Pick<KnowledgeApi, 'inv'>;
  treesOf(board: BoardSession): DocumentTrees;
  refreshTree(): Promise<unknown>;
  /** Names what could not be taken in. */
  tellFailed(names: readonly string[]): void;
}

/** The file zone at a point, unless another card lies there. */
function zoneAt({ scene, board, item, tr }: BoardSurface, at: Point): CanvasNode | undefined {
  // A group counts as a zone when it already has a document or still bears the translated default
  // label. A renamed group without a document is therefore no zone, and files dropped on it get
  // cards instead.
  const found = item(itemAt(scene.value.index, at, board.camera.value.zoom)?.id ?? '');
  if (found?.kind !== 'node' || !isGroup(found.record)) return undefined;
  return found.record.doc || found.record.label === tr('canvasRegion') ? found.record : undefined;
}

/** Documents of the base come as they are. Those with documents below them are listed. */
async function placeEntries(
  { board, tr }: BoardSurface,
  entries: readonly DraggedEntry[],
  at: Point,
  { api }: DropContext,
): Promise<void> {
  const { kb } = board.document;
  const flow = createFlow({ ...at, maxWidth: ROW_WIDTH });
  // The entries are read together, but Promise.all keeps the order of the drop. One that can't be
  // read yields an empty list, which flat() removes, so it takes up no room in the flow.
  const read = await Promise.all(
    entries.map(async ({ id, title, path }) => {
      const answer = await api
        .inv({ action: 'get', target: 'entry', kb, id }, { reportError: false })
        .catch(() => null);
      return answer ? [{ id, title: answer.entry.title || title, path: answer.entry.path || path, ...answer }] : [];
    }),
  );
  const ids: string[] = [];
  board.change(({ doc }) => {
    let next = doc;
    for (const { id: entry, title, path, children } of read.flat()) {
      if (children.length > 0) {
        const card = documentList({ title: title || tr('canvasRegion'), doc: entry }, flow.next(LIST_SIZE));
        // Each list goes in front of the existing nodes, so two of them stand in reverse order in
        // the document, while ids keeps the order of the drop.
        next = { ...next, nodes: [card, ...next.nodes] };
        ids.push(card.id);
      } else {
        const size = dropCardSize(fileKind(path));
        const added = addFileNode(next, { ...flow.next(size), ...size, file: path, entry });
        next = added.doc;
        ids.push(added.id);
      }
    }
    return { doc: next };
  });
  if (ids.length > 0) board.selection.value = ids;
}

/**
 * A folder's card starts without a document, and the doc key is then left out altogether rather
 * than set to undefined.
 */
const documentList = ({ title, doc }: { title: string; doc?: string }, at: Point): CanvasNode =>
  newGroup({ ...at, ...LIST_SIZE, label: title, color: '4', ...(doc && { doc }) });

/** Files documents into a zone. Gives the names of those that could not be taken in. */
export async function fillZone(
  surface: BoardSurface,
  zone: string,
  { files, omitted }: Collected,
  context: DropContext,
): Promise<string[]> {
  const { board, tr } = surface;
  const trees = context.treesOf(board);
  // The zone needs a document before anything can be filed below it. Without one nothing is
  // attempted, and every file counts as failed.
  const parent = await bindZone(surface, zone);
  if (!parent) return files.map(({ rel }) => rel);
  const failed = await trees.whileFilling(zone, () => fillDocument(board.document.kb, parent, files, context));
  await Promise.all([trees.refresh(zone), context.refreshTree()]);
  // Omitted files are known only by their number, so they add a single line: two failed names and
  // five omitted files give three strings.
  return omitted > 0 ? [...failed, tr('importOmitted', { n: omitted })] : failed;
}

/** A folder that becomes a document below the board. */
interface Folder {
  name: string;
  /** Files what is in it below a document. Gives the names of what could not be taken in. */
  fill(parent: string): Promise<string[]>;
}

function localFolder(folder: FileSystemEntry, kb: string, context: DropContext): Folder {
  const { name } = folder;
  return {
    name,
    async fill(parent) {
      const { files, omitted } = await collectDroppedFiles({ files: [], dirs: [folder] });
      // Each rel must begin with the folder's own name and a slash, which are cut off because the
      // card's document already stands for the folder. With the name "photos", "photos/a/b.png"
      // becomes "a/b.png".
      const inside = files.map((file) => ({ ...file, rel: file.rel.slice(name.length + 1) }));
      const failed = await fillDocument(kb, parent, inside, context);
      return omitted > 0 ? [...failed, context.tr('importOmitted', { n: omitted })] : failed;
    },
  };
}

function workspaceFolder(item: WorkspaceItem, kb: string, { api, os }: DropContext): Folder {
  const { path } = item;
  return {
    name: fileNameOf(path.replace(/\/+$/, '')),
    async fill(parent) {
      try {
        // The mount has to be supplied before the ingest call names the path. If either step
        // throws, the whole folder is reported by its path; otherwise only the sources whose
        // result is "failed" are.
        await supplyMount(item, os.mounts);
        const { results } = await api.inv({ action: 'ingest', kb, parent, path }, { ...LONG_CALL, reportError: false });
        return results.flatMap(({ status, source }) => (status === 'failed' ? source : []));
      } catch {
        return [path];
      }
    },
  };
}

/** Places a card for each folder, which lists what is in it. Gives their lowest edge, and fills them. */
function placeFolders(surface: BoardSurface, folders: readonly Folder[], at: Point, context: DropContext) {
  const { board } = surface;
  const flow = createFlow({ ...at, maxWidth: ROW_WIDTH });
  const cards = folders.map(({ name }) => documentList({ title: name }, flow.next(LIST_SIZE)));
  board.change(({ doc }) => ({ doc: { ...doc, nodes: [...cards, ...doc.nodes] } }));
  board.selection.value = cards.map(({ id }) => id);

  const trees = context.treesOf(board);
  async function fill(): Promise<string[]> {
    const failed: string[] = [];
    // Folders are filled one after another, and cards has the same order as folders, so the index
    // pairs them. A folder whose card gets no document is reported by name, and the loop goes on.
    for (const [index, { name, fill: fillFolder }] of folders.entries()) {
      const card = cards[index]?.id ?? '';
      const filled = trees.whileFilling(card, async () => {
        const parent = await bindZone(surface, card);
        return parent ? fillFolder(parent) : [name];
      });
      failed.push(...(await filled));
      await Promise.all([trees.refresh(card), context.refreshTree()]);
    }
    return failed;
  }
  // The filling is started but not awaited, so the caller can use the lowest edge at once and
  // place further cards while documents are still coming in.
  return { bottom: flow.bottom(), filled: fill() };
}

/** Puts on the board what was dropped at a point of it. */
export async function takeDrop(
  surface: BoardSurface,
  { entries, workspace, files, folders }: Dropped,
  at: Point,
  context: DropContext,
): Promise<void> {
  const { board } = surface;
  if (board.readonly.value) return;
  if (entries.length > 0) return placeEntries(surface, entries, at, context);

  const { kb } = board.document;
  // Looked up before anything is placed, since an imported card could cover the zone at this very
  // point.
  const zone = zoneAt(surface, at);
  const boardFiles = files.filter(isBoardFile);
  const others = files.filter((file) => !isBoardFile(file));
  const work: Promise<string[]>[] = [];
  let { y } = at;
  if (boardFiles.length > 0) {
    // Awaited because the import selects what it placed, and the lowest edge of that selection
    // decides where the rest begins: an edge at 700 gives y = 740. When no file could be read, the
    // selection is not the import's, and y stays at the drop point.
    const unread = await importBoardFiles(surface, boardFiles, at);
    work.push(Promise.resolve(unread));
    // What else was dropped comes below.
    if (unread.length < boardFiles.length) y = Math.max(y, bottomOf(boundsOf(selectedItems(surface).cards)) + GAP);
  }
  if (zone && others.length > 0) {
    // Folders are left out here, as they get cards of their own even when dropped on a zone.
    const collected = await collectDroppedFiles({ files: others, dirs: [] });
    work.push(fillZone(surface, zone.id, collected, context));
  }
  const allFolders = [
    ...folders.map((folder) => localFolder(folder, kb, context)),
    ...workspace.filter(({ dir }) => dir).map((item) => workspaceFolder(item, kb, context)),
  ];
  if (allFolders.length > 0) {
    const { bottom, filled } = placeFolders(surface, allFolders, { x: at.x, y }, context);
    work.push(filled);
    y = bottom + GAP;
  }
  // Workspace files get cards even over a zone. Local files do so only without one, or they would
  // be taken in twice.
  const sources = [...workspace.flatMap(({ path, dir }) => (dir ? [] : path)), ...(zone ? [] : others)];
  if (sources.length > 0) work.push(placeFiles(surface, sources, { x: at.x, y }, context));
  context.tellFailed((await Promise.all(work)).flat());
}
