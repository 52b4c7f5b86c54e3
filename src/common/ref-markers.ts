import { percentDecode } from './urls.ts';

/** Something a user message points at, written inline as `<@kind:id|label>` with id and label URI-encoded. */
export interface Ref {
  kind: string;
  id: string;
  label: string;
}

export type RefPart = Ref & { type: 'ref' };
export type MarkedTextPart = RefPart | { type: 'text'; text: string };

/** A chip inside a bubble; `path` and `name` are present when it opens as a file. */
export interface InlineChip {
  chip: string;
  kind: string;
  id: string;
  title?: string;
  path?: string;
  name?: string;
}

export const FILE_MARKER_KINDS: ReadonlySet<string> = new Set(['upload', 'image', 'dir', 'ask']);
export const PIN_KINDS: ReadonlySet<string> = new Set(['quote', 'canvas', 'element', 'doc', 'folder', 'app']);
export const MENTION_MARKER_KINDS: ReadonlySet<string> = new Set(['skill', 'mcp', 'file', 'entry']);

const OPENS_AS_FILE = new Set(['upload', 'image', 'ask', 'file']);
const TITLED_BY_ID = new Set(['quote', 'canvas', 'element']);

/** The marker for a reference, or '' when its kind is not a lower-case word. */
export function formatRefMarker({ kind, id, label }: { kind: string; id?: string; label?: string }): string {
  if (!/^[a-z][a-z0-9]*$/.test(kind)) return '';
  return `<@${kind}:${encode(id ?? '')}|${encode(label ?? id ?? '')}>`;
}

export function hasRefMarkers(text: string): boolean {
  return parseRefMarkers(text).refs.length > 0;
}

/** Cuts a text into its plain stretches and its references, in one pass whatever the text holds. */
export function parseRefMarkers(text: string): { parts: MarkedTextPart[]; refs: RefPart[] } {
  const parts: MarkedTextPart[] = [];
  const opener = /<@([a-z][a-z0-9]*):/g;
  let taken = 0;
  for (let open = opener.exec(text); open; open = opener.exec(text)) {
    const close = text.indexOf('>', opener.lastIndex);
    if (close < 0) break;
    const inside = text.slice(opener.lastIndex, close);
    opener.lastIndex = close + 1;
    const bar = inside.indexOf('|');
    if (bar < 0) continue;

    if (open.index > taken) parts.push({ type: 'text', text: text.slice(taken, open.index) });
    parts.push({
      type: 'ref',
      kind: open[1] ?? '',
      id: decode(inside.slice(0, bar)),
      label: decode(inside.slice(bar + 1)),
    });
    taken = close + 1;
  }
  if (taken < text.length) parts.push({ type: 'text', text: text.slice(taken) });
  return { parts, refs: parts.filter((part) => part.type === 'ref') };
}

/** The text with each marker replaced by its label. */
export function plainRefText(text: string): string {
  return parseRefMarkers(text)
    .parts.map((part) => (part.type === 'text' ? part.text : sigil(part) + part.label))
    .join('');
}

export function refChipText(ref: Ref): string {
  return sigil(ref) + (ref.label || ref.id);
}

/** The file that a chip opens, or null for folders, pins and the other mentions. */
export function inlineChipFile(part: Pick<InlineChip, 'kind' | 'id' | 'chip'>): { path: string; name: string } | null {
  const path = part.id.trim();
  if (!path || !OPENS_AS_FILE.has(part.kind)) return null;
  return { path, name: part.chip.replace(/^@/, '').trim() || fileNameOf(path) };
}

/** What a bubble draws for a message, or null when it is plain text. */
export function inlineRefParts(text: string): (InlineChip | { text: string })[] | null {
  const { parts, refs } = parseRefMarkers(text);
  if (refs.length === 0) return null;
  return parts
    .map((part) => (part.type === 'text' ? { text: part.text } : inlineChip(part)))
    .filter((part) => 'text' in part || part.chip);
}

/** The knowledge entry that a pin opens, if any. */
export function pinOpenTarget(pin: Partial<Ref> | null | undefined): (Ref & { kind: 'entry' }) | null {
  const id = pin?.id?.trim();
  if (!id || (pin?.kind !== 'doc' && pin?.kind !== 'entry')) return null;
  return { kind: 'entry', id, label: pin.label ?? '' };
}

/** The last `/` segment of a path, or the path itself when that is empty. */
export function fileNameOf(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1) || path;
}

function inlineChip(ref: Ref): InlineChip {
  const chip: InlineChip = { chip: refChipText(ref), kind: ref.kind, id: ref.id };
  if (TITLED_BY_ID.has(ref.kind) && ref.id && ref.id !== ref.label) chip.title = ref.id;
  return { ...chip, ...inlineChipFile(chip) };
}

function sigil({ kind }: Ref): string {
  return MENTION_MARKER_KINDS.has(kind) ? '@' : '';
}

function encode(part: string): string {
  // A label cut to length may end in half a surrogate pair, which the encoder would throw on.
  return encodeURIComponent(part.toWellFormed());
}

function decode(part: string): string {
  // Hand-typed markers may hold a lone percent sign; they are shown as written.
  return percentDecode(part) ?? part;
}
