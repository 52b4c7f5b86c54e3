import { PaperSheets } from '../../paper-sheets.ts';
import type { PdfPage } from '../contract.ts';
import { h } from '../core/dom.ts';
import { t } from '../page/i18n.ts';
import { busy } from '../ui/busy.ts';
import { type PaperPage, pageJpegs } from './page-jpegs.ts';

/** Everything but the pages stays off the paper. */
const RULES = `
@media screen { .print-pages { display: none; } }
@media print {
  html, body { height: auto !important; overflow: visible !important; background: none !important; }
  body > :not(.print-pages) { display: none !important; }
  .print-pages img { display: block; break-after: page; }
}`;

/** Prints pages as pictures of themselves, so that paper looks like the screen. */
export async function printPages(pages: Iterable<PaperPage>): Promise<void> {
  await printPictures(() => pageJpegs(pages));
}

/** Prints pictures that fill their pages. */
export async function printPictures(make: () => Promise<PdfPage[]>): Promise<void> {
  busy(true, t('Preparing pages...'));
  const urls: string[] = [];
  const sheets = new PaperSheets();
  const printout = h('div', { class: 'print-pages' }, sheets.style, h('style', { translate: 'no' }, RULES));
  try {
    for (const { jpeg, pw, ph } of await make()) {
      const url = URL.createObjectURL(new Blob([new Uint8Array(jpeg)], { type: 'image/jpeg' }));
      urls.push(url);
      const image = h('img', { src: url, alt: '', style: { width: `${pw}pt`, height: `${ph}pt` } });
      sheets.place(image, pw, ph);
      printout.append(image);
      await image.decode();
    }
  } finally {
    busy(false);
  }
  document.body.append(printout);
  // The browser's dialog holds the page until it is done with the pictures.
  window.print();
  printout.remove();
  for (const url of urls) URL.revokeObjectURL(url);
}
