/*
 * Puts the letterhead, the body and the foot into one section and packs it as a Word file. The
 * style sheet made from `style` is shared by all three, so that they agree on page size and roles.
 * The document object has to exist before the packing, because the numbering part is written from
 * it.
 */
import type { PageMeta } from '../../../../web/office/markdown/page-chrome.ts';
import type { ExportBlock } from '../blocks/blocks.ts';
import type { ExportedMedia } from '../media/pictures.ts';
import { bodyChildren } from './body.ts';
import { chromeFoot, chromeHead, sheetFooter } from './chrome.ts';
import { EXPORT_FONTS, exportFontTableXml } from './fonts.ts';
import { type DocxLibrary, NO_FIRST_LINE } from './looks.ts';
import { numberingNames, numberingXml } from './numbering.ts';
import { exportStyleSheet } from './style-sheet.ts';
import { documentStyles } from './styles.ts';

export interface WordContent {
  blocks: readonly ExportBlock[];
  media: ExportedMedia;
  /** What surrounds the text on paper. */
  meta: PageMeta;
  /**
   * Chooses the style sheet, and with it the page, the roles and the chrome.
   */
  style: string;
  title: string;
  signWidth?: number;
}

/** Writes the Word file from which the PDF and the pictures of the pages are made as well. */
export async function buildExportDocx(lib: DocxLibrary, content: WordContent): Promise<Blob> {
  const { blocks, media, meta, style, title, signWidth } = content;
  const sheet = exportStyleSheet(style);
  const { size, margin } = sheet.page;
  // `signWidth` is left out altogether when unknown, and the foot then reckons the width from the
  // text.
  const chrome = { lib, sheet, meta, title, ...(signWidth !== undefined && { signWidth }) };
  const children = [...chromeHead(chrome), ...bodyChildren({ lib, sheet, media }, blocks), ...chromeFoot(chrome)];
  const document = new lib.Document({
    title,
    styles: documentStyles(sheet.roles),
    numbering: numberingNames,
    // A line that the text itself breaks is not stretched to the margin.
    compatibility: { doNotExpandShiftReturn: true },
    sections: [
      {
        properties: { page: { size, margin } },
        headers: { default: new lib.Header({ children: [new lib.Paragraph({ indent: NO_FIRST_LINE })] }) },
        footers: { default: new lib.Footer({ children: [sheetFooter(lib, sheet)] }) },
        children: children.length > 0 ? children : [new lib.Paragraph({})],
      },
    ],
  });
  // The extra files are written last and take the place of the library's own parts at the same
  // paths.
  return lib.Packer.toBlob(document, false, [
    { path: 'word/fontTable.xml', data: exportFontTableXml(EXPORT_FONTS) },
    { path: 'word/numbering.xml', data: numberingXml(document, sheet, blocks) },
  ]);
}
