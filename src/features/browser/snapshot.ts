/*
 * Turns the browser's accessibility nodes into short indented text in which each line carries a
 * reference, together with a map from reference to node. A generator walks the tree with its own
 * stack, a filter decides by mode which nodes earn a line, and a line builder numbers them and
 * fills the map. Numbers come from a state object that the caller can pass in again, which keeps
 * lines comparable between snapshots. The diff relies on this, since it compares lines as plain
 * text.
 */
import type { Protocol } from 'devtools-protocol';
import { asText } from '../../common/json.ts';

type AxValue = { value?: unknown };

/** What is read of a node of the browser's accessibility tree. */
export interface AxNode extends Pick<Protocol.Accessibility.AXNode, 'nodeId' | 'childIds' | 'backendDOMNodeId'> {
  ignored?: boolean;
  role?: AxValue;
  name?: AxValue;
  value?: AxValue;
  properties?: { name: string; value: AxValue }[];
}

/** Hands out references so that an element keeps its number for as long as its document lives. */
export interface RefState {
  /**
   * The last number given out. It only grows, so a reference is not handed to a second element
   * within one state.
   */
  seq: number;
  /**
   * From DOM node id to reference.
   */
  byNode: Map<number, string>;
}

export interface RefInfo extends Pick<AxNode, 'nodeId' | 'backendDOMNodeId'> {
  role: string;
  name: string;
}

export type RefMap = Map<string, RefInfo>;

export interface Snapshot {
  text: string;
  refs: RefMap;
}

export type SnapshotMode = 'mini' | 'full';

export const NO_CHANGES = '(no snapshot changes)';

const INTERACTIVE_ROLES = new Set(
  'button link textbox searchbox combobox listbox option checkbox radio switch slider spinbutton tab menuitem'.split(
    ' ',
  ),
);

/**
 * These roles earn a line in mini mode only with a name or a value, while the interactive ones do
 * so even when bare.
 */
const INTERESTING_ROLES = INTERACTIVE_ROLES.union(
  new Set(
    'menuitemcheckbox menuitemradio treeitem heading img image cell gridcell row table listitem text StaticText'.split(
      ' ',
    ),
  ),
);

/**
 * Deeper nodes are still listed, but at this indentation: in mini mode depth 9 gets 12 spaces,
 * like depth 6.
 */
const MAX_INDENT: Record<SnapshotMode, number> = { mini: 6, full: 8 };

export function createRefState(): RefState {
  return { seq: 0, byNode: new Map() };
}

/** The tree as one line for each useful node, indented by depth. */
export function formatAxTree(
  { nodes }: { nodes: readonly AxNode[] },
  options: { mode?: SnapshotMode; maxNodes?: number; refState?: RefState } = {},
): Snapshot {
  // Without a caller's state the numbering starts at 1 again on each call.
  const { mode = 'mini', maxNodes = 400, refState = createRefState() } = options;
  const refs: RefMap = new Map();
  const lines: string[] = [];
  for (const { node, depth } of walk(nodes)) {
    // Tested before the next node is numbered, so nodes beyond the limit use up no reference and
    // are missing from the map.
    if (lines.length >= maxNodes) break;
    const shown = shownPartOf(node, mode);
    if (shown) lines.push('  '.repeat(Math.min(depth, MAX_INDENT[mode])) + lineOf(shown, refState, refs));
  }
  return { text: lines.join('\n') || '(empty snapshot)', refs };
}

/** The matches of a query, as lines without indentation. */
export function formatAxNodes(nodes: readonly AxNode[], { refState = createRefState() } = {}): Snapshot {
  const refs: RefMap = new Map();
  const lines = nodes.filter((node) => !node.ignored).map((node) => lineOf(node, refState, refs));
  return { text: lines.join('\n'), refs };
}

/** The lines that came and went between two snapshots. A line that only changed its depth is neither. */
export function diffSnapshot(prevText: string | undefined, nextText: string): string {
  // With no earlier text, or an empty one, the whole new snapshot is the answer.
  if (!prevText) return nextText;
  const section = (heading: string, text: string, other: string) => {
    // The empty string counts as known, so blank lines are never reported. Trimming both sides
    // makes a line equal to itself at another depth.
    const known = new Set(['', ...other.split('\n').map((line) => line.trim())]);
    const lines = text.split('\n').filter((line) => !known.has(line.trim()));
    return lines.length > 0 ? [heading, ...lines] : [];
  };
  const changes = [...section('++ added ++', nextText, prevText), ...section('-- removed --', prevText, nextText)];
  return changes.join('\n') || NO_CHANGES;
}

/** The nodes that are not ignored, in document order. A page can nest deeper than the call stack does. */
function* walk(nodes: readonly AxNode[]): Generator<{ node: AxNode; depth: number }> {
  const byId = new Map(nodes.map((node) => [node.nodeId, node]));
  // Includes the children of ignored nodes, so that these are reached through their parent and do
  // not become roots as well.
  const children = new Set(nodes.flatMap((node) => node.childIds ?? []));
  const present = nodes.filter((node) => !node.ignored);
  const roots = present.filter((node) => !children.has(node.nodeId));
  // When each present node is named as somebody's child, the walk starts at the first one. The
  // list is reversed because the stack gives back its last entry first.
  const stack = (roots.length > 0 ? roots : present.slice(0, 1)).map((node) => ({ node, depth: 0 })).reverse();

  for (let next = stack.pop(); next; next = stack.pop()) {
    const { ignored, childIds = [] } = next.node;
    if (!ignored) yield next;
    // Pushed last to first, so that the first child is popped next and its whole subtree comes
    // before its sibling.
    for (const id of childIds.toReversed()) {
      const node = byId.get(id);
      // An ignored node passes its own depth on, so it leaves no gap in the indentation.
      if (node) stack.push({ node, depth: ignored ? next.depth : next.depth + 1 });
    }
  }
}

/** The node as the mode shows it, or nothing when it is not worth a line. */
function shownPartOf(node: AxNode, mode: SnapshotMode): AxNode | undefined {
  const role = textOf(node.role);
  const lower = role.toLowerCase();
  // The role is tried as it stands too, because "StaticText" is in the set with its capitals and
  // its lower-case form is not.
  const interesting = INTERESTING_ROLES.has(role) || INTERESTING_ROLES.has(lower);
  if (mode === 'full') return interesting || textOf(node.name) ? node : undefined;
  if (INTERACTIVE_ROLES.has(lower)) return node;
  if (!interesting || !(textOf(node.name) || textOf(node.value))) return undefined;
  // A copy without the value, so that a heading "Say" with value "v" prints only its name. The
  // caller's node stays unchanged.
  return lower.includes('text') ? node : { ...node, value: undefined };
}

function lineOf(node: AxNode, state: RefState, refs: RefMap): string {
  const { nodeId, backendDOMNodeId, properties = [] } = node;
  const ref = refOf(backendDOMNodeId, state);
  const role = textOf(node.role);
  const name = textOf(node.name);
  const value = textOf(node.value);
  // Two nodes with the same DOM node id share a reference, and the later one takes the entry.
  refs.set(ref, { backendDOMNodeId, nodeId, role, name });
  return [
    `[ref=${ref}]`,
    role || 'node',
    name && JSON.stringify(name),
    value && `value=${JSON.stringify(value)}`,
    ...properties.map((property) => stateWord(property.name, property.value.value)),
  ]
    .filter(Boolean)
    .join(' ');
}

function refOf(domNode: number | undefined, state: RefState): string {
  // Nothing identifies such a node later, so it gets a new number in each snapshot, even with a
  // kept state.
  if (domNode === undefined) return String(++state.seq);
  const ref = state.byNode.get(domNode) ?? String(++state.seq);
  state.byNode.set(domNode, ref);
  return ref;
}

function stateWord(property: string, value: unknown): string {
  // Comes before the test for empty values, because here false says something: the element is
  // collapsed.
  if (property === 'expanded') return value ? 'expanded' : 'collapsed';
  if (!value) return '';
  const text = asText(value);
  if (property === 'url') return `url=${text.slice(0, 100)}`;
  // A "mixed" box prints checked=mixed. Plain true falls through to the bare word below, and the
  // string "false" prints nothing.
  if (property === 'checked' && text !== 'true') return text === 'false' ? '' : `checked=${text}`;
  // Properties outside this list, such as focusable, add nothing to the line.
  return ['checked', 'disabled', 'selected', 'required'].includes(property) ? property : '';
}

function textOf(field: AxValue | undefined): string {
  return asText(field?.value).trim();
}
