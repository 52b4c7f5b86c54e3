// The editor's content as a document, and back.

import { type MentionItem, normalizeMention } from '../../../src/common/mention.ts';
import { FILE_MARKER_KINDS, formatRefMarker, parseRefMarkers, PIN_KINDS } from '../../../src/common/ref-markers.ts';
import { type ChipRef, chipRefOf } from './chips.ts';
import type { ComposeDoc, ComposeDocInput } from './contract.ts';

const COMPOSE_BLOCK_TAGS = /^(?:blockquote|div|h[1-6]|li|p|pre|tr)$/;
/** The class of the break that holds an empty last line open. It is no part of the text. */
const LAST_LINE = 'composer-last-line';

export function docFromChildNodes(nodes: Iterable<Node>): ComposeDoc {
  const mentions: MentionItem[] = [];
  return { text: textOfNodes(nodes, mentions), mentions };
}

/** Browsers wrap the lines of a pasted text in blocks, all but the first: a block begins a line and ends one. */
function textOfNodes(nodes: Iterable<Node>, mentions: MentionItem[]): string {
  const pieces: string[] = [];
  const endLine = () => pieces.at(-1)?.endsWith('\n') === false && pieces.push('\n');
  for (const node of nodes) {
    const text = composeNodeText(node, mentions);
    if (!text) continue;
    const isBlock = node instanceof Element && COMPOSE_BLOCK_TAGS.test(node.localName);
    if (isBlock) endLine();
    pieces.push(text);
    if (isBlock) endLine();
  }
  return pieces.join('');
}

function composeNodeText(node: Node, mentions: MentionItem[]): string {
  if (node instanceof Text) return node.data;
  if (!(node instanceof HTMLElement)) return '';
  if (node.localName === 'br') return node.className === LAST_LINE ? '' : '\n';
  return node.matches('.composer-chip, [data-kind]')
    ? markerOf(chipRefOf(node), mentions)
    : textOfNodes(node.childNodes, mentions);
}

function markerOf(ref: ChipRef, mentions: MentionItem[]): string {
  if (ref.id && (FILE_MARKER_KINDS.has(ref.kind) || PIN_KINDS.has(ref.kind))) return formatRefMarker(ref);
  const mention = normalizeMention(ref);
  if (mention) mentions.push(mention);
  return mention ? formatRefMarker(mention) : '';
}

/** The number of the editor's children that belong to the text, and so the offset of its end. */
export function endOffsetOf(editor: HTMLElement): number {
  const { childNodes, lastChild } = editor;
  return childNodes.length - (lastChild instanceof Element && lastChild.className === LAST_LINE ? 1 : 0);
}

export function parseComposeDoc(doc: ComposeDocInput): ComposeDoc {
  if (typeof doc === 'string') return { text: doc, mentions: [] };
  const mentions = (doc?.mentions ?? []).flatMap((mention) => normalizeMention(mention) ?? []);
  return { text: String(doc?.text ?? ''), mentions };
}

/** Replaces the editor's content. In a text without markers, the mentions are found by their `@label`. */
export function renderDoc(editor: HTMLElement, doc: ComposeDocInput, makeChip: (ref: ChipRef) => HTMLElement): void {
  const { text, mentions } = parseComposeDoc(doc);
  const pieces = markedPieces(text, mentions) ?? mentionedPieces(text, mentions);
  editor.replaceChildren(
    ...pieces.filter(Boolean).map((piece) => (typeof piece === 'string' ? piece : makeChip(piece))),
  );
  // A browser shows no line after a closing line break, and would put the next character in its place.
  if (text.endsWith('\n')) editor.append(Object.assign(document.createElement('br'), { className: LAST_LINE }));
}

function markedPieces(text: string, mentions: MentionItem[]): (string | ChipRef)[] | null {
  const { parts, refs } = parseRefMarkers(text);
  if (refs.length === 0) return null;
  return parts.map((part) => {
    if (part.type === 'text') return part.text;
    // A marker has no room for an entry's knowledge base, so that is taken from the list.
    const kb = mentions.find(({ kind, id }) => kind === part.kind && id === part.id)?.kb;
    return normalizeMention({ ...part, kb, path: FILE_MARKER_KINDS.has(part.kind) ? part.id : '' }) ?? '';
  });
}

function mentionedPieces(text: string, mentions: MentionItem[]): (string | ChipRef)[] {
  const pieces: (string | ChipRef)[] = [];
  let rest = text;
  for (const mention of mentions) {
    const at = rest.indexOf(`@${mention.label}`);
    if (at < 0) continue;
    pieces.push(rest.slice(0, at), mention);
    rest = rest.slice(at + 1 + mention.label.length);
  }
  return [...pieces, rest];
}
