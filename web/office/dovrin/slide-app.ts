/*
 * Gives the embedding page and the commands one object through which to act on the window, and
 * passes nearly all work on to the file, the presentation, the text format and the task panes it
 * is built with. Its own state is small: the last font colour, the proofing options and the
 * current view. Name, type and place are read from the file each time, so the title is built anew
 * after whatever may change them. Creating a file first goes through the question about unsaved
 * changes, which may in turn save.
 */
import { OFFICE_SAVE_TYPES } from '../save-types.ts';
import type { OpenInfo, ProofingOptions } from '../suite/contract.ts';
import type { SlideApp as PageApp } from '../suite/contract/dovrin.ts';
import { bus } from '../suite/core/bus.ts';
import { fontIsEA } from '../suite/core/fonts.ts';
import { APP_NAME } from '../suite/core/page-identity.ts';
import { t } from '../suite/page/i18n.ts';
import { printPages } from '../suite/picture/print.ts';
import { refresh } from '../suite/ui/commands.ts';
import type { TaskPanes } from '../suite/ui/task-panes.ts';
import { askToSave, askWhereToSave } from '../suite/ui/save-questions.ts';
import { colorFrom } from './commands/colors.ts';
import type { Presentation } from './model/presentation.ts';
import type { OpenFile } from './open-file.ts';
import type { TextFormat } from './slide/text-format.ts';
import { paperPages } from './slide/paper.ts';

/** What the page's other parts do for it. */
type AppMembers = Omit<PageApp, 'insertPictureFiles' | 'outlineDirty'>;

/** `app` of `L`: the window as the embedding page and the commands act on it. */
export class SlideApp implements AppMembers {
  readonly opts: ProofingOptions = { spell: false };
  lastFontColor = '#FF0000';
  private readonly file: OpenFile;
  private readonly presentation: Presentation;
  private readonly format: TextFormat;
  private readonly panes: TaskPanes;
  private shown = 'normal';

  constructor(file: OpenFile, presentation: Presentation, format: TextFormat, panes: TaskPanes) {
    this.file = file;
    this.presentation = presentation;
    this.format = format;
    this.panes = panes;
    // The title carries the mark for unsaved changes, so it has to follow the presentation.
    presentation.onChange(() => this.updateTitle());
  }

  get readOnly(): boolean {
    return this.presentation.readOnly;
  }

  set readOnly(on: boolean) {
    this.presentation.readOnly = on;
    document.querySelector('#app')?.classList.toggle('read-only', on);
    refresh();
  }

  get hist(): { dirty: boolean } {
    return this.presentation;
  }

  get fileName(): string {
    return this.file.name;
  }

  set fileName(name: string) {
    this.file.name = name;
  }

  get fileType(): string {
    return this.file.type;
  }

  set fileType(type: string) {
    this.file.type = type;
  }

  get saved(): boolean {
    return this.file.isPlaced;
  }

  set saved(isPlaced: boolean) {
    this.file.isPlaced = isPlaced;
  }

  /**
   * A changed file "Plan" of type "pptx" shows as "*Plan.pptx - " and the app's name once it has a
   * place, and as "*Plan - " before that.
   */
  updateTitle(): void {
    const { name, type, isPlaced } = this.file;
    const mark = this.presentation.dirty ? '*' : '';
    const title = `${mark}${name}${isPlaced ? `.${type}` : ''} - ${APP_NAME}`;
    if (document.title !== title) document.title = title;
  }

  async openFile(file: File, info?: OpenInfo): Promise<void> {
    await this.file.open(file, info);
    this.updateTitle();
  }

  async create(): Promise<void> {
    if (!(await this.mayLeave())) return;
    this.file.create();
    this.updateTitle();
  }

  /** Asks about unsaved changes. */
  async mayLeave(): Promise<boolean> {
    if (!this.presentation.dirty) return true;
    // Only the result 'saved' counts as success here, so a save dialog that is cancelled doesn't
    // pass for a saved file.
    return askToSave(this.file.name, async () => (await this.save()) === 'saved');
  }

  async save(): Promise<unknown> {
    // A file without a place has nowhere to be written yet, so the user is asked first.
    const result = this.file.isPlaced ? await this.file.save() : await this.saveAs();
    this.updateTitle();
    return result;
  }

  /** Asks for a name and a type. */
  async saveAs(): Promise<unknown> {
    const chosen = await askWhereToSave(OFFICE_SAVE_TYPES.pptx, this.file);
    if (!chosen) return 'cancelled';
    // A PDF is an export: this path returns before the title is updated.
    if (chosen.type === 'pdf') return this.file.exportAs('pdf', chosen.name);
    const result = await this.file.saveAs(chosen.type, chosen.name);
    this.updateTitle();
    return result;
  }

  exportAs(type: string, baseName: string): Promise<unknown> {
    return this.file.exportAs(type, baseName);
  }

  buildPDF(): Promise<Blob> {
    return this.file.pdf();
  }

  print(): Promise<void> {
    return printPages(paperPages(this.presentation.deck));
  }

  setFontName(name: string): void {
    this.format.format('Font', fontIsEA(name) ? { fontEA: name } : { font: name });
  }

  setFontSize(points: number): void {
    // Zero, negative numbers and NaN fail the test and change nothing; 5000 becomes 4000.
    if (points > 0) this.format.format('Font Size', { sz: Math.min(4000, points) });
  }

  applyFontColor(color: string): void {
    this.lastFontColor = color;
    // The format gets the colour in upper case, while lastFontColor keeps the spelling it was
    // given.
    this.format.format('Font Color', { fill: { t: 'solid', c: color.toUpperCase(), a: 1 } });
  }

  /** Takes what a colour menu gives. */
  pickFontColor(pick: unknown): void {
    const color = colorFrom(pick);
    if (color) this.lastFontColor = color.c;
    // Without a colour the fill is passed as undefined, and lastFontColor keeps its earlier value.
    this.format.format('Font Color', { fill: color ? { t: 'solid', ...color } : undefined });
  }

  get view(): string {
    return this.shown;
  }

  setView(id: string): void {
    // Any id other than 'sorter' means the normal view. It is set before the event, so listeners
    // that read the view get the new one.
    this.shown = id === 'sorter' ? id : 'normal';
    document.querySelector<HTMLElement>('#app')?.setAttribute('data-view', this.shown);
    bus.emit('zoom');
    refresh();
  }

  toggleTask(on: boolean): void {
    // Opens the pane registered first, or asks for an empty id when there are none.
    if (on) this.panes.show(Object.keys(this.panes.registry)[0] ?? '');
    else this.panes.close();
  }

  status(text: string): void {
    const line = document.querySelector('#statusbar .sb-text');
    if (line) line.textContent = t(text);
  }
}
