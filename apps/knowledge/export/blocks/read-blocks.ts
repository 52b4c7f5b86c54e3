/*
 * Turns a rendered document into a list of blocks, and a list of media that blocks and runs refer
 * to by id. `walk` parts child nodes into block elements and the inline stretches between them;
 * `blocksOf` decides what an element becomes and returns to `walk` for mere containers. Lists and
 * callouts use the same grouping with paragraphs of their own. The nested functions share the
 * media array and the list counter of one call, so ids and list numbers follow the order of
 * reading.
 */
import type { ParagraphRole } from '../docx/roles.ts';
import type { ExportBlock, ExportMediaItem, ExportRun, ListPlace, ParagraphBlock, TableCell } from './blocks.ts';
import {
  drawingIn,
  isCallout,
  isCalloutTitle,
  isChapter,
  isDiagram,
  isFormula,
  isSkipped,
  isTask,
  isTaskDone,
} from './markup.ts';
import { inlineRuns } from './runs.ts';

const BLOCKS =
  'p, h1, h2, h3, h4, h5, h6, ul, ol, li, blockquote, pre, table, hr, div, figure, section, details, dl, dt, dd';
/**
 * A skipped block counts as inline, where `inlineRuns` drops it, so it doesn't split the paragraph
 * around it.
 */
const isBlock = (node: Node): node is HTMLElement =>
  node instanceof HTMLElement && node.matches(BLOCKS) && !isSkipped(node);

/** Whether there is anything between two blocks but the line breaks of the source. */
const holdsContent = (nodes: readonly Node[]) =>
  nodes.some((node) =>
    node instanceof Text ? node.data.trim() !== '' : node instanceof HTMLElement && !isSkipped(node),
  );

/**
 * Handed down the tree and copied for changes, so a quote or a list affects only what is inside
 * it.
 */
interface Scope {
  role: ParagraphRole;
  /** How many lists the nodes are in. */
  depth: number;
}

/** Reads a rendered document, whose layout gives the sizes of pictures and columns. */
export function readExportBlocks(root: Element): { blocks: ExportBlock[]; media: ExportMediaItem[] } {
  const media: ExportMediaItem[] = [];
  let lists = 0;
  // The id comes from the length of `media`, so each item must be pushed before the next id is
  // taken: the first is m1, the second m2.
  const nextId = () => `m${media.length + 1}`;
  return { blocks: walk(root.childNodes, { role: 'body', depth: 0 }), media };

  /** Blocks by themselves, and what stands between them as paragraphs. */
  function walk(nodes: Iterable<Node>, scope: Scope): ExportBlock[] {
    return grouped(
      nodes,
      (element) => blocksOf(element, scope),
      (runs) => [{ kind: 'para', role: scope.role, runs }],
    );
  }

  function grouped(
    nodes: Iterable<Node>,
    block: (element: HTMLElement) => ExportBlock[],
    paragraph: (runs: ExportRun[]) => ExportBlock[],
  ): ExportBlock[] {
    const made: ExportBlock[] = [];
    let inline: Node[] = [];
    // Blanks between two blocks make no paragraph, but are dropped with the rest of the stretch.
    const flush = () => {
      if (holdsContent(inline)) made.push(...paragraph(runsOf(inline)));
      inline = [];
    };
    for (const node of nodes) {
      if (isBlock(node)) {
        // The text before a block has to go first, or both the blocks and the media ids would
        // leave the reading order.
        flush();
        made.push(...block(node));
      } else {
        inline.push(node);
      }
    }
    flush();
    return made;
  }

  function runsOf(nodes: Iterable<Node>): ExportRun[] {
    return inlineRuns(nodes, (element, kind) => (kind === 'image' ? addImage(element) : addFormula(element)));
  }

  function blocksOf(element: HTMLElement, scope: Scope): ExportBlock[] {
    const { localName } = element;
    const heading = /^h([1-6])$/.exec(localName)?.[1];
    // Headings keep their own role wherever they stand, even in a quote.
    if (heading) {
      const role = isChapter(element) ? 'chapter' : (`heading${heading}` as ParagraphRole);
      return [{ kind: 'para', role, runs: runsOf(element.childNodes) }];
    }
    if (isFormula(element)) return [{ kind: 'media', id: addFormula(element) }];
    if (isDiagram(element)) return [{ kind: 'media', id: addDiagram(element) }];
    if (isCallout(element)) return calloutBlocks(element, scope);
    switch (localName) {
      case 'p': {
        // A lone picture becomes a block of its own; with text beside it, it stays a run within
        // the paragraph.
        const image = soleImage(element);
        if (image) return imageBlocks(image);
        return [{ kind: 'para', role: scope.role, runs: runsOf(element.childNodes) }];
      }
      case 'ul':
      case 'ol':
        return listBlocks(element, scope);
      case 'blockquote':
        // The depth stays, so a list in a quote within a list item still counts as nested.
        return walk(element.childNodes, { ...scope, role: 'quote' });
      case 'pre':
        return codeBlocks(element);
      case 'table':
        return tableBlocks(element as HTMLTableElement);
      case 'hr':
        return [{ kind: 'para', role: 'hr', runs: [] }];
      case 'figure': {
        const image = element.querySelector('img');
        // A figure without an `img` leaves the switch and is walked like any container.
        if (image) return imageBlocks(image, element.querySelector(':scope > figcaption')?.textContent);
      }
    }
    return walk(element.childNodes, scope);
  }

  /** A picture that stands alone in its paragraph. */
  function soleImage(paragraph: Element): HTMLImageElement | null {
    const [only, ...more] = [...paragraph.childNodes].filter((node) => holdsContent([node]));
    return only instanceof HTMLImageElement && more.length === 0 ? only : null;
  }

  function imageBlocks(image: HTMLImageElement, caption = ''): ExportBlock[] {
    const block: ExportBlock = { kind: 'media', id: addImage(image) };
    const text = caption.trim();
    return text ? [block, { kind: 'para', role: 'caption', runs: [{ text }] }] : [block];
  }

  function calloutBlocks(callout: Element, scope: Scope): ExportBlock[] {
    return grouped(
      callout.childNodes,
      (child) => {
        if (!isCalloutTitle(child)) return blocksOf(child, scope);
        // The style sheet sets the icon apart from the text.
        const parts = [...child.childNodes].flatMap((part, at) => (at > 0 ? [new Text(' '), part] : [part]));
        return [{ kind: 'para', role: scope.role, runs: runsOf(parts), indent: false }];
      },
      (runs) => [{ kind: 'para', role: scope.role, runs }],
    );
  }

  function codeBlocks(block: Element): ExportBlock[] {
    // The line break that ends the source would add an empty line: "a\nb\n" gives two paragraphs,
    // not three. An empty block still gives one, marked as last.
    const text = (block.querySelector(':scope > code') ?? block).textContent.replace(/\n$/, '');
    const lines = text.split('\n');
    return lines.map((line, at) => ({
      kind: 'para',
      role: 'code',
      runs: [{ text: line }],
      ...(at === lines.length - 1 && { last: true }),
    }));
  }

  function listBlocks(list: Element, scope: Scope): ExportBlock[] {
    const ordered = list.localName === 'ol';
    const start = Number(list.getAttribute('start') ?? 1);
    // The number is taken before the items are read, so a list has a lower one than the lists
    // inside it. A start of 0 is kept; a negative or unreadable one becomes 1.
    const place = { ordered, level: scope.depth, instance: ++lists, start: start >= 0 ? start : 1 };
    const items = [...list.children].filter(({ localName }) => localName === 'li');
    const made = items.flatMap((item) => itemBlocks(item, place, scope));
    // The blocks of nested lists are among these, so the mark may fall on a nested item. Only the
    // outermost list sets it, on its last paragraph that has a list place.
    const last = made.findLast((block): block is ParagraphBlock => block.kind === 'para' && block.list !== undefined);
    if (last && scope.depth === 0) last.last = true;
    return made;
  }

  function itemBlocks(item: Element, place: Omit<ListPlace, 'cont' | 'task'>, scope: Scope): ExportBlock[] {
    const task = isTask(item);
    let count = 0;
    // Called for each text paragraph of the item. The first has the marker and any box, and those
    // after it get `cont`: two `p` elements give false, then true.
    const paragraph = (runs: ExportRun[]): ExportBlock[] => {
      const cont = count++ > 0;
      const box = task && !cont ? [{ text: isTaskDone(item) ? '☑ ' : '☐ ' }] : [];
      const role = scope.role === 'quote' ? 'quote' : 'list';
      return [{ kind: 'para', role, runs: [...box, ...runs], list: { ...place, cont, task } }];
    };
    // Only what is nested goes one deeper: items of an outer list have level 0, those of a list
    // inside them level 1.
    const inner = { ...scope, depth: scope.depth + 1 };
    // Text in a `p` and loose text count as paragraphs of the item. Other blocks, such as code or
    // a picture, are read by `blocksOf` and don't raise `count`.
    const made = grouped(
      item.childNodes,
      (child) =>
        child.localName === 'p' && !soleImage(child) ? paragraph(runsOf(child.childNodes)) : blocksOf(child, inner),
      paragraph,
    );
    // An item without a text of its own has its marker all the same.
    return count > 0 ? made : [...paragraph([]), ...made];
  }

  function tableBlocks(table: HTMLTableElement): ExportBlock[] {
    const { rows } = table;
    const first = rows[0];
    if (!first) return [];
    // The first row stands for all columns, and a merged cell is shared out evenly: 200 pixels
    // over two columns give 100 and 100.
    const shown = [...first.cells].flatMap((cell) =>
      Array.from({ length: cell.colSpan }, () => cell.getBoundingClientRect().width / cell.colSpan),
    );
    // Without a layout the sum is 0, and the columns get equal shares, such as 0.25 each for four.
    const sum = shown.reduce((all, width) => all + width, 0);
    const block: ExportBlock = {
      kind: 'table',
      headerRows: table.tHead?.rows.length ?? 0,
      widths: shown.map((width) => (sum > 0 ? width / sum : 1 / shown.length)),
      rows: [...rows].map((row) => [...row.cells].map(cellOf)),
    };
    return [block];
  }

  function cellOf(cell: HTMLTableCellElement): TableCell {
    const role = cell.localName === 'th' ? 'cellHeader' : 'cell';
    // Depth begins at 0 again, so a list in a cell has level 0 and its own last mark, even when
    // the table stands in a list item.
    const blocks = walk(cell.childNodes, { role, depth: 0 });
    const align = cell.getAttribute('align') ?? '';
    const { colSpan: columnSpan, rowSpan } = cell;
    // An empty cell still gets one empty paragraph, so `blocks` has at least one member.
    return { align, columnSpan, rowSpan, blocks: blocks.length > 0 ? blocks : [{ kind: 'para', role, runs: [] }] };
  }

  function addImage(node: HTMLElement): string {
    const id = nextId();
    const image = node as HTMLImageElement;
    // `currentSrc` is the address that the browser chose, for example from a `srcset`; it is empty
    // until one is chosen, and then the attribute serves.
    const src = image.currentSrc || (image.getAttribute('src') ?? '');
    media.push({ kind: 'image', id, node, src, alt: image.alt, ...sizeOf(node) });
    return id;
  }

  function addFormula(node: HTMLElement): string {
    const id = nextId();
    media.push({ kind: 'math', id, node, ...sizeOf(node) });
    return id;
  }

  function addDiagram(node: HTMLElement): string {
    const id = nextId();
    const text = node.dataset.source ?? node.textContent;
    // The size is that of the drawing, which may be smaller than the element around it; a diagram
    // that wasn't drawn is measured as a whole.
    media.push({ kind: 'diagram', id, node, text, ...sizeOf(drawingIn(node) ?? node) });
    return id;
  }
}

function sizeOf(element: Element): { width: number; height: number } {
  const { width, height } = element.getBoundingClientRect();
  // Both sides or neither: if one is 0, the other is given up as well, so no item has half a size.
  return width > 0 && height > 0 ? { width, height } : { width: 0, height: 0 };
}
