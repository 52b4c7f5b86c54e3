import { nameMatchesAll, queryTokens } from '../../../src/common/knowledge/name-match.ts';
import type { TreeNode, TreeRoot } from '../../../src/common/knowledge/records.ts';
import { treeEntryNameTexts } from './name-filter.ts';
import type { EntryRow, MoreRow, TagGroup, TaggedDoc, TagRow, TreeRow } from './tree-row.ts';

/** The rows that a level shows at first. */
export const TREE_PAGE = 100;

type Node = TreeNode | TagGroup | TaggedDoc;

/** A tree of documents, or one of tags. */
export type Branch = Pick<TreeRoot, 'children'> | { children: readonly Node[] };

export interface TreeView {
  /** The unfolded ones: ids of documents, `g:<tag>` for tags. Without it everything is unfolded. */
  expanded?: ReadonlySet<string>;
  /** Typed into the filter. */
  query?: string;
  /** Found by a search. Names don't count then. */
  entryIds?: ReadonlySet<string> | null;
  /** How many rows a level shows, by the key of its parent, which is empty for the root. */
  limits?: ReadonlyMap<string, number>;
  pageSize?: number;
}

const isGroup = (node: object): node is TagGroup => 'tag' in node;
const keyOf = (node: Node): string => (isGroup(node) ? `g:${node.tag}` : node.id);

/**
 * The rows of a tree from top to bottom. A filter shows what it hits and what stands above that, whatever is folded.
 */
export function flattenTree(root: Branch | null, view: TreeView = {}): TreeRow[] {
  const { expanded, entryIds, limits, pageSize = TREE_PAGE } = view;
  const words = queryTokens(view.query ?? '');
  const shown = entryIds || words.length > 0 ? new Set<Node>() : null;
  const rows: TreeRow[] = [];

  function isHit(node: Node): boolean {
    if (entryIds) return !isGroup(node) && entryIds.has(node.id);
    return nameMatchesAll(isGroup(node) ? [node.name] : treeEntryNameTexts(node), words);
  }

  /** Answers whether anything in the list is shown. */
  function mark(nodes: readonly Node[], marked: Set<Node>): boolean {
    let any = false;
    for (const node of nodes) {
      const below = mark(node.children, marked);
      if (!below && !isHit(node)) continue;
      marked.add(node);
      any = true;
    }
    return any;
  }

  function walk(parent: Branch | Node, parentKey: string, depth: number): void {
    const children: readonly Node[] = shown ? parent.children.filter((node) => shown.has(node)) : parent.children;
    const cap = shown ? children.length : limits?.get(parentKey) || pageSize;
    for (const node of children.slice(0, cap)) {
      const key = keyOf(node);
      const hasKids = shown ? node.children.some((child) => shown.has(child)) : hasKidsAtAll(node);
      const open = hasKids && (shown !== null || !expanded || expanded.has(key));
      const place = { depth, hasKids, open };
      const count = isGroup(node) && shown ? documentsIn(node, shown) : undefined;
      rows.push(isGroup(node) ? groupRow(node, place, count) : entryRow(node, place));
      if (open) walk(node, key, depth + 1);
    }
    const total = shown ? 0 : levelSize(parent, cap);
    if (total > 0) rows.push(moreRow(parentKey, depth, Math.min(cap, children.length), total));
  }

  if (!root) return [];
  if (shown) mark(root.children, shown);
  walk(root, '', 0);
  return rows;
}

function hasKidsAtAll(node: Node): boolean {
  return isGroup(node) ? node.children.length > 0 || node.count > 0 : node.childCount > 0;
}

const documentsIn = (group: TagGroup, shown: ReadonlySet<Node>) =>
  group.children.filter((node) => !isGroup(node) && shown.has(node)).length;

/** All that a level holds, here and on the server; 0 when it is shown to its end. */
function levelSize(parent: Branch | Node, cap: number): number {
  const { length } = parent.children;
  if (isGroup(parent) && parent.moreDocs) {
    return Math.max(length + 1, parent.children.filter(isGroup).length + parent.count);
  }
  const childCount = 'childCount' in parent ? Number(parent.childCount) || 0 : 0;
  return length > cap || childCount > length ? Math.max(length, childCount) : 0;
}

type Place = Pick<EntryRow, 'depth' | 'hasKids' | 'open'>;

function entryRow(node: TreeNode | TaggedDoc, { depth, hasKids, open }: Place): EntryRow {
  const { id, title, modality, format = '', icon, source, pinned } = node;
  const { tags, path, parentId = '' }: Partial<Pick<EntryRow, 'tags' | 'path' | 'parentId'>> = node;
  const key = 'via' in node ? `t:${node.via}:${id}` : `e:${id}`;
  const names = { id, title, parentId, path, source, tags, pinned };
  return { kind: 'entry', key, modality, format, icon, depth, hasKids, open, ...names };
}

function groupRow({ tag, name, count }: TagGroup, place: Place, shownDocuments = count): TagRow {
  return { kind: 'group', key: `g:${tag}`, tag, name, count: shownDocuments, ...place };
}

function moreRow(parentId: string, depth: number, loaded: number, total: number): MoreRow {
  return { kind: 'more', key: `m:${parentId}`, parentId, depth, loaded, total };
}

/** A row whose heading stays in sight while its rows scroll. */
export type TreeSection = TreeRow & { children?: TreeSection[] };

/** Unfolded rows of the first two levels become sections of what is below them; deeper rows lie flat in these. */
export function groupTreeRows(rows: readonly TreeRow[]): TreeSection[] {
  const top: TreeSection[] = [];
  const stack = [{ depth: -1, items: top }];
  for (const row of rows) {
    while (stack.length > 1 && (stack.at(-1)?.depth ?? -1) >= row.depth) stack.pop();
    const items = stack.at(-1)?.items ?? top;
    if (row.kind === 'more' || !row.open || row.depth > 1) {
      items.push(row);
      continue;
    }
    const children: TreeSection[] = [];
    items.push({ ...row, children });
    stack.push({ depth: row.depth, items: children });
  }
  return top;
}
