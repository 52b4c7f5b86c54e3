import { storedZip } from '../../../src/common/stored-zip.ts';
import {
  exportFileName,
  exportMarkdown,
  exportOriginalShowsMarkdown,
  exportPageCount,
} from '../export/export-rules.ts';
import type { Suite } from './suite.ts';

export const selfTestExporting: Suite = async ({ assert }) => {
  await assert.case('export-target', () => {
    const names = [
      ['今天天汽很好', 'pdf', '今天天汽很好.pdf'],
      ['a/b?.pdf', 'pdf', 'b.pdf'],
      ['a/b?.pdf', 'md', 'b.md'],
      ['', 'png', 'export.png'],
    ] as const;
    for (const [title, extension, name] of names) assert.equal(exportFileName(title, extension), name);
    const pages = [
      [1122, 1],
      [1126, 1],
      [2000, 2],
    ] as const;
    for (const [height, count] of pages) assert.equal(exportPageCount(height, 1122), count);
    assert.deepEqual(['', '笔记.md', 'A.MARKDOWN', '报告.pdf'].map(exportOriginalShowsMarkdown), [
      true,
      true,
      true,
      false,
    ]);
  });

  await assert.case('export-bytes', () => {
    assert.equal(exportMarkdown('Title', 'Text'), '# Title\n\nText');
    assert.equal(exportMarkdown('Title', '# Title\n\nText'), '# Title\n\nText');
    const bytes = storedZip({ 'page-1.png': new Uint8Array([1, 2, 3]) });
    const text = String.fromCharCode(...bytes);
    assert.ok(text.startsWith('PK\u0003\u0004') && text.includes('page-1.png\u0001\u0002\u0003PK\u0001\u0002'));
  });
};
