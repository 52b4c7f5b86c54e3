import { OFFICE_SAVE_TYPES } from '../save-types.ts';
import type { WordApp as AppMembers, WordOptions, WordPoint } from '../suite/contract.ts';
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
import { changedProps } from './edit/text-changes.ts';
import type { Editor } from './edit/editor.ts';
import type { DocumentMap } from './layout/document-map.ts';
import type { Fit, PageView, ViewKind } from './layout/view.ts';
import { changeParagraph, type Point } from './model/places.ts';
import { paragraphsBetween } from './model/text.ts';
import type { Paragraph } from './model/blocks.ts';
import type { OpenFile } from './open-file.ts';

const VIEWS = new Set(['print', 'web', 'reading']);
const FITS: Record<string, Fit> = { 'page width': 'pageWidth', 'whole page': 'wholePage', 'two pages': 'twoPages' };

const pointOf = ({ p, o }: WordPoint): Point => ({ key: (p as Paragraph).key, o });

export interface WindowParts {
  file: OpenFile;
  view: PageView;
  editor: Editor;
  map: DocumentMap;
  panes: TaskPanes;
}

/** `app` of `L`: the window as the embedding page and the commands act on it. */
export class WordApp implements AppMembers {
  readonly opts: WordOptions = {
    spell: false,
    ruler: false,
    vruler: false,
    docMap: false,
    thumbs: false,
    textBoundaries: false,
  };
  lastHighlight = 'yellow';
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

  get saved(): boolean {
    return this.parts.file.isPlaced;
  }

  set saved(isPlaced: boolean) {
    this.parts.file.isPlaced = isPlaced;
  }

  updateTitle(): void {
    const { name, type, isPlaced, dirty } = this.parts.file;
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
    if (!on) panes.close();
    else panes.el.hidden = panes.current === null;
  }

  updateRulers(): void {
    const work = document.querySelector<HTMLElement>('#work');
    work?.classList.toggle('has-rulers', this.opts.ruler);
    this.parts.view.resized();
  }

  status(text: string): void {
    const line = document.querySelector('#statusbar .sb-text');
    if (line) line.textContent = text;
  }

  /* -------------------------------------------------------------- formatting */

  setFont(name: string): void {
    this.parts.editor.formatRun({ font: name, fontEA: name }, 'Font');
  }

  setFontSize(points: number): void {
    this.parts.editor.formatRun({ sz: points }, 'Font Size');
  }

  applyFontColor(color: string): void {
    this.parts.editor.formatRun({ color } as object, 'Font Color');
  }

  applyHighlight(name: string): void {
    const hl = name && name !== 'none' ? name : undefined;
    this.parts.editor.formatRun({ hl }, 'Highlight');
  }

  applyStyleByName(name: string): void {
    const { file, editor } = this.parts;
    const ends = editor.ends();
    const { byId } = file.content.styles;
    const style = byId[name] ?? Object.values(byId).find((known) => known.name.toLowerCase() === name.toLowerCase());
    if (!ends || !style || editor.readOnly) return;
    const doc = paragraphsBetween(file.content, ends[0].key, ends[1].key).reduce(
      (now, { key }) => changeParagraph(now, key, (p) => ({ ...p, pPr: changedProps(p.pPr, { style: style.id }) })),
      file.content,
    );
    file.history.commit({ label: 'Style', doc, selection: file.history.selection });
  }

  styleState(): string {
    return this.parts.editor.sel?.f.p.pPr.style ?? 'Normal';
  }

  narrowSelection(before: number, after: number): void {
    this.parts.editor.narrow(before, after);
  }
}
