/*
 * Checks that an exported note carries its title as a heading exactly once and that page images
 * are packed into a ZIP uncompressed.
 */
import { storedZip } from '../../../src/common/stored-zip.ts';
import { exportMarkdown } from '../export/export-rules.ts';
import type { Suite } from './suite.ts';

export const selfTestExport: Suite = async ({ assert }) => {
  await assert.case('export-bytes', () => {
    assert.equal(exportMarkdown('Title', 'Text'), '# Title\n\nText');
    assert.equal(exportMarkdown('Title', '# Title\n\nText'), '# Title\n\nText');
    const bytes = storedZip({ 'page-1.png': new Uint8Array([1, 2, 3]) });
    const text = String.fromCharCode(...bytes);
    // The three data bytes must directly follow the name in the local header, and the central
    // directory must directly follow them.
    assert.ok(text.startsWith('PK\u0003\u0004') && text.includes('page-1.png\u0001\u0002\u0003PK\u0001\u0002'));
  });
};
