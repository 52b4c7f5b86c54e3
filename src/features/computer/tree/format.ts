import { clamp } from '../../../common/clamp.ts';
import { asNumber, asText } from '../../../common/json.ts';
import { clip } from '../../../common/shorten.ts';
import type { SnapshotMode } from '../../browser/snapshot.ts';
import type { DriverNode, Handle } from '../driver/protocol.ts';
import { INTERACTIVE, INTERESTING, normalizeRole } from './roles.ts';

const MAX_NAME = 80;
const MAX_VALUE = 120;
const MAX_INDENT = 8;

/** Keeps an element's reference the same from one listing to the next. */
export interface RefState {
  seq: number;
  byHandle: Map<Handle, string>;
}

export interface RefInfo {
  h: Handle | null;
  role: string;
  name: string;
}

export type RefMap = Map<string, RefInfo>;

export interface Listing {
  text: string;
  refs: RefMap;
}

export function createRefState(): RefState {
  return { seq: 0, byHandle: new Map() };
}

/** A driver's tree as the indented lines that the model reads. */
export function formatDesktopTree(
  nodes: readonly DriverNode[],
  options: { mode?: SnapshotMode; maxNodes?: number; refState?: RefState } = {},
): Listing {
  const { mode = 'mini', maxNodes = 300, refState = createRefState() } = options;
  const lines: string[] = [];
  const refs: RefMap = new Map();
  for (const node of nodes) {
    if (lines.length >= maxNodes) break;
    const info = { h: node.h ?? null, role: normalizeRole(node.role), name: asText(node.name).trim() };
    if (!isListed(info, asText(node.value).trim(), mode)) continue;
    const ref = refFor(info, refState);
    const withValue = info.role.includes('text') || INTERACTIVE.has(info.role);
    lines.push('  '.repeat(clamp(asNumber(node.depth), 0, MAX_INDENT)) + nodeLine(node, ref, { withValue }));
    refs.set(ref, info);
  }
  return { text: lines.join('\n') || '(empty snapshot)', refs };
}

/** The matches of a search, one to a line and none left out. */
export function formatFoundNodes(nodes: readonly DriverNode[], { refState = createRefState() } = {}): Listing {
  const refs: RefMap = new Map();
  const lines = nodes.map((node) => {
    const info = { h: node.h ?? null, role: normalizeRole(node.role), name: asText(node.name) };
    const ref = refFor(info, refState);
    refs.set(ref, info);
    return nodeLine(node, ref);
  });
  return { text: lines.join('\n'), refs };
}

function isListed({ role, name }: RefInfo, value: string, mode: SnapshotMode): boolean {
  if (mode === 'full') return name !== '' || INTERESTING.has(role);
  return INTERESTING.has(role) && (name !== '' || value !== '' || INTERACTIVE.has(role));
}

function refFor({ h }: RefInfo, state: RefState): string {
  if (h === null) return String(++state.seq);
  const ref = state.byHandle.get(h) ?? String(++state.seq);
  state.byHandle.set(h, ref);
  return ref;
}

function nodeLine(node: DriverNode, ref: string, { withValue = true } = {}): string {
  const name = asText(node.name).trim();
  const value = withValue ? asText(node.value).trim() : '';
  return [
    `[ref=${ref}]`,
    normalizeRole(node.role) || 'node',
    ...(name ? [quote(name, MAX_NAME)] : []),
    ...(value ? [`value=${quote(value, MAX_VALUE)}`] : []),
    ...(node.states ?? []),
  ].join(' ');
}

function quote(text: string, limit: number): string {
  return JSON.stringify(clip(text, limit));
}
