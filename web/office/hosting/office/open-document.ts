import { codedError } from '../../../../src/common/errors.ts';
import type { OfficePage, Toolkit } from '../../suite/contract.ts';
import { extensionOf } from '../../suite/page/apps.ts';
import { expandDocxFontFamily } from '../fonts/font-families.ts';
import { officeOpenError, type PasswordNotice, officePasswordNotice } from './open-errors.ts';
import { currentBook, dirtyMark, type FrameWindow, inTurn } from './pages.ts';

export type AskPassword = (name: string, state: { wrong: boolean }) => Promise<string | null>;

export interface OpenOptions {
  /** With its extension. */
  name: string;
  /** Without bytes, the page's new document takes the name. */
  data?: ArrayBuffer | Uint8Array | Blob | null;
  readonly?: boolean;
  /** Marks the document as unsaved. */
  draft?: boolean;
  /** Stores the document under its own name. */
  onSave?: ((file: Blob) => unknown) | null;
  onDirty?: (dirty: boolean) => void;
  askPassword?: AskPassword | null;
  lang?: string;
}

type FontStack = OfficePage['fontStack'];

/** Gives the page's font lists stand-ins for East Asian text. */
export function cjkFontStack(fontStack: FontStack): FontStack {
  const known = new Map<string, string>();
  return (name, eastAsian) => {
    const key = `${name}|${eastAsian}`;
    const found = known.get(key);
    if (found !== undefined) return found;
    const family = (name ?? '').split(',', 1)[0]?.trim() ?? '';
    const rest = fontStack(family, eastAsian || null).replace(
      /(?:\s*,\s*(?:sans-serif|serif|monospace|cursive)\s*)+$/i,
      '',
    );
    const list = expandDocxFontFamily([(name ?? '').replaceAll('"', ''), rest].filter(Boolean).join(', '));
    known.set(key, list);
    return list;
  };
}

/** Old kinds that the pages read and don't write. Such a document keeps the name and the type that its page gave it. */
const READ_ONLY_TYPES = new Set(['doc', 'xls', 'ppt']);

/** Makes the page's current document the one of this name, so that a save goes to where it came from. */
function adoptName(win: FrameWindow, name: string): void {
  const page = win.L;
  const type = extensionOf(name);
  if (READ_ONLY_TYPES.has(type)) return;
  if (page?.APP_ID === 'corvel') {
    const book = currentBook(page);
    if (book) Object.assign(book, { name, type: type === 'xml' ? 'xmlss' : type, untitled: false });
  } else if (page) {
    Object.assign(page.app, { fileName: name.replace(/\.[^.]*$/, ''), fileType: type, saved: true });
  }
  page?.app.updateTitle();
}

export function isDirty(win: FrameWindow): boolean {
  return !!win.L && dirtyMark(win.L)?.dirty === true;
}

/** Refuses every edit of a document that nobody could save. */
function refuseEdits({ L: page }: FrameWindow): void {
  if (page?.APP_ID === 'wrennal') page.ed.readOnly = true;
  else if (page) page.app.readOnly = true;
}

/**
 * Turns a freshly loaded page into the editor of one document: the file opens, changes are reported, and saves under the
 * document's name come back. Every other save is a download.
 */
export async function openInOffice(win: FrameWindow, options: OpenOptions): Promise<void> {
  const { name, data, readonly = false, draft = false, onSave, onDirty = () => {}, askPassword, lang } = options;
  const { L: page, MO: suite } = win;
  if (!page || !suite) throw officeOpenError(new Error('The page has no app'), lang);
  const download = page.saveFile;
  let opening = true;

  page.fontStack = cjkFontStack(page.fontStack);
  // Drafts are the business of whoever embeds the page, so its own are not written.
  suite.changed = () => {
    if (!opening) onDirty(true);
  };
  page.saveFile = async (fileName, blob) => {
    if (page.savingAs) {
      await download(fileName, blob);
      return 'exported';
    }
    if (readonly || !onSave || fileName.toLowerCase() !== name.toLowerCase()) return download(fileName, blob);
    return (await onSave(blob)) === false ? 'cancelled' : 'saved';
  };

  try {
    const size = data instanceof Blob ? data.size : (data?.byteLength ?? 0);
    if (data && size > 0) {
      const { File: FrameFile } = win as unknown as typeof globalThis;
      await openOfficeFile(win, new FrameFile([data as BlobPart], name), askPassword);
    } else adoptName(win, name);
  } catch (error) {
    throw officeOpenError(error, lang);
  } finally {
    opening = false;
  }

  if (readonly) refuseEdits(win);
  else if (onSave) {
    const save = page.app.save.bind(page.app);
    const saveInTurn = (args: unknown[]) =>
      inTurn(win, async () => {
        adoptName(win, name);
        try {
          return await save(...args);
        } finally {
          // What was typed while the file was on its way is not in it.
          onDirty(isDirty(win));
        }
      });
    // The page tells the user of a promise that fails, and knows only its own kind.
    const { Promise: FramePromise } = win as unknown as typeof globalThis;
    page.app.save = (...args) => FramePromise.resolve(saveInTurn(args));
  }
  if (draft && !readonly) {
    const mark = dirtyMark(page);
    if (mark) mark.dirty = true;
    onDirty(true);
  }
}

/** Opens a file in the page, and asks for its password until that is right or the user gives up. */
export async function openOfficeFile(win: FrameWindow, file: File, askPassword?: AskPassword | null): Promise<void> {
  const page = win.L;
  if (!page) return;
  if (!askPassword) {
    await page.app.openFile(file);
    return;
  }
  const { ui } = page;
  const own: Pick<Toolkit, 'password' | 'msg'> = { password: ui.password, msg: ui.msg };
  let asked = 0;
  let wasRefused = false;
  let cancelled = false;
  let notice: { kind: PasswordNotice; text: string } | undefined;

  ui.password = async (name, wrong) => {
    asked++;
    const answer = await askPassword(name || file.name, { wrong: wrong === true || wasRefused });
    wasRefused = false;
    cancelled = answer === null;
    return answer;
  };
  ui.msg = async (text, options) => {
    const kind = officePasswordNotice(text);
    if (!kind) return own.msg(text, options);
    notice = { kind, text };
    return null;
  };

  try {
    for (;;) {
      const before = asked;
      notice = undefined;
      cancelled = false;
      await page.app.openFile(file);
      const { kind, text } = told();
      if (cancelled) throw codedError('cancel', '需要密码才能打开这份文件。');
      if (kind === 'crypt') throw codedError('ole', text || '这个文件的加密方式太旧，打不开。');
      if (kind !== 'bad') return;
      if (asked === before) throw codedError('ole', '密码不对。');
      wasRefused = true;
    }
  } finally {
    Object.assign(ui, own);
  }

  // The page's functions above have set it meanwhile.
  function told(): { kind: PasswordNotice; text: string } {
    return notice ?? { kind: '', text: '' };
  }
}

/** Lets go of a document without the browser's question about unsaved changes. */
export function clearOfficeLeaveDirty(win: FrameWindow | null): void {
  try {
    win?.MO?.ostrel.markClean(win as unknown as Window);
  } catch {
    // The page is gone already.
  }
}

/** The document as it stands; null where the page can't tell. */
export async function officeSnapshot(win: FrameWindow): Promise<Blob | null> {
  try {
    // A copy may be under way whose password is not for this one.
    if (win.L?.savingAs) await inTurn(win, async () => {});
    const made = await win.MO?.ostrel.snapshot();
    // A blob of the frame would go with it.
    return made ? new Blob([await made.arrayBuffer()], { type: made.type }) : null;
  } catch {
    return null;
  }
}

/** Saves as the page's own command does, which also tells of a failure. False when the document was not saved. */
export async function saveOfficeWindow(win: FrameWindow): Promise<boolean> {
  try {
    const result = await win.L?.ui.exec('save');
    return result === 'saved' || result === 'exported';
  } catch {
    // The page has told the user.
    return false;
  }
}

/** Whether there is anything unsaved, such as text that is still being typed into a cell. */
export function officePending(win: FrameWindow): boolean {
  const page = win.L;
  return isDirty(win) || (page?.APP_ID === 'corvel' && page.editor.active);
}

const pad = (number: number) => String(number).padStart(2, '0');

/** Keeps the animated assistant out of embedded pages, which share the storage of this one. */
export function blockOfficeScout(store: Storage, win?: FrameWindow): void {
  const now = new Date();
  try {
    store.setItem('scout.lastHiddenDay', `${now.getFullYear()}-${pad(now.getMonth() + 1)}-${pad(now.getDate())}`);
    const settings = JSON.parse(store.getItem('mellori.assistant') ?? '{}') as object;
    store.setItem('mellori.assistant', JSON.stringify({ ...settings, on: false }));
  } catch {
    // Without a store, the page forgets the assistant by itself.
  }
  win?.MO?.ostrel.hideScout(win as unknown as Window);
}
