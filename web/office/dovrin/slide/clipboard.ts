/*
 * Keeps the last copied objects in memory, with the deck as it was then, and knows them again by a
 * token. A paste compares tokens: the window's own copy comes from memory, another window's is
 * asked for by name, and cells, pictures or plain text become a table, pictures or a text box. New
 * objects reach the slide through the editor's `add`, which also selects them. Other windows'
 * questions are answered from the kept deck, so later edits don't alter what they get.
 */
import type { ChartObject, DrawingObject, Shape } from '../../suite/drawing/model.ts';
import { SharedObjects, tokenIn } from '../../suite/drawing/exchange/shared-objects.ts';
import { deleteObjects } from '../../suite/drawing/edit/arrange.ts';
import { copiesFor, highestId } from '../../suite/drawing/edit/records.ts';
import { edited } from '../../suite/source/origins.ts';
import { changeSheet } from '../model/changes.ts';
import type { Deck, Slide } from '../model/deck.ts';
import type { Presentation } from '../model/presentation.ts';
import { plainText, textsOf } from '../model/text-places.ts';
import { OtherPresentations } from './other-presentations.ts';
import { chartOnSlide } from './surroundings.ts';
import { copiedCells, tableHtml, tableWith } from './pasted-table.ts';
import { isPrompting } from './prompts.ts';
import { picturesFrom } from '../../suite/picture/picture-from-file.ts';
import type { SlideEditor } from './slide-editor.ts';

/** Each further copy lies a little beside the one before. */
const STEP = 12;

interface Copied {
  token: string;
  objects: readonly DrawingObject[];
  /** The slide where they were copied, as it was then. */
  deck: Deck;
  /**
   * Key of the slide that was copied from. It stays, while `slide` moves along with the pastes.
   */
  from: string;
  /** The one where they were pasted last. */
  slide: string;
  text: string;
  /**
   * Sets the shift of the next paste: 0 after a copy, -1 just before the first paste on another
   * slide.
   */
  pasted: number;
}

/** Copies objects within the window as they are, and takes texts and pictures from elsewhere. */
export class ObjectClipboard {
  private copied: Copied | null = null;
  private readonly presentation: Presentation;
  private readonly editor: SlideEditor;

  private readonly others: OtherPresentations;
  private readonly shared = new SharedObjects();

  /** `write` gives the file of a presentation with these slides alone. */
  constructor(presentation: Presentation, editor: SlideEditor, write: (slides: readonly Slide[]) => Promise<Blob>) {
    this.presentation = presentation;
    this.editor = editor;
    this.others = new OtherPresentations('objects', (name) => {
      const { copied } = this;
      // Another window asks by token, or by the plain text when it found no token.
      if (!copied || (name !== copied.token && name !== copied.text)) return null;
      const { slides, ...deck } = copied.deck;
      // The deck is cut down to the source slide, and that slide to the copied objects, so that
      // only these are written.
      const own = { ...deck, slides: slides.filter(({ key }) => key === copied.from) };
      return write(changeSheet(own, copied.from, (sheet) => ({ ...sheet, objects: copied.objects })).slides);
    });
  }

  get isEmpty(): boolean {
    return this.copied === null;
  }

  /** Gives the selected objects to the clipboard event. False when there are none. */
  copy(data: DataTransfer): boolean {
    const objects = this.editor.objects.selection;
    if (objects.length === 0) return false;
    const words = Array.from(textsOf(objects), ({ text }) => plainText(text)).join('\n');
    // Without any words the alt texts or names stand in, since `pasteFromSystem` may have only
    // this text to recognise the copy by.
    const text = words || objects.map(({ alt, name }) => alt ?? name).join('\n');
    const { deck, focus } = this.presentation;
    const place = { deck, from: focus.slide, slide: focus.slide };
    const { surroundings: around } = this.editor.view;
    const chart = (object: ChartObject) => chartOnSlide(object, this.presentation.slide, around.theme);
    const [only] = objects;
    const html = only?.kind === 'table' && objects.length === 1 ? tableHtml(only.table) : undefined;
    const token = this.shared.copy(objects, { around, chart }, { text: words, html, data });
    this.copied = { token, objects, ...place, text, pasted: 0 };
    data.setData('text/plain', text);
    return true;
  }

  cut(data: DataTransfer): boolean {
    if (this.presentation.readOnly || !this.copy(data)) return false;
    // `copy` has just set `copied`, so these are the ids of the selection. A read-only
    // presentation is turned away before anything is copied.
    const ids = new Set(this.copied?.objects.map(({ id }) => id));
    this.editor.change('Cut', deleteObjects(this.editor.list, ids));
    return true;
  }

  async paste(data: DataTransfer): Promise<void> {
    // The event's data is gone after the first wait.
    const files = [...data.files].filter(({ type }) => type.startsWith('image/'));
    const [token, text] = [tokenIn(data), data.getData('text/plain')];
    // Spreadsheets add a picture of their cells.
    const cells = copiedCells(data.getData('text/html'));
    // A token that no window answers falls through to the cells, pictures or text that the same
    // event carries.
    if (this.copied && token === this.copied.token) this.pasteOwn();
    else if (token && (await this.pasteFrom(token))) return;
    else if (cells) this.insertCells(cells);
    else if (files.length > 0) await this.insertPictures(files);
    else this.insertText(text);
  }

  /** For the menu's command. What was copied elsewhere since goes first, where the browser lets it be read. */
  async pasteFromSystem(): Promise<void> {
    // A refused read counts as an empty clipboard: with no token, cells, picture or text, this
    // window's last copy is pasted.
    const [item] = await navigator.clipboard.read().catch((): ClipboardItem[] => []);
    const read = async (type: string) => (item?.types.includes(type) ? (await item.getType(type)).text() : '');
    // `copy` joins lines with `\n`, so line ends that come back as `\r\n` must be changed before
    // the texts are compared.
    const [html, text] = [await read('text/html'), (await read('text/plain')).replaceAll('\r\n', '\n')];
    const token = tokenIn({ getData: (type) => (type === 'text/html' ? html : '') });
    // A token decides alone where there is one. Equal text counts only without it, and empty text
    // never does.
    const isOwn = token ? token === this.copied?.token : text !== '' && text === this.copied?.text;
    const cells = copiedCells(html);
    const picture = item?.types.find((name) => name.startsWith('image/'));
    if (isOwn) this.pasteOwn();
    else if (token && (await this.pasteFrom(token))) return;
    else if (cells) this.insertCells(cells);
    else if (item && picture)
      await this.insertPictures([new File([await item.getType(picture)], '', { type: picture })]);
    else if (!text) this.pasteOwn();
    else if (!(await this.pasteFrom(text))) this.insertText(text);
  }

  /** Pastes what another window has copied, under its token or its text. */
  private async pasteFrom(name: string): Promise<boolean> {
    // The first slide of the other window's file holds the objects; where no presentation answers,
    // `SharedObjects` is asked by the same name. False lets the caller try the next kind of
    // content.
    const [slide] = (await this.others.ask(name))?.slides ?? [];
    const objects = slide ? slide.content().objects : await this.shared.ask(name);
    if (!objects) return false;
    const copies = copiesFor(this.editor.list, objects);
    this.editor.add(
      'Paste',
      copies.map((object) => (object.placed ? edited(object, { placed: undefined }) : object)),
    );
    return true;
  }

  /** Puts copies of the selected objects beside them, and leaves what was copied before as it is. */
  duplicate(): void {
    // `add` selects the copies, so repeating this goes on from them: from x 100 to 112, then 124.
    const copies = copiesFor(this.editor.list, this.editor.objects.selection);
    const beside = (object: DrawingObject) =>
      edited(object, { x: object.x + STEP, y: object.y + STEP, placed: undefined });
    if (copies.length > 0) this.editor.add('Duplicate', copies.map(beside));
  }

  private pasteOwn(): void {
    const { copied } = this;
    if (!copied) return;
    // On another slide the count restarts at -1, so the first paste has shift 0 and keeps its
    // place, and the next has 12. On the slide of the copy it starts at 0, which gives 12, then
    // 24.
    if (copied.slide !== this.presentation.focus.slide)
      Object.assign(copied, { slide: this.presentation.focus.slide, pasted: -1 });
    const by = ++copied.pasted * STEP;
    const copies = copiesFor(this.editor.list, copied.objects);
    this.editor.add(
      'Paste',
      copies.map((object) => (by ? edited(object, { x: object.x + by, y: object.y + by, placed: undefined }) : object)),
    );
  }

  /** Puts pictures on the slide: the first into an empty place for one. */
  async insertPictures(files: readonly File[]): Promise<void> {
    const { w, h } = this.presentation.deck.size;
    const room = { x: w * 0.1, y: h * 0.1, w: w * 0.8, h: h * 0.8 };
    const empty = this.editor.list.find(
      (object) => isPrompting(object) && ['pic', 'obj'].includes(object.placeholder?.type ?? ''),
    );
    const pictures = await picturesFrom(
      files,
      (i) => (i === 0 && empty ? empty : room),
      () => highestId(this.editor.list) + 1,
    );
    // The first picture has `i` 0 and isn't moved, so it stays in the placeholder it may have
    // filled; the third is moved by 24.
    const beside = pictures.map((picture, i) => ({ ...picture, x: picture.x + i * STEP, y: picture.y + i * STEP }));
    // The filled placeholder goes in the same change that adds the picture.
    this.editor.add('Insert Picture', beside, empty && new Set([empty.id]));
  }

  private insertCells(cells: string[][]): void {
    const id = String(highestId(this.editor.list) + 1);
    this.editor.add('Paste', [tableWith(cells, id, this.presentation.deck.size)]);
  }

  insertText(text: string): void {
    if (!text) return;
    const { w, h } = this.presentation.deck.size;
    const id = String(highestId(this.editor.list) + 1);
    const paragraphs = text
      .split(/\r\n?|\n/)
      .map((line) => ({ props: {}, runs: line ? [{ text: line, props: {} }] : [] }));
    // Three paragraphs give 3 * 22 + 8 = 74. On a slide 540 high the limit is 432, which 20
    // paragraphs (448) exceed.
    const height = Math.min(h * 0.8, paragraphs.length * 22 + 8);
    const box: Shape = {
      kind: 'shape',
      id,
      name: `Text Box ${id}`,
      x: w * 0.2,
      y: (h - height) / 2,
      w: w * 0.6,
      h: height,
      geom: 'rect',
      fill: { t: 'none' },
      textBox: true,
      text: { wrap: true, fit: { t: 'shape' }, paragraphs },
    };
    this.editor.add('Paste', [box]);
  }
}
