/*
 * Prints a document by drawing its pages one after another into pictures, placing each on a sheet
 * in the page, and opening the browser's print dialog on the result. A modal dialog shows the
 * progress and is also the way to cancel. Pictures, sheets and object URLs live until the cleanup
 * at the end, which runs after success, cancelling and failure alike.
 */
import { AnnotationMode, type PDFDocumentProxy } from 'pdfjs-dist';
import { PaperSheets } from '../../../paper-sheets.ts';
import { element } from './elements.ts';
import { text } from './texts.ts';

const DPI = 150;
const POINTS = 72;

let printing = false;

/** Draws every page in the quality of paper, and then calls the browser's own print dialog. */
export async function printDocument(pdf: PDFDocumentProxy): Promise<void> {
  // Two runs would share one dialog and one printout element, so a call during another run does
  // nothing.
  if (printing) return;
  printing = true;
  const dialog = element<HTMLDialogElement>('#printing');
  const place = element('#printout');
  const cancelled = new AbortController();
  const button = element('button', dialog);
  button.textContent = text('Cancel');
  button.onclick = () => dialog.close();
  dialog.onclose = () => cancelled.abort();
  dialog.showModal();
  const urls: string[] = [];
  const sheets = new PaperSheets();
  place.append(sheets.style);
  try {
    for (let number = 1; number <= pdf.numPages; number++) {
      element('#printing-title').textContent = text('Preparing page {0} of {1}', number, pdf.numPages);
      element<HTMLProgressElement>('progress', dialog).value = number / pdf.numPages;
      const { picture, size } = await drawPage(pdf, number);
      // The drawing of a page isn't interrupted; a cancelled run ends here, through the cleanup
      // and without printing.
      if (cancelled.signal.aborted) return;
      const image = new Image();
      image.src = URL.createObjectURL(picture);
      urls.push(image.src);
      // A picture not yet decoded could leave its sheet blank in print.
      await image.decode();
      sheets.place(image, size.width, size.height);
      place.append(image);
    }
    dialog.close();
    print();
  } finally {
    dialog.close();
    place.replaceChildren();
    for (const url of urls) URL.revokeObjectURL(url);
    printing = false;
  }
}

async function drawPage(pdf: PDFDocumentProxy, number: number) {
  const page = await pdf.getPage(number);
  const size = page.getViewport({ scale: 1 });
  // PDF sizes count 72 points to the inch: an A4 page of 595 × 842 becomes 1239 × 1754 pixels,
  // while its sheet takes the size at scale 1.
  const viewport = page.getViewport({ scale: DPI / POINTS });
  const canvas = document.createElement('canvas');
  canvas.width = Math.floor(viewport.width);
  canvas.height = Math.floor(viewport.height);
  // Draws form fields with the values held in the annotation storage, so what the user filled in
  // is printed too.
  const annotationMode = AnnotationMode.ENABLE_STORAGE;
  const printAnnotationStorage = pdf.annotationStorage.print;
  await page.render({ canvas, viewport, intent: 'print', annotationMode, printAnnotationStorage }).promise;
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
  if (!picture) throw new Error(`Page ${number} could not be drawn`);
  return { picture, size };
}
