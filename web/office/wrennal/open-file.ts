import type { SaveResult } from '../suite/contract.ts';
import type { WordDocument } from '../suite/contract/wrennal.ts';
import { openingError, openPackage } from '../suite/document/open-package.ts';
import { packageBlob } from '../suite/document/write-package.ts';
import { saveFile } from '../suite/files/save.ts';
import { format, formats, variant } from '../suite/package/formats.ts';
import { acknowledge, type LossDocument, lossState, type LossState, recoverLosses } from '../suite/package/losses.ts';
import { extensionOf } from '../suite/page/apps.ts';
import { t } from '../suite/page/i18n.ts';
import { locale } from '../suite/page/locale.ts';
import { changed, saved } from '../suite/page/recent/autosave.ts';
import { busy } from '../suite/ui/busy.ts';
import { refresh } from '../suite/ui/commands.ts';
import { compatibility } from '../suite/ui/compatibility.ts';
import { lossesIn, OTHER_KINDS } from './kinds/other-kinds.ts';
import type { Doc } from './model/document.ts';
import { History, type State } from './model/history.ts';
import { paragraphsIn } from './model/places.ts';
import { readDocument } from './read/document.ts';
import { newPackage } from './write/new-document.ts';
import { saveDocument } from './write/save.ts';

const EXTENSION = /\.([^.]*)$/;

/** The window's document with its file: `doc` of `D` in `L`, whose flag the embedding page reads and clears. */
export class OpenFile implements WordDocument, LossDocument {
  /** Without extension. */
  name = t('Document1');
  type = 'docx';
  /** Whether it has a place of its own, so that Save need not ask for one. */
  isPlaced = false;
  dirty = false;
  losses?: LossDocument['losses'];
  acknowledgedLosses?: string[];
  history: History;
  private password: string | undefined;
  private readonly listeners = new Set<(now: State, before: State | null) => void>();

  constructor() {
    this.history = this.start(readDocument(newPackage(locale.get())));
  }

  /** `before` is null when another document has been opened. */
  onChange(listener: (now: State, before: State | null) => void): void {
    this.listeners.add(listener);
  }

  private start(doc: Doc): History {
    return new History(doc, (now, before) => {
      this.dirty = true;
      for (const listener of this.listeners) listener(now, before);
      changed(this);
      refresh();
    });
  }

  private load(doc: Doc): void {
    this.history = this.start(doc);
    this.dirty = false;
    for (const listener of this.listeners) listener({ doc, selection: null }, null);
  }

  get content(): Doc {
    return this.history.doc;
  }

  get defaults(): WordDocument['defaults'] {
    return this.content.styles.defaults;
  }

  get styles(): WordDocument['styles'] {
    return this.content.styles.byId;
  }

  get main(): WordDocument['main'] {
    return { paras: Array.from(paragraphsIn(this.content.main.blocks)) };
  }

  get isLocked(): boolean {
    return this.password !== undefined;
  }

  /** Nobody has touched the new document that the window began with. */
  get isPristine(): boolean {
    return !this.isPlaced && !this.dirty && this.history.undoLabel === undefined;
  }

  /** Opens a file in place of the present document. False when the user gave up, or was told why it can't be. */
  async open(file: File, { lossState: losses }: { lossState?: unknown } = {}): Promise<boolean> {
    busy(true, t('Opening {0}...', file.name));
    try {
      const found = await this.read(file);
      if (!found) return false;
      const { doc, type, password } = found;
      this.password = password;
      this.name = file.name.replace(EXTENSION, '');
      this.type = type;
      this.isPlaced = true;
      delete this.losses;
      delete this.acknowledgedLosses;
      if (losses) recoverLosses(this, losses as LossState);
      this.load(doc);
      return true;
    } catch (error) {
      throw openingError(error);
    } finally {
      busy(false);
    }
  }

  /** Null when the user gave up. */
  private async read(file: File): Promise<{ doc: Doc; type: string; password?: string } | null> {
    const type = extensionOf(file.name);
    const kind = OTHER_KINDS[type];
    if (kind) {
      const bytes = new Uint8Array(await file.arrayBuffer());
      const doc = await kind.read(bytes, readDocument(newPackage(locale.get())));
      return { doc, type };
    }
    const found = await openPackage(file);
    if (!found) return null;
    return { doc: readDocument(found.pkg), type: variant(found.pkg, 'docx'), password: found.password };
  }

  /** A new document in place of the present one. */
  create(): void {
    Object.assign(this, { password: undefined, name: t('Document1'), type: 'docx', isPlaced: false });
    delete this.losses;
    this.load(readDocument(newPackage(locale.get())));
  }

  /** Writes the document under its own name. */
  save(): Promise<SaveResult> {
    return this.saveAs(this.type, this.name);
  }

  /** Writes it under any name, and takes that name when it was saved. */
  async saveAs(type: string, name: string): Promise<SaveResult> {
    const doc = this.content;
    const blob = await this.checkedBlob(type);
    if (!blob) return 'cancelled';
    const fileName = `${name}.${type}`;
    const result = await saveFile(fileName, blob);
    if (result !== 'saved') return result;
    Object.assign(this, { name, type, isPlaced: true });
    // What was typed while the file was written is not in it.
    if (this.content === doc) this.dirty = false;
    await saved(fileName, blob, this);
    refresh();
    return result;
  }

  /** Hands a copy to the user; the document keeps its name. */
  async exportAs(type: string, name: string): Promise<SaveResult> {
    const blob = await this.checkedBlob(type);
    return blob ? saveFile(`${name}.${type}`, blob) : 'cancelled';
  }

  /** The document in its file format, locked when it was. */
  async blob(type = this.type): Promise<Blob> {
    const kind = OTHER_KINDS[type];
    if (kind) return new Blob([await kind.write(this.content, this.name)], { type: kind.mime });
    const { pkg } = this.content.source;
    const output = await saveDocument(this.content, type, this);
    return packageBlob(output, format({ pkg }, type, 'docx').mime, this.password);
  }

  /** What a copy for recovery keeps beside the document. */
  get lossState(): LossState {
    return lossState(this);
  }

  /** Null when the user would rather not save what would be lost. */
  private async checkedBlob(type: string): Promise<Blob | null> {
    const isOther = type in OTHER_KINDS;
    if (!isOther && formats[type]?.family !== 'wordprocessingml') {
      throw new Error(t('Unsupported Office file variant: {0}', type));
    }
    const blob = await this.blob(type);
    const accepted = await compatibility(this, isOther ? lossesIn(this.content, type, this.isLocked) : undefined);
    if (!accepted) return null;
    acknowledge(this, accepted);
    return blob;
  }
}
