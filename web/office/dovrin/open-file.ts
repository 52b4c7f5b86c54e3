import type { OpenInfo, SaveResult } from '../suite/contract.ts';
import { buildPDF } from '../suite/core/pdf.ts';
import { openingError, openPackage } from '../suite/document/open-package.ts';
import { packageBlob } from '../suite/document/write-package.ts';
import { saveFile } from '../suite/files/save.ts';
import { type OfficeFormat, formats, variant } from '../suite/package/formats.ts';
import { acknowledge, type LossDocument, lossState, recoverLosses, type LossState } from '../suite/package/losses.ts';
import type { SourcePackage } from '../suite/package/source-package.ts';
import { t } from '../suite/page/i18n.ts';
import { opened, saved } from '../suite/page/recent/autosave.ts';
import { pageJpegs } from '../suite/picture/page-jpegs.ts';
import { busy } from '../suite/ui/busy.ts';
import { compatibility } from '../suite/ui/compatibility.ts';
import type { Deck, Slide } from './model/deck.ts';
import type { Presentation } from './model/presentation.ts';
import { readDeck } from './read/deck.ts';
import { paperPages } from './slide/paper.ts';
import { saveDeck } from './write/deck.ts';
import { newDeckPackage } from './write/new-deck.ts';

const EXTENSION = /\.([^.]*)$/;

/** Opens a presentation, with its password if it has one. Null when the user gives up. */
export async function openPresentation(file: File) {
  const found = await openPackage(file);
  if (!found) return null;
  const type = variant(found.pkg, '');
  if (formats[type]?.family !== 'presentationml') throw new Error(t('Unsupported Office file variant: {0}', type));
  return { ...found, type, deck: readDeck(found.pkg) };
}

/** The file that the window's presentation comes from, and goes to. */
export class OpenFile implements LossDocument {
  /** Without extension. */
  name = t('Presentation1');
  type = 'pptx';
  /** Whether it has a place of its own, so that Save need not ask for one. */
  isPlaced = false;
  losses?: LossDocument['losses'];
  acknowledgedLosses?: string[];
  private readonly presentation: Presentation;
  private source: { pkg: SourcePackage; deck: Deck };
  private password: string | undefined;

  constructor(presentation: Presentation, pkg: SourcePackage, deck: Deck) {
    this.presentation = presentation;
    this.source = { pkg, deck };
  }

  get isLocked(): boolean {
    return this.password !== undefined;
  }

  /** Nobody has touched the new presentation that the window began with. */
  get isPristine(): boolean {
    return !this.isPlaced && !this.presentation.dirty && this.presentation.undoable.length === 0;
  }

  /** Opens a file in place of the present one. False when the user gave up, or was told why it can't be. */
  async open(file: File, { lossState: losses, draft, saved: wasSaved = true }: OpenInfo = {}): Promise<boolean> {
    busy(true, t('Opening {0}...', file.name));
    try {
      const found = await openPresentation(file);
      if (!found) return false;
      this.source = found;
      this.password = found.password;
      this.name = file.name.replace(EXTENSION, '');
      this.type = found.type;
      this.isPlaced = wasSaved;
      delete this.losses;
      delete this.acknowledgedLosses;
      if (losses) recoverLosses(this, losses as LossState);
      this.presentation.load(this.source.deck);
      // An unsaved version is there to be saved.
      if (draft) this.presentation.dirty = true;
      // The list of files used lately is no reason to wait.
      void opened(file, this);
      return true;
    } catch (error) {
      throw openingError(error);
    } finally {
      busy(false);
    }
  }

  /** A new presentation in place of the present one. */
  create(pkg = newDeckPackage()): void {
    this.source = { pkg, deck: readDeck(pkg) };
    this.password = undefined;
    this.name = t('Presentation1');
    this.type = 'pptx';
    this.isPlaced = false;
    delete this.losses;
    this.presentation.load(this.source.deck);
  }

  /** Writes the presentation under its own name. */
  save(): Promise<SaveResult> {
    return this.saveAs(this.type, this.name);
  }

  /** Writes it under any name, and takes that name when it was saved. */
  async saveAs(type: string, name: string): Promise<SaveResult> {
    const { deck } = this.presentation;
    const blob = await this.checkedBlob(type);
    if (!blob) return 'cancelled';
    const fileName = `${name}.${type}`;
    const result = await saveFile(fileName, blob);
    if (result !== 'saved') return result;
    Object.assign(this, { name, type, isPlaced: true });
    // What was typed while the file was written is not in it.
    this.presentation.markSaved(deck);
    await saved(fileName, blob, this);
    return result;
  }

  /** Hands a copy to the user; the document keeps its name. */
  async exportAs(type: string, name: string): Promise<SaveResult> {
    const blob = type === 'pdf' ? await this.pdf() : await this.checkedBlob(type);
    return blob ? saveFile(`${name}.${type}`, blob) : 'cancelled';
  }

  /** The presentation in its file format, locked when it was. */
  async blob(format: OfficeFormat = formats[this.type] ?? formats.pptx!): Promise<Blob> {
    const { pkg, deck: read } = this.source;
    const output = await saveDeck({ pkg, opened: read, deck: this.presentation.deck, format, doc: this });
    return packageBlob(output, format.mime, this.password);
  }

  /** A presentation of these slides alone, for another window of the same user. */
  async withSlides(slides: readonly Slide[]): Promise<Blob> {
    const { pkg, deck: opened } = this.source;
    const format = formats.pptx!;
    const deck = { ...this.presentation.deck, slides };
    return packageBlob(await saveDeck({ pkg, opened, deck, format, doc: {} }), format.mime);
  }

  async pdf(): Promise<Blob> {
    busy(true, t('Preparing pages...'));
    try {
      const pages = await pageJpegs(paperPages(this.presentation.deck));
      return buildPDF(pages, { title: this.name });
    } finally {
      busy(false);
    }
  }

  /** What a copy for recovery keeps beside the document. */
  get lossState(): LossState {
    return lossState(this);
  }

  /** Null when the user would rather not save what would be lost. */
  private async checkedBlob(type: string): Promise<Blob | null> {
    const format = formats[type];
    if (format?.family !== 'presentationml') throw new Error(t('Unsupported Office file variant: {0}', type));
    const blob = await this.blob(format);
    const accepted = await compatibility(this);
    if (!accepted) return null;
    acknowledge(this, accepted);
    return blob;
  }
}
