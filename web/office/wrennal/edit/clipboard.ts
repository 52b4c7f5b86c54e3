/*
 * Copies, cuts, pastes and drags the content of one editor, as plain text and HTML for other
 * programs and as model blocks for its own use. A copy keeps its blocks in `clip` and writes a
 * token into the clipboard data; a paste that finds the same token inserts the kept blocks and
 * need not parse HTML. Content under another token is asked for as a shared drawing or from other
 * windows before the plainer forms are tried. A drag keeps its content in `dragged` until the
 * drop, and a drop from elsewhere goes the way of a paste.
 */
import { uid } from '../../suite/core/data.ts';
import { readClipboard, tokenIn, tokenInHtml } from '../../suite/drawing/exchange/shared-objects.ts';
import { media } from '../../suite/files/media.ts';
import { t } from '../../suite/page/i18n.ts';
import { msg } from '../../suite/ui/message.ts';
import { blocksOfHtml } from '../html/from-html.ts';
import { htmlOf } from '../html/to-html.ts';
import { type Block, type DrawingItem, newKey } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { paragraphOf, type Selection } from '../model/places.ts';
import { textOf } from '../model/text.ts';
import type { Editor } from './editor.ts';
import { copied, pasteAt } from './fragments.ts';
import { OtherDocuments } from './other-documents.ts';
import type { TextPointer } from './pointer.ts';
import { revisionNow } from './reviewer.ts';
import { isSelected, ordered, spansOf } from './spans.ts';
import { cutSelection } from './tables.ts';

/** Tells the window's own copies from those of others; only pages of this origin see it. */
const OWN_TYPE = 'application/x-mellori-text';

/** Tells text that is dragged within the window. */
const DRAG_TYPE = 'application/x-mellori-drag';

interface Clip {
  token: string;
  /** The document that the blocks were copied from, whose lists and styles they name. */
  doc: Doc;
  blocks: readonly Block[];
  text: string;
}

/** Copies text with all that belongs to it, and takes in what other programs give. */
export class TextClipboard {
  /**
   * The last copy or cut, replaced by the next one. Dragging leaves it alone.
   */
  clip: Clip | null = null;
  /** Puts pictures at the caret. */
  insertPictures: (files: readonly File[]) => Promise<void> = async () => {};
  /** A selected drawing, which goes before selected text. */
  objects: {
    readonly selected: DrawingItem | undefined;
    remove: (label?: string) => void;
    share: (data: DataTransfer) => string;
    /**
     * True means that the drawing was pasted and the caller must try nothing else.
     */
    pasteShared: (token: string) => Promise<boolean>;
  } | null = null;
  private readonly editor: Editor;
  /**
   * The clip is looked up when a request comes in, so a token from an earlier copy gets null.
   */
  private readonly others = new OtherDocuments((token) => (token === this.clip?.token ? this.clip : null));
  private dragged: { selection: Selection; clip: Clip } | null = null;

  constructor(editor: Editor, pointer: TextPointer) {
    this.editor = editor;
    const { root } = editor.view;
    for (const type of ['copy', 'cut'] as const) {
      root.addEventListener(type, (event) => {
        // When nothing is selected, `copy` returns false and the browser's own handling goes on.
        // For a cut, the copy has to come first, since it reads the selection that is then
        // removed.
        if (!event.clipboardData || !this.copy(event.clipboardData)) return;
        event.preventDefault();
        if (type === 'copy') return;
        if (this.objects?.selected) this.objects.remove('Cut');
        else this.editor.edit('Cut', (doc, selection) => cutSelection(doc, selection, revisionNow(doc)));
      });
    }
    root.addEventListener('paste', (event) => {
      // Prevented even when the editor is read-only, so that the browser does not write into the
      // page past the document model.
      event.preventDefault();
      if (event.clipboardData) void this.take(event.clipboardData, 'Paste');
    });
    root.addEventListener('dragstart', (event) => {
      pointer.keepsSelection();
      this.startDrag(event);
    });
    root.addEventListener('dragover', (event) => {
      // A browser refuses a drop unless dragover is prevented, so returning here keeps a read-only
      // document from being a target.
      if (editor.readOnly) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = this.dragged && !event.ctrlKey ? 'move' : 'copy';
    });
    root.addEventListener('drop', (event) => {
      event.preventDefault();
      const at = pointer.pointAt(event);
      if (at && event.dataTransfer) this.drop(event.dataTransfer, at, event.ctrlKey);
    });
    root.addEventListener('dragend', () => {
      this.dragged = null;
    });
  }

  /** What is selected, as it is copied or dragged. Null when nothing is. */
  private fragment(): Clip | null {
    const { editor } = this;
    const { selection, doc } = editor;
    const object = this.objects?.selected;
    if (!selection || (editor.collapsed() && !object)) return null;
    // A selected drawing is wrapped in a paragraph of its own with a new key, so that everything
    // later on deals with blocks alone.
    const blocks: Block[] = object ? [{ t: 'p', key: newKey(), pPr: {}, runs: [object] }] : copied(doc, selection);
    return { token: uid('c'), doc, blocks, text: blocks.map(plainText).join('\n') };
  }

  private htmlOf({ doc, blocks }: Clip): string {
    return htmlOf(doc, blocks, { picture: (id) => this.pictureData(id) });
  }

  /** The selection as text and as HTML. Null when nothing is selected. */
  copyData(): { text: string; html: string } | null {
    const clip = this.fragment();
    return clip && { text: clip.text, html: this.htmlOf(clip) };
  }

  private copy(data: DataTransfer): boolean {
    const clip = this.fragment();
    if (!clip) return false;
    // A shared drawing brings its own token. The clip is kept under that one, so that this window
    // recognises its copy by the same token that others see.
    const token = this.objects?.selected ? this.objects.share(data) : clip.token;
    this.clip = { ...clip, token };
    data.setData('text/plain', clip.text);
    data.setData('text/html', this.htmlOf(clip));
    data.setData(OWN_TYPE, token);
    return true;
  }

  /** Pictures go along as the page shows them, since the clipboard does not wait. */
  private pictureData(id: string): string | undefined {
    // Looks for a picture on the page with the same address and draws it at its natural size. One
    // that is not on the page or not yet loaded gives undefined. JPEG stays JPEG, and other types
    // become PNG.
    const address = media.url(id);
    const shown = Array.from(this.editor.view.root.querySelectorAll('img')).find(({ src }) => src === address);
    if (!shown?.complete || !shown.naturalWidth) return undefined;
    const canvas = document.createElement('canvas');
    canvas.width = shown.naturalWidth;
    canvas.height = shown.naturalHeight;
    canvas.getContext('2d')?.drawImage(shown, 0, 0);
    return canvas.toDataURL(media.get(id)?.type === 'image/jpeg' ? 'image/jpeg' : 'image/png');
  }

  /* ------------------------------------------------------------------ pasting */

  pasteBlocks(blocks: readonly Block[], label = 'Paste', from: Doc = this.editor.doc): void {
    // Clearing the selection and pasting happen in one edit. `from` is the document whose lists
    // and styles the blocks name, which need not be the one pasted into.
    this.editor.edit(label, (doc, selection) => {
      const cleared = this.editor.cleared(doc, selection);
      return pasteAt(cleared, from, blocks);
    });
  }

  pasteText(text: string, label = 'Paste'): void {
    this.editor.insertTextAt(text.replaceAll(/\r\n?/g, '\n'), label);
  }

  private pasteHtml(html: string, label: string): boolean {
    const { doc, blocks } = blocksOfHtml(this.editor.doc, html);
    // False lets the caller fall back to the plain text when the HTML holds nothing to paste.
    if (blocks.length === 0) return false;
    this.pasteBlocks(blocks, label, doc);
    return true;
  }

  /** Pastes what another window has copied under that token. */
  private async pasteFrom(token: string, label: string): Promise<boolean> {
    const found = await this.others.ask(token);
    if (found) this.pasteBlocks(found.blocks, label, found.doc);
    return found !== null;
  }

  private async take(data: DataTransfer, label: string): Promise<void> {
    if (this.editor.readOnly) return;
    // Everything is read from `data` before the first await, because the browser empties it once
    // the event is over.
    const { clip } = this;
    const [html, text] = [data.getData('text/html'), data.getData('text/plain')];
    const files = Array.from(data.files).filter(({ type }) => type.startsWith('image/'));
    const [token, copy] = [tokenIn(data), data.getData(OWN_TYPE)];
    // The order runs from the richest form to the poorest, and a step that returns false hands on
    // to the next. Pictures are taken when no text came along, since programs often add a picture
    // of the text they copy.
    if (clip && [copy, token].includes(clip.token)) this.pasteBlocks(clip.blocks, label, clip.doc);
    else if (token && (await this.objects?.pasteShared(token))) return;
    else if (copy && (await this.pasteFrom(copy, label))) return;
    else if (files.length > 0 && !text) await this.insertPictures(files);
    else if (!html || !this.pasteHtml(html, label)) this.pasteText(text, label);
  }

  /** For the menu's command. What was copied elsewhere since the window's last copy wins. */
  async paste({ plain = false } = {}): Promise<void> {
    const { clip, editor } = this;
    if (!editor.selection || editor.readOnly) return;
    const { item, html, ...given } = await readClipboard();
    const text = given.text.replaceAll('\r\n', '\n');
    const token = tokenInHtml(html);
    const isOther = token !== '' && token !== clip?.token;
    if (isOther && !(plain && text) && (await this.objects?.pasteShared(token))) return;
    // A token in the HTML decides whose copy it is. Without one the texts are compared: with "abc"
    // kept, a clipboard text of "abc" counts as the window's own and brings its blocks, while
    // "abd" does not.
    const isOwn = clip !== null && (token ? token === clip.token : text === '' || text === clip.text);
    if (isOwn && plain) this.pasteText(clip.text);
    else if (isOwn) this.pasteBlocks(clip.blocks, 'Paste', clip.doc);
    else if (plain && text) this.pasteText(text);
    else {
      const picture = item?.types.find((type) => type.startsWith('image/'));
      if (html && this.pasteHtml(html, 'Paste')) return;
      if (text) this.pasteText(text);
      else if (item && picture)
        await this.insertPictures([new File([await item.getType(picture)], '', { type: picture })]);
      else {
        const lines = ['Your browser does not let pages read the clipboard from a menu.', 'Press Ctrl+V to paste.'];
        await msg(lines.map((line) => t(line)).join('\n'), { icon: 'info' });
      }
    }
  }

  /* ------------------------------------------------------------------ dragging */

  private startDrag(event: DragEvent): void {
    // Dropped first, so that a drag with nothing to carry does not leave an earlier one behind.
    this.dragged = null;
    const { selection } = this.editor;
    const clip = this.fragment();
    if (!selection || !clip || !event.dataTransfer) return;
    this.dragged = { selection, clip };
    event.dataTransfer.setData('text/plain', clip.text);
    event.dataTransfer.setData('text/html', this.htmlOf(clip));
    event.dataTransfer.setData(DRAG_TYPE, '1');
    event.dataTransfer.effectAllowed = 'copyMove';
  }

  private drop(data: DataTransfer, at: Selection['a'], copies: boolean): void {
    const { editor, dragged } = this;
    this.dragged = null;
    if (editor.readOnly) return;
    // For a drag from elsewhere the caret is put at the drop point first, because `take` pastes at
    // the selection.
    if (!dragged || !data.types.includes(DRAG_TYPE)) {
      editor.select({ a: at, f: at });
      void this.take(data, 'Drop');
      return;
    }
    const { selection, clip } = dragged;
    const [from, to] = ordered(editor.doc, selection);
    // Text dropped onto itself stays as it is, for a move and for a copy.
    if (isSelected(editor.doc, selection, at)) return;
    editor.edit(copies ? 'Copy' : 'Move', (doc) => {
      if (copies) return pasteAt({ doc, at }, clip.doc, clip.blocks);
      // Of two places in one paragraph the later is edited first, so that the other one stays where it is.
      if (to.key === at.key && to.o < at.o) {
        // In "abcdef", moving "bc" (1 to 3) to 5 first gives "abcdebcf" with the caret at 7;
        // cutting 1 to 3 leaves "adebcf", and the caret goes back by 2 to 5, behind the moved
        // text. If the paste ended in another paragraph, its offset is not shifted.
        const pasted = pasteAt({ doc, at }, clip.doc, clip.blocks);
        const removed = cutSelection(pasted.doc, selection, revisionNow(doc));
        const moved = to.key === pasted.at.key && from.key === to.key ? pasted.at.o - (to.o - from.o) : pasted.at.o;
        // If the place where the paste ended is not found after the cut, the cut's own result and
        // caret are used.
        const isKept = spansOf(removed.doc, { a: pasted.at, f: pasted.at }).length > 0;
        return isKept ? { doc: removed.doc, at: { key: pasted.at.key, o: Math.max(0, moved) } } : removed;
      }
      // Here the target lies before the selection or in another paragraph than its end, so the cut
      // comes first. If the target's paragraph went with it, null is returned and the cut document
      // is not used.
      const removed = cutSelection(doc, selection, revisionNow(doc));
      // Nothing goes into a text box that it takes along.
      return paragraphOf(removed.doc, at.key) ? pasteAt({ doc: removed.doc, at }, clip.doc, clip.blocks) : null;
    });
  }
}

/** A block as text, with tabs between the cells of a table. */
function plainText(block: Block): string {
  // Runs marked as deleted are left out, so that plain text holds what still counts as written.
  if (block.t === 'p') return textOf(block.runs.filter(({ del }) => !del));
  if (block.t !== 'tbl') return '';
  // Rows become lines, and several blocks in one cell are joined by spaces: two rows of two cells
  // give "a\tb\nc\td".
  return block.rows
    .map(({ cells }) => cells.map(({ blocks }) => blocks.map(plainText).join(' ')).join('\t'))
    .join('\n');
}
