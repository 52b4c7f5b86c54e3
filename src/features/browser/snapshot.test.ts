/*
 * Runs small hand-made accessibility trees through the formatter and compares the exact text that
 * comes out. The two helpers build nodes in the shape the formatter reads, and one shared tree
 * serves both modes, so the first test shows what each mode keeps. The later tests cover
 * references that last across snapshots and very deep trees.
 */
import { expect, test } from 'vitest';
import { type AxNode, createRefState, diffSnapshot, formatAxTree } from './snapshot.ts';

function node(id: number, role: string, name = '', children: number[] = [], rest: Partial<AxNode> = {}): AxNode {
  const childIds = children.map(String);
  return { nodeId: String(id), backendDOMNodeId: id, role: { value: role }, name: { value: name }, childIds, ...rest };
}

const states = (values: object) => Object.entries(values).map(([name, value]) => ({ name, value: { value } }));

/**
 * Child 99 has no node and must be skipped. Node 2 is ignored, so its children take its depth and
 * the heading is indented one level, not two.
 */
const nodes = [
  node(1, 'RootWebArea', 'Shop', [2, 99]),
  node(2, 'none', '', [3, 4], { ignored: true }),
  node(3, 'heading', 'Say "hi"\nthere', [], { value: { value: 'v' } }),
  node(4, 'generic', '', [5, 6, 7]),
  node(5, 'slider', '', [], { value: { value: 0 }, properties: states({ focusable: true, disabled: true }) }),
  node(6, 'checkbox', 'All', [], { properties: states({ checked: 'mixed', expanded: false, required: false }) }),
  node(7, 'heading'),
];

test('the mini form keeps what can be read or used, and the full form all that has a name or a known role', () => {
  expect(formatAxTree({ nodes }).text.split('\n')).toEqual([
    String.raw`  [ref=1] heading "Say \"hi\"\nthere"`,
    '    [ref=2] slider value="0" disabled',
    '    [ref=3] checkbox "All" checked=mixed collapsed',
  ]);
  // The limit counts lines, so the slider and what follows it are cut off.
  expect(formatAxTree({ nodes }, { mode: 'full', maxNodes: 2 }).text.split('\n')).toEqual([
    '[ref=1] RootWebArea "Shop"',
    String.raw`  [ref=2] heading "Say \"hi\"\nthere" value="v"`,
  ]);
  expect(formatAxTree({ nodes: [] }).text).toBe('(empty snapshot)');
});

test('an element keeps its reference, so a difference holds only what changed', () => {
  const refState = createRefState();
  const snapshot = (...buttons: AxNode[]) => formatAxTree({ nodes: buttons }, { refState }).text;
  // Button B moves under C in the second snapshot. It keeps reference 2 through its DOM node id,
  // and its new indentation alone is no change.
  const before = snapshot(node(1, 'button', 'A'), node(2, 'button', 'B'));
  const after = snapshot(node(3, 'button', 'C', [2]), node(2, 'button', 'B'));
  expect(diffSnapshot(before, after)).toBe('++ added ++\n[ref=3] button "C"\n-- removed --\n[ref=1] button "A"');
  expect(diffSnapshot(after, after)).toBe('(no snapshot changes)');
  expect(diffSnapshot('', after)).toBe(after);
});

test('a tree deeper than the call stack is walked', () => {
  // Ids 0 to 29,999 each name the next as their child. No generic node is shown, so the link gets
  // reference 1, and its indentation stops at six levels.
  const chain = Array.from({ length: 30_000 }, (_, id) => node(id, 'generic', '', [id + 1]));
  expect(formatAxTree({ nodes: [...chain, node(30_000, 'link')] }).text).toBe(`${' '.repeat(12)}[ref=1] link`);
});
