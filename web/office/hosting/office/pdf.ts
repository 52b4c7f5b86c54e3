import { type FrameWindow, inTurn } from './pages.ts';

const FRAME_LIFE_MS = 60_000;

/** Calls for the app's PDF, which it hands out like a download. Nothing else is kept from the user meanwhile. */
async function capturePdf(win: FrameWindow): Promise<Blob> {
  const page = win.L;
  if (!page) throw new Error('There is no document');
  const save = page.saveFile;
  let pdf: Blob | undefined;
  page.saveFile = async (name, blob) => {
    if (!/\.pdf$/i.test(name)) return save(name, blob);
    pdf = blob;
    return 'exported';
  };
  try {
    if (page.APP_ID === 'wrennal') await page.app.printPDF();
    else if (page.APP_ID === 'corvel') await page.print.exportPDF();
    else await page.app.exportAs('pdf', page.app.fileName || 'Presentation');
  } finally {
    page.saveFile = save;
  }
  if (!pdf) throw new Error('There is nothing to print');
  return pdf;
}

/** The whole document as a PDF. */
export function officePdf(win: FrameWindow): Promise<Blob> {
  return inTurn(win, () => capturePdf(win));
}

/** Gives the document to the browser's print dialog. */
export async function officePrint(win: FrameWindow): Promise<void> {
  const url = URL.createObjectURL(await officePdf(win));
  const page = (window.top ?? window).document;
  const frame = page.createElement('iframe');
  frame.style.cssText = 'position: fixed; width: 0; height: 0; border: 0; visibility: hidden';
  frame.addEventListener('load', () => {
    frame.contentWindow?.focus();
    frame.contentWindow?.print();
    setTimeout(() => {
      URL.revokeObjectURL(url);
      frame.remove();
    }, FRAME_LIFE_MS);
  });
  frame.src = url;
  page.body.append(frame);
}
