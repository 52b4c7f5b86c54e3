/*
 * Stands between the embedding page or the commands and the parts of the window: calls are passed
 * on to the file, view, editor, document map, task panes and rulers it was given. Its own state is
 * small: opts, the last colours chosen and what reading view has to give back. Saving runs through
 * save, saveAs and exportAs, whose results travel back to mayLeave, and the window title is set
 * anew after opening, creating and saving. Formatting goes to the editor as named changes.
 */
import { OFFICE_SAVE_TYPES } from '../save-types.ts';
import type { WordApp as AppMembers, WordOptions, WordPoint } from '../suite/contract/wrennal.ts';
import { bus } from '../suite/core/bus.ts';
import { APP_NAME } from '../suite/core/page-identity.ts';
import { buildPDF } from '../suite/core/pdf.ts';
import { saveFile } from '../suite/files/save.ts';
import { t } from '../suite/page/i18n.ts';
import { pageJpegs } from '../suite/picture/page-jpegs.ts';
import { opened } from '../suite/page/recent/autosave.ts';
import { printPages } from '../suite/picture/print.ts';
import { busy } from '../suite/ui/busy.ts';
import { refresh } from '../suite/ui/commands.ts';
import { askToSave, askWhereToSave } from '../suite/ui/save-questions.ts';
import type { TaskPanes } from '../suite/ui/task-panes.ts';
import type { Editor } from './edit/editor.ts';
import { ensureStyles, findStyle, styleDisplayName } from './edit/styles.ts';
import { fontChange } from './edit/text-changes.ts';
import type { DocumentMap } from './layout/document-map.ts';
import type { Fit, PageView, ViewKind } from './layout/view.ts';
import type { Point } from './model/places.ts';
import { ilen, splitRuns } from './model/text.ts';
import type { Paragraph } from './model/blocks.ts';
import type { OpenFile } from './open-file.ts';
import type { Rulers } from './rulers.ts';

const VIEWS = new Set(['print', 'web', 'reading']);
const FITS: Record<string, Fit> = { 'page width': 'pageWidth', 'whole page': 'wholePage', 'two pages': 'twoPages' };

const pointOf = ({ p, o }: WordPoint): Point => ({ key: (p as Paragraph).key, o });

export interface WindowParts {
  file: OpenFile;
  view: PageView;
  editor: Editor;
  map: DocumentMap;
  panes: TaskPanes;
  rulers: Rulers;
}

/** `app` of `L`: the window as the embedding page and the commands act on it. */
export class WordApp implements AppMembers {
  /**
   * A changed ruler or vruler shows once updateRulers passes these options on. The zoom is added
   * later, by zoomTo.
   */
  readonly opts: WordOptions = {
    spell: false,
    ruler: false,
    vruler: false,
    docMap: false,
    thumbs: false,
    textBoundaries: false,
  };
  lastHighlight = 'yellow';
  lastFontColor = 'FF0000';
  readonly highlighter = { stop: (): void => {} };
  private readonly parts: WindowParts;
  private beforeReading = { zoom: 1, readOnly: false };

  constructor(parts: WindowParts) {
    this.parts = parts;
  }

  /* -------------------------------------------------------------------- file */

  get fileName(): string {
    return this.parts.file.name;
  }

  set fileName(name: string) {
    this.parts.file.name = name;
  }

  get fileType(): string {
    return this.parts.file.type;
  }

  set fileType(type: string) {
    this.parts.file.type = type;
  }

  /**
   * Tells whether the file has a place to be saved to, not whether its changes are saved; dirty
   * tells that.
   */
  get saved(): boolean {
    return this.parts.file.isPlaced;
  }

  set saved(isPlaced: boolean) {
    this.parts.file.isPlaced = isPlaced;
  }

  updateTitle(): void {
    const { name, type, isPlaced, dirty } = this.parts.file;
    // A changed file Report of type docx that has a place shows as *Report.docx; without a place
    // the type is left off.
    document.title = `${dirty ? '*' : ''}${name}${isPlaced ? `.${type}` : ''} - ${APP_NAME}`;
  }

  async openFile(file: File, info: { lossState?: unknown } = {}): Promise<void> {
    if (!(await this.parts.file.open(file, info))) return;
    await this.parts.view.shown;
    this.updateTitle();
    // The list of files used lately can wait until the document shows.
    void opened(file, this.parts.file);
  }

  async create(): Promise<void> {
    if (!(await this.mayLeave())) return;
    this.parts.file.create();
    this.updateTitle();
  }

  /** Asks about unsaved changes. */
  async mayLeave(): Promise<boolean> {
    const { file } = this.parts;
    // True means that the document may go. Of the save that askToSave can run, just the result
    // saved counts as done; a cancelled dialog does not.
    return !file.dirty || askToSave(file.name, async () => (await this.save()) === 'saved');
  }

  async save(): Promise<unknown> {
    const { file } = this.parts;
    const result = file.isPlaced ? await file.save() : await this.saveAs();
    this.updateTitle();
    return result;
  }

  async saveAs(): Promise<unknown> {
    const { file } = this.parts;
    const chosen = await askWhereToSave(OFFICE_SAVE_TYPES.word, file);
    if (!chosen) return 'cancelled';
    const { type, name } = chosen;
    // A PDF is an export and does not pass through file.saveAs.
    const result = type === 'pdf' ? await this.exportAs(type, name) : await file.saveAs(type, name);
    this.updateTitle();
    return result;
  }

  async exportAs(type: string, baseName: string): Promise<unknown> {
    if (type !== 'pdf') return this.parts.file.exportAs(type, baseName);
    return saveFile(`${baseName}.pdf`, await this.buildPDF());
  }

  /* ------------------------------------------------------------------- paper */

  async buildPDF(): Promise<Blob> {
    busy(true, t('Preparing pages...'));
    try {
      // This is the imported buildPDF, not the method. The pages are awaited within the try, so
      // busy is turned off also when making one of them fails.
      return buildPDF(await pageJpegs(this.parts.view.paper()), { title: this.fileName });
    } finally {
      busy(false);
    }
  }

  async printPDF(): Promise<unknown> {
    return this.exportAs('pdf', this.fileName);
  }

  print(): Promise<void> {
    return printPages(this.parts.view.paper());
  }

  /* -------------------------------------------------------------------- view */

  get view(): string {
    return this.parts.view.view;
  }

  /**
   * An id that is not in VIEWS means print. Zoom and readOnly are remembered before reading view
   * changes them and given back on leaving: a zoom of 1.25 goes back as 125 percent. Choosing
   * reading view again while in it leaves the remembered values alone.
   */
  setView(id: string): void {
    const { view, editor } = this.parts;
    const wasReading = view.view === 'reading';
    view.setView(VIEWS.has(id) ? (id as ViewKind) : 'print');
    const isReading = view.view === 'reading';
    if (isReading && !wasReading) {
      this.beforeReading = { zoom: view.zoom, readOnly: editor.readOnly };
      editor.readOnly = true;
      this.zoomTo('two pages');
    } else if (wasReading && !isReading) {
      editor.readOnly = this.beforeReading.readOnly;
      this.zoomTo(String(this.beforeReading.zoom * 100));
    }
    document.querySelector<HTMLElement>('#app')?.setAttribute('data-view', this.view);
    bus.emit('zoom');
    refresh();
  }

  docStats(): { pages: number } {
    return { pages: this.parts.view.pages.length };
  }

  /**
   * Takes the name of a fit or a percentage, so 150% gives 1.5. What is neither, or lies outside
   * 10 to 500, leaves the zoom as it was but still sets one page to a row. The pages in a row are
   * set before zoomFor is asked.
   */
  zoomTo(value: string): void {
    const { view } = this.parts;
    const fit = FITS[value.trim().toLowerCase()];
    view.setPagesPerRow(fit === 'twoPages' ? 2 : 1);
    const percent = Number.parseFloat(value);
    if (fit) view.zoom = view.zoomFor(fit);
    else if (percent >= 10 && percent <= 500) view.zoom = percent / 100;
    this.opts.zoom = view.zoom;
  }

  gotoPos(a: WordPoint, b: WordPoint, { focus = true }: { focus?: boolean } = {}): void {
    const selection = { a: pointOf(a), f: pointOf(b) };
    this.parts.view.reveal(selection.a);
    this.parts.editor.select(selection, { focus });
  }

  toggleDocMap(on: boolean): void {
    const { map } = this.parts;
    this.opts.docMap = on;
    map.el.hidden = !on;
    if (on) map.render();
    refresh();
  }

  toggleTask(on: boolean): void {
    const { panes } = this.parts;
    // Turned on, the panes show just when one of them is current.
    if (!on) panes.close();
    else panes.el.hidden = panes.current === null;
  }

  updateRulers(): void {
    this.parts.rulers.show(this.opts);
    refresh();
  }

  status(text: string): void {
    // The message span that startStatusBar put into the bar; without it the text is dropped.
    const line = document.querySelector('#statusbar .sb-text');
    if (line) line.textContent = text;
  }

  /* -------------------------------------------------------------- formatting */

  setFont(name: string): void {
    this.parts.editor.formatRun(fontChange(name), 'Font');
  }

  setFontSize(points: number): void {
    // Sizes outside this range are ignored, and so is NaN, as comparisons with it are false.
    if (points >= 1 && points <= 1638) this.parts.editor.formatRun({ sz: points }, 'Font Size');
  }

  applyFontColor(color: string): void {
    this.parts.editor.formatRun({ color }, 'Font Color');
  }

  /** Colours text, and is ready to do it again. */
  chooseFontColor(color: string): void {
    this.lastFontColor = color;
    this.applyFontColor(color);
  }

  applyHighlight(name: string): void {
    this.parts.editor.formatRun({ hl: name || 'none' }, 'Highlight');
  }

  chooseHighlight(name: string): void {
    // Taking a highlight away does not count as a choice, so the last colour stays ready.
    if (name !== 'none') this.lastHighlight = name;
    this.applyHighlight(name);
  }

  applyStyleByName(name: string): void {
    const { editor } = this.parts;
    // The style is looked up in the document that ensureStyles returns, not in editor.doc, as it
    // may be new there. The second try turns a Chinese heading name into the English one: 标题 2
    // becomes heading 2.
    const doc = ensureStyles(editor.doc, [name]);
    const style = findStyle(doc, name) ?? findStyle(doc, name.replace(/^标题\s*/, 'heading '));
    if (style) editor.applyStyle(style);
  }

  /** Headings by the name that all files have for them, whatever their id. */
  styleState(): string {
    const { editor } = this.parts;
    // A paragraph without a known style counts as Normal, like one with the default style. Of the
    // others, heading 2 gives Heading2.
    const style = editor.doc.styles.byId[editor.curPara()?.pPr.style ?? ''];
    if (!style || style.isDefault) return 'Normal';
    return /^heading \d$/i.test(style.name) ? `Heading${style.name.slice(-1)}` : style.name;
  }

  /** What the style box shows: the character style at the caret, or that of the paragraph. */
  styleBox(): string {
    const { editor } = this.parts;
    const { selection, doc } = editor;
    const p = editor.curPara();
    if (!selection || !p) return '';
    // The text before the caret decides, and at the start of the paragraph the text after it.
    // Items without length are passed over.
    const [before, after] = splitRuns(p.runs, selection.f.o);
    const item = before.findLast((each) => ilen(each) > 0) ?? after.find((each) => ilen(each) > 0);
    const { byId } = doc.styles;
    const own = item?.rPr.style === 'DefaultParagraphFont' ? undefined : byId[item?.rPr.style ?? ''];
    const id = p.pPr.style ?? 'Normal';
    const style = own ?? byId[id];
    // An id that the document has no style for is shown as it is.
    return style ? styleDisplayName(style) : id;
  }

  narrowSelection(before: number, after: number): void {
    this.parts.editor.narrow(before, after);
  }
}
