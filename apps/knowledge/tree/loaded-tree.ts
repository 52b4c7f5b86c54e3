// The tree as far as it has been loaded.

import type { EntryRef, TreeNode, TreeRoot } from '../../../src/common/knowledge/records.ts';
import { slugify } from '../../../src/common/knowledge/slug.ts';
import type { PickableDoc } from './tree-row.ts';

export type TreeIndex = ReadonlyMap<string, TreeNode>;

export function indexTree(root: TreeRoot | TreeNode | null): TreeIndex {
  const index = new Map<string, TreeNode>();
  function visit(nodes: readonly TreeNode[]): void {
    for (const node of nodes) {
      index.set(node.id, node);
      visit(node.children);
    }
  }
  visit(root?.children ?? []);
  return index;
}

/** The loaded nodes above one, the nearest first. A damaged tree may hold a circle, of which each comes once. */
export function nodesAbove(index: TreeIndex, id: string): TreeNode[] {
  const above = new Set<TreeNode>();
  let node = index.get(index.get(id)?.parentId ?? '');
  while (node && !above.has(node)) {
    above.add(node);
    node = index.get(node.parentId);
  }
  return [...above];
}

/** From the top down, without the node itself. */
export function treeAncestors(index: TreeIndex, id: string): EntryRef[] {
  return nodesAbove(index, id)
    .reverse()
    .map(({ id: above, title }) => ({ id: above, title }));
}

/** The titles of the loaded nodes, by the paths of their entries. */
export function titlesByPath(root: TreeRoot | null): ReadonlyMap<string, string> {
  const titles = new Map<string, string>();
  function visit(nodes: readonly TreeNode[], above: string): void {
    for (const { title, children } of nodes) {
      const path = above + slugify(title);
      titles.set(path, title);
      visit(children, `${path}/`);
    }
  }
  visit(root?.children ?? [], '');
  return titles;
}

/** The documents that a path leads through. What isn't loaded goes by its name in the path. */
export function titlesAlong(titles: ReadonlyMap<string, string>, path: string): string[] {
  const names = path.split('/').filter(Boolean);
  return names.map((name, at) => titles.get(names.slice(0, at + 1).join('/')) ?? name);
}

/** Those below the node, as far as they are loaded. */
export function countEntries(node: TreeRoot | TreeNode | null): number {
  return (node?.children ?? []).reduce((sum, child) => sum + 1 + countEntries(child), 0);
}

/** Where entries can be moved to. Without `open` everything is unfolded. */
export function pickableDocs(root: TreeRoot | null, open?: ReadonlySet<string>): PickableDoc[] {
  function below(nodes: readonly TreeNode[], depth: number): PickableDoc[] {
    return nodes.flatMap(({ id, title, icon, modality, childCount, children }) => {
      const isOpen = open?.has(id) ?? true;
      const row = { id, title, icon, modality, depth, hasKids: childCount > 0, open: isOpen };
      return [row, ...(isOpen ? below(children, depth + 1) : [])];
    });
  }
  return below(root?.children ?? [], 0);
}
