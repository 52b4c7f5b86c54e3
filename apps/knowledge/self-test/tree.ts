/*
 * Checks the helpers behind the entry tree: collecting dropped and picked files, reading drags,
 * selection, flattening into rows, drop zones and steps by key. The functions at the top make just
 * as much of a tree, a drag or a dropped folder as the helpers look at. Most tree cases build a
 * `root` from nested `node` calls, index or flatten it, and compare short lists of ids or keys.
 * Each case makes its own data.
 */
import type { TreeNode, TreeRoot } from '../../../src/common/knowledge/records.ts';
import { entrySystemPath } from '../entries/files.ts';
import {
  type Collected,
  collectDroppedFiles,
  collectPickedFiles,
  dropDirPath,
  fileStem,
  uniqueUploadDest,
} from '../tree/collect-files.ts';
import {
  canDropSelection,
  draggedEntryFolder,
  dropZoneFromY,
  isNoopInternalDrop,
  isTrivialDrag,
} from '../tree/dropping.ts';
import { flattenTree, groupTreeRows, type TreeView } from '../tree/flatten-tree.ts';
import { treeStepKey } from '../tree/keys.ts';
import { countEntries, indexTree, pickableDocs, treeAncestors } from '../tree/loaded-tree.ts';
import { treeEntryHint } from '../tree/name-filter.ts';
import { parseTreeDragItems, parseWorkspaceDrag } from '../tree/read-drag.ts';
import { applyNameReplace } from '../tree/rename.ts';
import { pruneNestedSelection, selectRange, selKey } from '../tree/selection.ts';
import { entriesByTag, tagTreeOf } from '../tree/tag-tree.ts';
import type { Suite } from './suite.ts';

/**
 * Inner calls run first, so each level sets the `parentId` of copies of its children. `fields`
 * come last and may override anything, which the circle of parents below relies on.
 */
function node(id: string, children: object[] = [], fields: object = {}): TreeNode {
  const below = children.map((child) => ({ ...child, parentId: id }));
  return { id, title: id, parentId: '', childCount: below.length, children: below, ...fields } as unknown as TreeNode;
}

/**
 * A `childCount` above the number of children stands for a level that is only partly loaded.
 */
const root = (children: TreeNode[], childCount = children.length) =>
  ({ ...node('', children), childCount }) as TreeRoot;

/**
 * `JSON.stringify` gives undefined for a type that isn't there; the fallback makes it empty text,
 * as a browser's `getData` does.
 */
const dragOf = (texts: Record<string, unknown>) =>
  ({ getData: (type: string) => JSON.stringify(texts[type]) ?? '' }) as unknown as DataTransfer;

/**
 * Calls back at once, and with the name in place of a file, since only paths and counts are
 * compared.
 */
const fileEntry = (name: string) => ({ name, isFile: true, file: (give: (file: string) => void) => give(name) });

/** Hands out one child at a time, as a browser may. */
function folderEntry(name: string, children: object[]) {
  // The empty batch at the end is how a reader says that it is done. The batches are used up and
  // shared by all readers of the folder, so it can be read only once.
  const batches = [...children.map((child) => [child]), []];
  const createReader = () => ({ readEntries: (give: (batch: object[]) => void) => give(batches.shift() ?? []) });
  return { name, isDirectory: true, createReader } as unknown as FileSystemEntry;
}

export const selfTestTree: Suite = async ({ assert }) => {
  await assert.case('unique-upload-dest', async () => {
    const taken = new Set<string>();
    // `taken` carries over from name to name, so the order counts. The second name loses its
    // folder and then clashes with the first, whatever the case of its letters, and gets `-2`.
    const dests = ['report.pdf', 'a/REPORT.pdf', 'a:b?', ''].map((name) => uniqueUploadDest(name, taken));
    assert.deepEqual(dests, ['uploads/report.pdf', 'uploads/REPORT-2.pdf', 'uploads/a_b_', 'uploads/file']);
    assert.deepEqual(['notes.md', 'a/2024/a.md'].map(dropDirPath), ['', 'a/2024']);
    // Only the last suffix goes, and a name that begins with its only dot stays whole.
    assert.deepEqual(['uploads/1-report.pdf', 'a/b/note', '.gitignore'].map(fileStem), [
      '1-report',
      'note',
      '.gitignore',
    ]);

    const paths = ['top/a.md', 'top/.git/x', 'top/dist/b.md', 'top/sub/.c', 'top/sub/c.md', 'd.md'];
    const files = paths.map((path) => ({ name: path, webkitRelativePath: path }) as File);
    // Puts the number of omitted files last, so that one comparison covers the paths and the
    // count.
    const found = ({ files: collected, omitted }: Collected) => [...collected.map(({ rel }) => rel), omitted];
    // Hidden names and `dist` are skipped without being counted. Only files beyond a limit count
    // as omitted: with a limit of 2 it is one of three.
    assert.deepEqual(found(collectPickedFiles(files)), ['top/a.md', 'top/sub/c.md', 'd.md', 0]);
    assert.deepEqual(found(collectPickedFiles(files, 2)), ['top/a.md', 'top/sub/c.md', 1]);

    const inner = ['node_modules', 'sub'].map((name) => folderEntry(name, [fileEntry('b.md')]));
    const dirs = [folderEntry('build', [fileEntry('a.md'), fileEntry('.b'), ...inner])];
    // With a limit of 1, `build/a.md` is taken and `build/sub/b.md` is the one omitted. The loose
    // `c.md` comes through all the same, and what lies in `node_modules` isn't counted.
    const dropped = await collectDroppedFiles({ dirs, files: [new File([], 'c.md')] }, 1);
    assert.deepEqual(found(dropped), ['build/a.md', 'c.md', 1]);
  });

  await assert.case('dragged-entry-folder', () => {
    const folder = (item: object) => draggedEntryFolder({ path: 'x/A', dir: true, ...item });
    // A file has no folder to give; for a folder, `mount` wins over the last part of the path.
    assert.deepEqual([folder({ dir: false }), folder({ mount: 'B' }), folder({})], ['', 'B', 'A']);

    const several = { paths: ['/a.docx', 'docs', 'docs'], dirs: { docs: true } };
    const rows = {
      items: [
        { kind: 'kb', id: 'b', title: 'B' },
        { kind: 'entry', id: 'k' },
        { kind: 'x', id: 'x' },
      ],
    };
    const items = parseWorkspaceDrag(dragOf({ 'application/x-ostrel-entries': several }));
    // The repeated path becomes one item, and a path that isn't in `dirs` counts as a file.
    assert.deepEqual(items, [
      { path: '/a.docx', dir: false },
      { path: 'docs', dir: true },
    ]);
    assert.deepEqual(parseWorkspaceDrag(dragOf({ 'application/x-ostrel-entry': rows })), []);
    // The unknown kind is dropped, and a missing title or path becomes empty text.
    assert.deepEqual(parseTreeDragItems(JSON.stringify(rows)), [
      { kind: 'kb', id: 'b', title: 'B' },
      { kind: 'entry', id: 'k', title: '', path: '' },
    ]);
    assert.deepEqual(parseTreeDragItems('no JSON'), []);
  });

  await assert.case('tree-selection', () => {
    const tree = root([node('A', [node('B')]), node('C')]);
    const index = indexTree(tree);
    assert.equal(selKey({ kind: 'group' }), '');
    assert.equal(selKey({ kind: 'entry', id: 'k1' }), 'entry:k1');
    // A range made backwards still comes in the order of the rows. If its start is no longer
    // there, only the row at its end is selected.
    assert.deepEqual(selectRange(['a', 'b', 'c'], 'c', 'a'), ['a', 'b', 'c']);
    assert.deepEqual(selectRange(['a', 'b', 'c'], 'x', 'a'), ['a']);
    // `B` goes because `A` above it is selected too, so nothing is handled twice.
    const pruned = pruneNestedSelection([{ id: 'A' }, { id: 'B' }, { id: 'C' }], index);
    assert.deepEqual(pruned, [{ id: 'A' }, { id: 'C' }]);
    assert.deepEqual(treeAncestors(index, 'B'), [{ id: 'A', title: 'A' }]);
    assert.equal(countEntries(tree), 3);
    // Without a set all levels count as open; an empty set leaves just the top level. The digit is
    // the depth.
    const picked = (open?: ReadonlySet<string>) => pickableDocs(tree, open).map(({ id, depth }) => `${id}${depth}`);
    assert.deepEqual(picked(), ['A0', 'B1', 'C0']);
    assert.deepEqual(picked(new Set()), ['A0', 'C0']);

    // `X` and `Y` are each other's parent, and each two-letter text is split into id and parent.
    // The walk has to end after two steps instead of going round for ever.
    const circle = new Map(['XY', 'YX'].map(([id = '', parentId]) => [id, node(id, [], { parentId })]));
    assert.equal(treeAncestors(circle, 'X').length, 2);
    // `$&` would insert the match in a plain `String.replace`; here it must stay as typed, and the
    // suffix must stay too.
    assert.equal(applyNameReplace('deck-old.pptx', 'old', '$&new'), 'deck-$&new.pptx');
    const stored = { id: 'k1', source: 'https://a.b/c', assets: [{ name: 'deck.pptx' }] };
    assert.equal(entrySystemPath(stored, 'docs'), '~/.ostrel/knowledge/docs/assets/k1/deck.pptx');
    assert.equal(entrySystemPath({ ...stored, assets: [] }, 'docs'), '');
  });

  await assert.case('flatten-tree', () => {
    const tree = root([node('D', [node('Z', [node('B')]), node('A', [], { source: 'install.pdf' })]), node('W')]);
    // Reduces rows to their keys: `e:` for an entry, `g:` for a tag, `t:` for a document below a
    // tag and `m:` for the row that loads more.
    const keys = (view?: TreeView, of: Parameters<typeof flattenTree>[0] = tree) =>
      flattenTree(of, view).map(({ key }) => key);
    assert.deepEqual(keys(), ['e:D', 'e:Z', 'e:B', 'e:A', 'e:W']);
    assert.deepEqual(keys({ expanded: new Set() }), ['e:D', 'e:W']);
    assert.deepEqual(keys({ expanded: new Set(['D']) }), ['e:D', 'e:Z', 'e:A', 'e:W']);
    // A query opens the way to a match even though `expanded` is empty, and keeps the parents `D`
    // and `Z` above `B`.
    assert.deepEqual(keys({ expanded: new Set(), query: 'b' }), ['e:D', 'e:Z', 'e:B']);
    assert.deepEqual(keys({ query: 'nothing' }), []);
    // Given ids take the place of the query: `W` would match 'w' but isn't listed.
    assert.deepEqual(keys({ entryIds: new Set(['A']), query: 'w' }), ['e:D', 'e:A']);
    assert.equal(treeEntryHint({ title: 'A', source: 'install.pdf' }, 'inst'), 'install.pdf');
    const [section, last] = groupTreeRows(flattenTree(tree));
    assert.deepEqual(
      section?.children?.map(({ children }) => children?.length),
      [1, undefined],
    );
    // A row without children must not have the property at all, not even an empty list.
    assert.ok(last && !('children' in last));

    const five = root(['a', 'b', 'c', 'd', 'e'].map((id) => node(id)));
    const more = { kind: 'more', key: 'm:', parentId: '', depth: 0, loaded: 2, total: 5 };
    assert.deepEqual(flattenTree(five, { pageSize: 2 }).at(-1), more);
    // Two loaded children of five end in the same row as five loaded ones cut to a page of two.
    assert.deepEqual(flattenTree(root([node('a'), node('b')], 5), { pageSize: 2 }).at(-1), more);
    // The limit is kept by parent, with '' for the top level; 5 shows all rows and leaves none for
    // more.
    assert.equal(keys({ pageSize: 2, limits: new Map([['', 5]]) }, five).length, 5);

    const tags = ['P/Q', 'P', 'E'].map((name) => ({ name, count: name === 'E' ? 0 : 1 }));
    // `k1` comes twice with the tag `P` and must still give one row there.
    const byTag = entriesByTag([
      { id: 'k1', tags: ['P', 'P/Q'] },
      { id: 'k1', tags: ['P'] },
    ]);
    const documents = new Map([...byTag].map(([tag, items]) => [tag, { items, more: tag === 'P/Q' }]));
    const opened = { expanded: new Set(['g:P', 'g:P/Q']) };
    assert.deepEqual(keys(opened, tagTreeOf(tags, documents)), [
      'g:E',
      'g:P',
      'g:P/Q',
      't:P/Q:k1',
      'm:g:P/Q',
      't:P:k1',
    ]);
    const filter = { query: 'P', entryIds: new Set(['k1']) };
    // A filter drops the empty tag `E` and the row for more, and opens the groups by itself.
    assert.deepEqual(keys(filter, tagTreeOf(tags, documents)), ['g:P', 'g:P/Q', 't:P/Q:k1', 't:P:k1']);
  });

  await assert.case('drop-zone-and-tree-step', () => {
    // In a row 30 high, 10 lies before, 15 in the middle and 28 after.
    assert.deepEqual(
      [10, 15, 28].map((y) => dropZoneFromY(y, 0, 30)),
      ['before', 'into', 'after'],
    );
    const index = indexTree(root([node('A', [node('B')]), node('C')]));
    // `A` can't go below its own child or into itself. It may go into `C`, and `B` may go to the
    // top level, which is ''.
    const drops = [
      ['A', 'B'],
      ['A', 'A'],
      ['A', 'C'],
      ['B', ''],
    ] as const;
    const allowed = drops.map(([id, parent]) => canDropSelection([{ id }], parent, index));
    assert.deepEqual(allowed, [false, false, true, true]);
    assert.ok(isNoopInternalDrop([{ id: 'A' }], { id: 'A' }) && !isNoopInternalDrop([{ id: 'A' }], { id: 'B' }));
    // A move of 2 by 2 is too short for a drag, but without a starting point nothing counts as
    // trivial.
    assert.ok(isTrivialDrag({ x: 0, y: 0 }, { x: 2, y: 2 }) && !isTrivialDrag(null, { x: 0, y: 0 }));
    const rows = ['root', 'e:a', 'e:k_1'].map((key) => ({ key }));
    assert.equal(treeStepKey(rows, 'root', 1), 'e:a');
    // A step beyond the first row stops there instead of going round to the last.
    assert.equal(treeStepKey(rows, 'e:a', -5), 'root');
    assert.equal(treeStepKey(rows, 'root', 'end'), 'e:k_1');
  });
};
