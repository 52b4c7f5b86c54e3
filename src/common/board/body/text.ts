import { oneLine } from '../../shorten.ts';
import { labelOf, nodeById, normalizeCanvas } from '../model/canvas.ts';
import { present } from '../model/fields.ts';
import { normalizeLayers } from '../model/layers.ts';
import type { BoardLayers, Canvas, CanvasEdge, CanvasNode, Drawing, Ids } from '../model/records.ts';

const TITLE_MAX = 40;

type Titles = Readonly<Record<string, string>>;

/** The selected items as a list to quote into a chat. */
export function canvasSelectionText(doc: Canvas, drawing: Drawing, ids: Ids): string {
  const board = normalizeLayers(doc, drawing);
  const wanted = new Set(ids);
  const selected = <T extends { id: string }>(items: T[]) => items.filter(({ id }) => wanted.has(id));
  const line = (kind: string, text: string | undefined) => (text ? `- ${kind}: ${text}` : `- ${kind}`);
  const endName = (id: string) => labelOf(nodeById(board.doc, id)) || id;
  const link = ({ fromNode, toNode, label }: CanvasEdge) =>
    `${endName(fromNode)} -> ${endName(toNode)}${label ? ` (${label})` : ''}`;
  return [
    ...selected(board.doc.nodes).flatMap((node) => (node.unknown ? [] : line(node.type, labelOf(node)))),
    ...selected(board.doc.edges).map((edge) => line('link', link(edge))),
    ...selected(board.drawing.elements).map(({ type, route, heads, text }) =>
      line([type, route, heads].filter(Boolean).join(' '), text?.trim()),
    ),
  ].join('\n');
}

export interface Hits {
  count: number;
  /** Cards, then connectors, then elements. */
  ids: string[];
}

/** Replaces a literal text in memos, titles, captions and shapes; never in addresses, paths or prompts. */
export function replaceCanvasText(
  doc: Canvas,
  drawing: Drawing,
  query: string,
  replacement: string,
): BoardLayers & Hits {
  const canvas = normalizeCanvas(doc);
  const hits: Hits = { count: 0, ids: [] };

  function replaceIn<T extends { id: string; text?: string; label?: string }>(item: T, field: 'text' | 'label'): T {
    const pieces = query ? (item[field]?.split(query) ?? []) : [];
    if (pieces.length < 2) return item;
    hits.count += pieces.length - 1;
    hits.ids.push(item.id);
    const text = pieces.join(replacement);
    return present({ ...item, [field]: field === 'label' ? text || undefined : text });
  }

  const nodes = canvas.nodes.map((node) =>
    node.unknown ? node : replaceIn(node, node.type === 'text' ? 'text' : 'label'),
  );
  const edges = canvas.edges.map((edge) => replaceIn(edge, 'label'));
  const elements = drawing.elements.map((element) => replaceIn(element, 'text'));
  return { doc: { nodes, edges }, drawing: hits.count > 0 ? { ...drawing, elements } : drawing, ...hits };
}

export function canvasFindHits(doc: Canvas, drawing: Drawing, query: string): Hits {
  const { ids, count } = replaceCanvasText(doc, drawing, query, query);
  return { ids, count };
}

/** A card's title in one line. `titles` are those that the editor knows, by card id. */
export function nodeTitleLine(node: CanvasNode, titles: Titles = {}): string {
  const known = Object.hasOwn(titles, node.id) ? titles[node.id] : '';
  if (node.type === 'file') return oneLine(node.label || known || fileStem(node.file ?? ''));
  if (node.type === 'link') return oneLine(known || linkHostOf(node.url ?? ''));
  return oneLine(labelOf(node));
}

/**
 * A title for an untitled board, from its first section or else its first card with words. A card that is still to be
 * made has those of its prompt. `titles` is either the cards' known titles by id, or a list of titles that are taken.
 * Empty when there is nothing to go by.
 */
export function suggestCanvasTitle(doc: Canvas, { titles = {} }: { titles?: Titles | string[] } = {}): string {
  const [known, taken]: [Titles, string[]] = Array.isArray(titles) ? [{}, titles] : [titles, []];
  const { nodes } = normalizeCanvas(doc);
  const candidates = [
    ...nodes.filter(({ type, lane }) => type === 'group' && !lane),
    ...nodes.filter(({ material }) => !material),
  ];
  const wordsOf = (node: CanvasNode) => nodeTitleLine(node, known) || oneLine(node.gen?.prompt ?? '');
  const words = candidates.map((node) => wordsOf(node).replace(/^#+ /, '')).find(Boolean) ?? '';
  const base = [...words].slice(0, TITLE_MAX).join('').trim();
  let title = base;
  for (let number = 2; title && taken.includes(title); number++) title = `${base} ${number}`;
  return title;
}

function fileStem(path: string): string {
  const name = path.split(/[/\\]/).at(-1) ?? '';
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(0, dot) : name;
}

const linkHostOf = (url: string) => URL.parse(url)?.host || url;
