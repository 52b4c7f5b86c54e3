/*
 * Times building a Word file from plain paragraphs through the app's exporter, against packing the
 * same texts directly with the docx library. Both sides use the same library and the same texts,
 * each a numbered mix of English and Chinese.
 */
import * as docx from 'docx';
import { buildExportDocx } from '../../apps/knowledge/export/docx/build.ts';
import { compare, size } from '../measure.ts';

const texts = Array.from(
  { length: size(3000, 30) },
  (_, at) => `${at} ${'The river runs to the sea, 河水流向大海。'.repeat(4)}`,
);
const blocks = texts.map((text) => ({ kind: 'para' as const, role: 'body' as const, runs: [{ text }] }));
const content = { blocks, media: new Map(), meta: {}, style: 'halvorn', title: 'Rivers' };

await compare(`Write a Word file of ${texts.length} paragraphs`, {
  target: 1.5,
  ours: () => buildExportDocx(docx, content),
  reference() {
    const children = texts.map((text) => new docx.Paragraph({ children: [new docx.TextRun(text)] }));
    return docx.Packer.toBlob(new docx.Document({ sections: [{ children }] }));
  },
});
