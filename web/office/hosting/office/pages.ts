import type { AppId, Suite } from '../../suite/contract.ts';
import type { CorvelPage, Workbook } from '../../suite/contract/corvel.ts';
import type { DovrinPage } from '../../suite/contract/dovrin.ts';
import type { AnyPage, OfficeWindow } from '../../suite/contract/frame.ts';
import type { WrennalPage } from '../../suite/contract/wrennal.ts';
import { appFor } from '../../suite/page/apps.ts';

/** A frame's window, whose page may not have run yet. */
export type FrameWindow = Omit<OfficeWindow, 'L' | 'MO'> & { L?: AnyPage; MO?: Suite };

export type OfficeFormat = 'word' | 'xlsx' | 'pptx';

const FORMATS: Readonly<Record<AppId, OfficeFormat>> = { wrennal: 'word', corvel: 'xlsx', dovrin: 'pptx' };

/** The app that opens a file, by its name; null for a file that none of them opens. */
export function officeApp(name: string): AppId | null {
  return appFor(name);
}

export function formatOf(name: string): OfficeFormat | '' {
  const app = appFor(name);
  return app ? FORMATS[app] : '';
}

export function wordPage(win: FrameWindow | null): WrennalPage | null {
  return win?.L?.APP_ID === 'wrennal' ? win.L : null;
}

export function sheetPage(win: FrameWindow | null): CorvelPage | null {
  return win?.L?.APP_ID === 'corvel' ? win.L : null;
}

export function slidePage(win: FrameWindow | null): DovrinPage | null {
  return win?.L?.APP_ID === 'dovrin' ? win.L : null;
}

export function currentBook({ app }: CorvelPage): Workbook | undefined {
  return app.books[app.cur] ?? app.books[0];
}

/** The object whose `dirty` says that the document has changes which nothing has saved. */
export function dirtyMark(page: AnyPage): { dirty: boolean } | undefined {
  switch (page.APP_ID) {
    case 'wrennal':
      return page.D.doc;
    case 'corvel':
      return currentBook(page);
    case 'dovrin':
      return page.hist;
  }
}

/**
 * Saves, copies and prints of one page go one after another: each exchanges functions of the page while it runs. The next
 * page in the same frame has work of its own, as what the last one was doing never comes to an end.
 */
const work = new WeakMap<Document, Promise<unknown>>();

export function inTurn<T>(win: FrameWindow, task: () => Promise<T>): Promise<T> {
  const { document: page } = win;
  const done = (work.get(page) ?? Promise.resolve()).then(task);
  work.set(
    page,
    done.catch(() => {}),
  );
  return done;
}
