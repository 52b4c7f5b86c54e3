/*
 * Turns laid-out pages into DOM elements, and on later paints keeps the elements whose content and
 * styles have stayed the same. Control runs from the page to its regions and on to their parts; a
 * table goes through its cells and back into the same step for what the cells hold. What each
 * element last showed is kept in weak maps keyed by that element, so a newly made element starts
 * without a record and gets everything drawn. Paragraph pieces drawn during a paint gather in one
 * list, and their tabs are placed last, once the pieces are in the sheet. Floating drawings,
 * rules, line numbers and page borders are handled apart from the text, after it.
 */
import { textRect } from '../../suite/drawing/geometry/geometry.ts';
import type { DrawingObject, Shape } from '../../suite/drawing/model.ts';
import { paintObject } from '../../suite/drawing/paint/object.ts';
import { edited } from '../../suite/source/origins.ts';
import type { TextBox } from '../model/blocks.ts';
import type { CellProps } from '../model/props.ts';
import { isDark } from './looks.ts';
import { pieceElement, placeTabsOf } from './measure.ts';
import type { Page, PlacedFloat, Region } from './pages.ts';
import { cssBorder, type PageFields } from './paragraph.ts';
import {
  type BlockFiller,
  type Placed,
  type PlacedCell,
  type PlacedParagraph,
  type PlacedTable,
  shiftOf,
} from './placed.ts';
import { pt, px } from './units.ts';

/** What an element shows, so that it can stay while that stays the same. */
interface Shown {
  part: Placed;
  /**
   * The result of keyOf. That is never an empty string, so an entry that forget has emptied
   * matches nothing at the next paint.
   */
  key: string;
  /** What the styles said when it was drawn. */
  cascade: unknown;
  /**
   * Compared by reference, like the cascade. Tables hold null in both, since their cells check for
   * themselves.
   */
  looks: unknown;
  element: HTMLElement;
}

/**
 * A paragraph is known by its object, so another object for the same text is drawn anew. A table
 * is known by its key, so it keeps its element even when its object has been replaced.
 */
const identityOf = (part: Placed): unknown => (part.t === 'p' ? part.p : part.table.key);

/**
 * Pieces drawn in this paint, each with the layout it was drawn from. One list is passed down
 * through nested tables and cells.
 */
type New = { element: HTMLElement; request: PlacedParagraph }[];

/**
 * Writes only the values that are given. One left out keeps what the style had before, which
 * matters for elements that are used again.
 */
function place({ style }: HTMLElement, place: { x?: number; y?: number; width?: number; height?: number }): void {
  const { x, y, width, height } = place;
  if (x !== undefined) style.left = `${x}px`;
  if (y !== undefined) style.top = `${y}px`;
  if (width !== undefined) style.width = `${width}px`;
  if (height !== undefined) style.height = `${height}px`;
}

/** A piece may be narrower than its column. In a turned cell, lines follow each other from right to left. */
function placePiece({ style }: HTMLElement, { x, y, width, height }: PlacedParagraph, isTurned: boolean): void {
  // The distance from the piece's far side to the far side of its host: with x 10 and width 200 in
  // a host of 300, it is 90. The percentage counts in the host's height when the cell is turned,
  // as it is then the bottom value.
  const end = `calc(100% - ${x + width}px)`;
  style.inset = isTurned ? `${x}px ${y}px ${end} auto` : `${y}px ${end} auto ${x}px`;
  // Lines stack sideways here, so the piece's height is its extent across, and the left side is
  // left open.
  if (isTurned) style.width = `${height}px`;
}

function box(name: string, at: Parameters<typeof place>[1]): HTMLElement {
  const element = document.createElement('div');
  element.className = name;
  place(element, at);
  return element;
}

/** Fields whose result is another on every page. */
const PAGED = /\b(?:PAGE|NUMPAGES|SECTION|SECTIONPAGES)\b/;

/** How long the line above notes is. */
const NOTE_LINE = px(144);

/** Draws pages, and of a page that has changed only what is new on it. */
export class PagePainter {
  /**
   * By the element that directly holds the parts: a region, the inner box of a cell or the content
   * of a text box.
   */
  private readonly shown = new WeakMap<HTMLElement, Shown[]>();
  private readonly filler: BlockFiller;
  /** How the frames of cells were drawn last. */
  private readonly cells = new WeakMap<
    HTMLElement,
    Pick<PlacedCell, 'tcPr' | 'x' | 'width' | 'height' | 'used'> & { y: number }
  >();
  /** The drawings beside the text, by the page that they are on. */
  private readonly floats = new WeakMap<
    HTMLElement,
    { item: PlacedFloat['item']; looks: unknown; cascade: unknown; element: HTMLElement }[]
  >();

  constructor(filler: BlockFiller) {
    this.filler = filler;
  }

  /**
   * Regions are paired with the sheet's elements by their position in the list. The text comes
   * first, then the ornaments, and the tabs last, when the new pieces stand where they belong.
   */
  paint(sheet: HTMLElement, page: Page, fields: PageFields, scale: number): void {
    const added: New = [];
    const regions = Array.from(sheet.querySelectorAll<HTMLElement>(':scope > .pc'));
    for (const [i, region] of page.regions.entries()) {
      const element = this.region(region, regions[i]);
      if (element !== regions[i]) sheet.insertBefore(element, regions[i] ?? null);
      this.parts(element, region.parts, fields, added);
    }
    for (const extra of Array.from(sheet.querySelectorAll(':scope > .pc')).slice(page.regions.length)) extra.remove();
    this.ornaments(sheet, page);
    placeTabsOf(added, scale);
  }

  /** The next time, the paragraph gets a new element. */
  forget(paragraph: HTMLElement): void {
    // Nothing is redrawn here. Only the record of the parent is changed, and the next paint of
    // that parent replaces the element.
    const host = paragraph.parentElement;
    const shown = host && this.shown.get(host);
    if (shown)
      this.shown.set(
        host,
        shown.map((each) => (each.element === paragraph ? { ...each, key: '' } : each)),
      );
  }

  private region({ role, story, x, y, width }: Region, old: HTMLElement | undefined): HTMLElement {
    // An element made for another role or story is not taken over. The fresh one has no record, so
    // all its parts are drawn anew.
    const isSame = old?.dataset.role === role && old.dataset.story === story;
    const element = isSame ? old : box('pc', {});
    element.dataset.role = role;
    element.dataset.story = story;
    place(element, { x, y, width });
    return element;
  }

  /* ------------------------------------------------------------------- parts */

  private keyOf(part: Placed, fields: PageFields): string {
    // A constant, so that a table with the same key is always entered again; what changed inside
    // is found cell by cell.
    if (part.t === 'tbl') return 'table';
    const { p, from, to, width, context, around, framed } = part;
    const isPaged = p.runs.some((item) => item.t === 'instr' && PAGED.test(item.text));
    const notes = p.runs.flatMap((item) => (item.t === 'note' ? [context.notes.get(item.story)] : []));
    // Everything besides the paragraph object and its styles that alters the drawing. The position
    // is left out, because a piece that only moves can stay. The label counts only for the piece
    // that starts the paragraph: characters 0 to 40 at width 300 with label "1." and nothing else
    // give "0|40|300|1.||||".
    return [
      from,
      to,
      width,
      from === 0 ? context.labels.get(p.key)?.text : '',
      context.ownNumber,
      notes.join(),
      isPaged ? `${fields('PAGE', '')}/${fields('NUMPAGES', '')}` : '',
      around || framed ? JSON.stringify([around, framed]) : '',
    ].join('|');
  }

  /**
   * Brings the children of a host in line with the new parts: finds or draws an element for each,
   * removes those no longer used, then sets the order.
   */
  private parts(host: HTMLElement, parts: readonly Placed[], fields: PageFields, added: New): void {
    const before = this.shown.get(host) ?? [];
    // A table in which something was written keeps its element, and all cells but one.
    const known = Map.groupBy(before, ({ part }) => identityOf(part));
    const now = parts.map((part): Shown => {
      const key = this.keyOf(part, fields);
      // Of a paragraph that something divides, several pieces may be here.
      const old = known.get(identityOf(part))?.find((shown) => shown.key === key);
      // For a paragraph an equal key is not enough: the table style around it, the looks and the
      // cascade must be the same objects, or it would keep outdated styles.
      const isSame =
        old?.key === key &&
        (part.t === 'tbl' ||
          (old.part.t === 'p' &&
            old.part.cell === part.cell &&
            old.looks === part.context.looks &&
            old.cascade === part.context.cascade));
      if (part.t === 'tbl')
        return {
          part,
          key,
          cascade: null,
          looks: null,
          element: this.table(part, isSame ? old.element : undefined, fields, added),
        };
      const element = isSame ? old.element : pieceElement(part, fields);
      if (!isSame) added.push({ element, request: part });
      // Also done for a kept element, since its key says nothing of where it stands. The class of
      // the host must be set by now, which is why a cell draws its frame before its parts.
      placePiece(element, part, host.classList.contains('turned'));
      const { cascade, looks } = part.context;
      return { part, key, cascade, looks, element };
    });
    // Old elements go before the order is set, so that the walk below meets only elements that
    // stay.
    const kept = new Set(now.map(({ element }) => element));
    for (const { element } of before) if (!kept.has(element)) element.remove();
    // The walk leaves an element alone if it already stands in its place, because putting it in
    // again could cost it the focus. From A, B, C to X, A, C, B has been removed, X is inserted
    // before A, and A and C are not touched.
    let next = host.firstElementChild;
    for (const { element } of now) {
      if (element === next) next = next.nextElementSibling;
      else host.insertBefore(element, next);
    }
    this.shown.set(host, now);
  }

  private table(part: PlacedTable, old: HTMLElement | undefined, fields: PageFields, added: New): HTMLElement {
    const element = old ?? box('tbl', {});
    element.dataset.key = String(part.table.key);
    place(element, part);
    // Cells of all rows lie side by side in the table's element and are matched by index. A cell
    // added in the middle thus shifts those after it to other holders, and each holder compares
    // itself with its own record.
    const cells = part.rows.flatMap(({ cells: inRow, ...row }) => inRow.map((cell) => ({ cell, row })));
    while (element.children.length > cells.length) element.lastElementChild?.remove();
    for (const [i, { cell, row }] of cells.entries()) {
      const known = element.children[i] as HTMLElement | undefined;
      const holder = known ?? box('tc', {});
      if (!known) {
        // The order counts: cell and frame take the first child as the box for content and the
        // second as the one for borders.
        holder.append(box('tc-in', {}), box('tc-edge', {}));
        element.append(holder);
      }
      this.cell(holder, cell, row.y, fields, added);
      // Set or cleared each time, as the same holder may serve a repeated row now and an ordinary
      // one later.
      if (row.repeated) holder.contentEditable = 'false';
      else holder.removeAttribute('contenteditable');
    }
    return element;
  }

  private cell(holder: HTMLElement, cell: PlacedCell, y: number, fields: PageFields, added: New): void {
    const inner = holder.children[0] as HTMLElement;
    const { tcPr, x, width, height, used } = cell;
    const known = this.cells.get(holder);
    const isSame =
      known?.tcPr === tcPr &&
      known.y === y &&
      known.x === x &&
      known.width === width &&
      known.height === height &&
      known.used === used;
    // Styles that are written again are worked out again, and most cells stay as they are.
    if (!isSame) this.frame(holder, cell, y);
    this.cells.set(holder, { tcPr, x, y, width, height, used });
    this.parts(inner, cell.parts, fields, added);
  }

  private frame(holder: HTMLElement, cell: PlacedCell, y: number): void {
    const { tcPr, margins, width, height } = cell;
    place(holder, { x: cell.x, y, width, height });
    const { shade } = tcPr;
    // An empty string clears the colour that a reused holder had from its former cell.
    holder.style.backgroundColor = shade && shade !== 'auto' ? `#${shade}` : '';
    holder.style.setProperty('--auto', isDark(shade) ? '#fff' : '');
    holder.style.color = isDark(shade) ? '#fff' : '';
    const [inner, edge] = [holder.children[0], holder.children[1]] as [HTMLElement, HTMLElement];
    const { turned } = cell;
    inner.classList.toggle('turned', turned !== undefined);
    inner.classList.toggle('up', turned === 'up');
    const shift = shiftOf(cell);
    // The room inside the margins. A cell 200 wide and 50 high with side margins of 7 and none
    // above or below leaves 186 by 50. If it is not turned, 30 of used height makes the inner box
    // 30 high, while 60 makes it 50 and clips the rest.
    const [across, down] = [width - margins.left - margins.right, height - margins.top - margins.bottom];
    // The shift moves the content along the direction in which lines follow each other: down in an
    // ordinary cell, to the right in one turned up, to the left in one turned the other way.
    place(inner, {
      x: margins.left + (turned === 'up' ? shift : turned ? -shift : 0),
      y: margins.top + (turned ? 0 : shift),
      width: across,
      height: turned ? down : Math.min(cell.used, down),
    });
    // Of more text than a fixed height holds, the rest does not show.
    inner.style.overflow = cell.used > (turned ? across : down) + 1 ? 'clip' : '';
    drawEdges(edge, tcPr);
  }

  /* --------------------------------------------------------------- ornaments */

  private ornaments(sheet: HTMLElement, page: Page): void {
    const shown = this.floats.get(sheet) ?? [];
    const known = new Map(shown.map((each) => [each.item, each]));
    // A drawing is found by its item and kept while looks and cascade are the same objects. A
    // change of position alone does not redraw it, as that is written further down.
    const isSame = ({ item, context }: PlacedFloat) => {
      const old = known.get(item);
      return old?.looks === context.looks && old.cascade === context.cascade;
    };
    // A text box that is being written keeps its element, and with it the keyboard.
    const floats = page.floats.map((float) => ({
      item: float.item,
      looks: float.context.looks,
      cascade: float.context.cascade,
      element: (isSame(float) && known.get(float.item)?.element) || this.float(float),
    }));
    this.floats.set(sheet, floats);
    const kept = new Set<Element>(floats.map(({ element }) => element));
    // Takes away all but regions, crop marks and kept drawings. Note lines, line numbers, column
    // lines and page borders have no record and are made again on each paint.
    for (const old of sheet.querySelectorAll(':scope > :not(.pc, .crop)')) if (!kept.has(old)) old.remove();
    const { noteLines, margin, rules, section, width, height } = page;
    for (const y of noteLines) {
      sheet.append(
        box('note-line', { x: margin.left, y, width: Math.min(NOTE_LINE, width - margin.left - margin.right) }),
      );
    }
    for (const { text, ...at } of page.lineNumbers) {
      const number = box('line-number', at);
      number.textContent = text;
      sheet.append(number);
    }
    for (const { x, top, bottom } of rules) sheet.append(box('column-line', { x, y: top, height: bottom - top }));
    if (section.borders) {
      const { top, right, bottom, left, fromText } = section.borders;
      // One distance serves all four sides: that of the top border, else of the left one, else 24.
      const space = px(top?.space ?? left?.space ?? 24);
      // Measured from the text, the frame lies outside the margins; otherwise it lies inside the
      // edge of the page. With a space of 32, a page 800 wide and side margins of 100, it starts
      // at 68 and is 664 wide in the first case, and starts at 32 and is 736 wide in the second.
      const at = fromText
        ? {
            x: margin.left - space,
            y: margin.top - space,
            width: width - margin.left - margin.right + 2 * space,
            height: height - margin.top - margin.bottom + 2 * space,
          }
        : { x: space, y: space, width: width - 2 * space, height: height - 2 * space };
      const frame = box('page-border', at);
      drawEdges(frame, { borders: { top, right, bottom, left } });
      sheet.append(frame);
    }
    for (const [i, { element }] of floats.entries()) {
      const { x = 0, y = 0 } = page.floats[i] ?? {};
      place(element, { x, y });
      // A drawing already in the sheet is not appended again, since moving it in the document
      // would take the focus from a text box in it.
      if (!element.isConnected || element.parentElement !== sheet) sheet.append(element);
    }
  }

  private float(float: PlacedFloat): HTMLElement {
    const { item, key, x, y, context } = float;
    // The box around it carries the position, so the drawing itself starts at zero; otherwise the
    // offset would count twice.
    const object = edited(item.object, { x: 0, y: 0 });
    const drawn = paintObject(object, context.surroundings);
    // The first drawing tells how high the text is. Only if the shape has to grow is it painted a
    // second time, at the new height.
    const h = grownHeight(object, drawn);
    const element = box(item.float?.behind ? 'fl behind' : 'fl', { x, y, width: px(object.w), height: px(h) });
    element.dataset.object = item.object.id;
    element.dataset.anchor = String(key);
    element.contentEditable = 'false';
    element.append(h === object.h ? drawn : paintObject(edited(object, { h }), context.surroundings));
    return element;
  }

  /** The text of a text box, as its shape shows it. */
  textBox(shape: Shape, content: TextBox, context: PlacedParagraph['context']): HTMLElement {
    const [left, , right] = textRect(shape);
    const { l = 7.2, r = 7.2 } = shape.text?.insets ?? {};
    const width = px(right - left - l - r);
    // With no limit to the height the text is not cut off at the shape's size. The height that
    // comes out is written on the element, where grownHeight reads it.
    const filled = this.filler.fill(content.blocks, { i: 0, from: 0 }, { width, height: Infinity, context });
    const element = box('pc in-box', { width, height: filled.height });
    // Switches editing on again within the drawing around it, which is set to be not editable.
    element.contentEditable = 'true';
    const added: New = [];
    this.parts(element, filled.parts, () => undefined, added);
    return element;
  }
}

/** How high a shape that grows with its text is, which files do not always say. */
function grownHeight(object: DrawingObject, drawn: HTMLElement): number {
  if (object.kind !== 'shape' || object.text?.fit?.t !== 'shape') return object.h;
  const { t = 3.6, b = 3.6 } = object.text.insets ?? {};
  const text = drawn.querySelector<HTMLElement>('.in-box');
  // The text's height goes from pixels back to points, and the shape never gets smaller than it
  // was. With the default insets, 48 points of text in a shape of 40 give 55.2, and 30 points
  // leave it at 40. Without a text element the text counts as zero.
  return Math.max(object.h, t + pt(parseFloat(text?.style.height ?? '0')) + b);
}

function drawEdges({ style }: HTMLElement, { borders = {} }: CellProps): void {
  const { top, right, bottom, left } = borders;
  // Moves a side outwards by half its border, taken as at least 0.75 pixels wide, so that the line
  // is centred on the edge. A border of 2 pixels gives -1, and none gives 0.
  const out = (border: typeof top) => (border && border.type !== 'none' ? -Math.max(0.75, px(border.width)) / 2 : 0);
  style.inset = [top, right, bottom, left].map((border) => `${out(border)}px`).join(' ');
  // The empty string removes a border that an element used again had before.
  style.borderTop = cssBorder(top) ?? '';
  style.borderRight = cssBorder(right) ?? '';
  style.borderBottom = cssBorder(bottom) ?? '';
  style.borderLeft = cssBorder(left) ?? '';
}
