/*
 * Checks how an entry is presented and edited as a document: its icon and file name, whether it
 * counts as a note, its leading heading, passage search, unsaved changes and the facts printed on
 * a paper page. Most cases run tables of small entries through pure functions. The chapter case
 * works on real elements and therefore needs a global DOM document.
 */
import type { AnyEntry } from '../entries/any-entry.ts';
import { entryIcon, fileGlyph } from '../entries/glyphs.ts';
import { canEditEntry, hasIndexText, isNativeNote } from '../entries/kinds.ts';
import { setLeadingMdH1, stripLeadingMdH1 } from '../entries/leading-heading.ts';
import { crumbCommitStem, crumbFileParts, entryDisplayFileName, fmtSize } from '../entries/names.ts';
import { normalizeEntry } from '../../../src/common/knowledge/entry.ts';
import { type PreviewStyle, resolveOfficial } from '../../../src/common/knowledge/official-doc.ts';
import {
  citeAnchors,
  citeLineBadgeText,
  citeNeedle,
  officeSearchText,
  pdfPageOf,
  pdfSearchText,
} from '../citations/passage-text.ts';
import { findTextHits, replaceTextAll } from '../documents/find-text.ts';
import { createOpenedDocument } from '../documents/opened-document.ts';
import { markChapters } from '../paper/chapters.ts';
import { paperPageMeta } from '../paper/page-meta.ts';
import { clampPaperZoom } from '../paper/sizes.ts';
import { keysAsTexts } from './stand-in-window.ts';
import type { Suite } from './suite.ts';

export const selfTestDocument: Suite = async ({ assert }) => {
  await assert.case('file-glyph', () => {
    const names = ['a.pdf', 'notes.md', 'x.canvas', 'a.unknown'];
    // An unknown extension falls back to the plain text icon.
    assert.deepEqual(
      names.map((name) => fileGlyph(name).icon),
      ['filePdf', 'fileMd', 'layers', 'fileText'],
    );
    // Several fields compete here: a folder stays a folder even with an .md source, a web address
    // wins over the document modality, and the format decides when there is no source.
    const icons = [
      [{ modality: 'document', source: 'docs/a.pdf' }, 'typePdf'],
      [{ modality: 'text' }, 'typeMd'],
      [{ modality: 'text', format: 'txt' }, 'typeTxt'],
      [{ modality: 'document', format: 'xlsx' }, 'typeXls'],
      [{ modality: 'canvas', source: 'a.canvas' }, 'typeCanvas'],
      [{ modality: 'folder', source: 'a.md' }, 'typeFolder'],
      [{ modality: 'document', source: 'https://a.b' }, 'typeLink'],
    ] as const;
    for (const [entry, icon] of icons) assert.equal(entryIcon(entry), icon);
  });

  await assert.case('cite-needle', () => {
    const body = '# 标题\n\n正文段落。';
    assert.deepEqual(citeNeedle(body, { heading: '标题', offset: 6, length: 10 }), {
      heading: '标题',
      text: '正文段落。',
    });
    assert.equal(citeLineBadgeText('a\nbb', { lineStart: 1, lineEnd: 2 }), 'L1~L2');
    assert.equal(citeLineBadgeText('a\nbb', { lineStart: 1, lineEnd: 2, source: '现场/工地.jpg' }), '');
    // The bullet, bold marks, link target, list number, code marks and table bar must all be gone
    // from the anchors.
    const list = '- **One** and [two](x)\n\n1. `three` | four five six seven eight nine';
    const whole = { offset: 0, length: list.length };
    assert.deepEqual(citeAnchors(list, whole), { start: 'Oneandtwothreefo', end: 'ixseveneightnine' });
    assert.deepEqual(citeAnchors('## Short', { offset: 0, length: 8 }), { start: 'Short', end: '' });

    const law = '前言\n  第三条    住房公积金应当用于职工购买住房  \n下一段';
    assert.equal(pdfSearchText(law, { offset: 3, length: 20 }), '住房公积金应当用于职工购买住房');
    assert.equal(pdfSearchText('a b c', { offset: 0, length: 5 }), '');
    // The line has 63 characters, three before the repeated sign and 60 of it. The search text for
    // office files is cut to the first 40.
    const plan = `图1 ${'长'.repeat(60)}`;
    assert.equal(officeSearchText(plan, { offset: 0, length: plan.length }), plan.slice(0, 40));
    assert.equal(pdfPageOf('Seen on page 12, and page 13', { offset: 0 }), 12);
    assert.equal(pdfPageOf('One\n\fTwo, see page 12\n\fThree', { offset: 3 }), 2);
  });

  await assert.case('official-heading-mark', () => {
    const page = document.createElement('div');
    // Three candidates are offered: a numbered h1, an h1 without a number and a numbered h2.
    // Exactly one may be marked.
    page.innerHTML = '<h1>第一章 总则</h1><h1>通知</h1><h2>第二章</h2>';
    markChapters(page);
    assert.equal(page.querySelectorAll('.odoc-chapter').length, 1);
  });

  await assert.case('file-identity', () => {
    // An attachment alone makes an entry a file. The web address is recognised in capitals too,
    // and its .md ending does not turn it into a note. A missing entry counts as a note.
    const kinds: [AnyEntry | null, boolean][] = [
      [{ modality: 'text', source: '' }, true],
      [{ source: 'docs/a.md' }, true],
      [{ source: 'docs/a.pdf' }, false],
      [{ attachments: ['a.pdf'] }, false],
      [{ source: 'HTTPS://a.b/c.md' }, false],
      [null, true],
    ];
    for (const [entry, isNote] of kinds) assert.equal(isNativeNote(entry), isNote);
    assert.ok(!canEditEntry({ modality: 'folder' }) && !canEditEntry({ source: 'note.txt' }, true));

    const pdf = { source: 'docs/a.pdf', title: 'Report' };
    assert.deepEqual(crumbFileParts(pdf), { stem: 'Report', ext: '.pdf' });
    // Without a source, the extension comes from the path while the stem is still the title.
    assert.deepEqual(crumbFileParts({ title: 'Note', path: 'a/note.md' }), { stem: 'Note', ext: '.md' });
    // The extension of a canvas is left out although its source has one.
    assert.deepEqual(crumbFileParts({ title: 'Plan', modality: 'canvas', source: 'p.canvas' }), {
      stem: 'Plan',
      ext: '',
    });
    // The name from an address is percent-decoded and loses its query.
    assert.equal(entryDisplayFileName({ source: 'https://a.b/%E6%96%87.pdf?x=1' }), '文.pdf');
    // The last part of this address has no extension, so the title is shown instead.
    assert.equal(entryDisplayFileName({ source: 'https://a.b/token', title: 'Page' }), 'Page');
    assert.equal(crumbCommitStem(' a/b.MD ', '.md'), 'ab');
    // The sentence that only points to the attached original does not count as text of the entry.
    assert.ok(!hasIndexText({ source: 'a.pdf', body: 'Original file stored as attachment a.pdf' }));
    assert.ok(hasIndexText({ source: 'a.pdf', body: 'Text' }));
    // Steps are 1024, so 1536 bytes are 1.5 KB, and megabytes are the largest unit: 3 GiB prints
    // as 3072.0 MB. The function goes straight to map, so a second parameter added to it would
    // receive the index.
    assert.deepEqual([0, 1536, 3 * 1024 ** 3].map(fmtSize), ['0 B', '1.5 KB', '3072.0 MB']);
    // Blank lines before the old heading and its closing # disappear together with it.
    assert.equal(setLeadingMdH1('\n# Old #\nText', 'New'), '# New\nText');
    // If there is no heading to replace, a blank line is put between the new one and the text.
    assert.equal(setLeadingMdH1('\nText', 'New'), '# New\n\nText');
    assert.equal(setLeadingMdH1('  ', 'New'), '# New\n');
    assert.equal(stripLeadingMdH1('# Old\n\nText'), 'Text');
    // Only a level-one heading is the title; a level-two heading belongs to the text.
    assert.equal(stripLeadingMdH1('## Old\nText'), '## Old\nText');
  });

  await assert.case('entry-dirty', () => {
    const entry = normalizeEntry({ id: 'k1', title: 'Old', tags: ['a', 'b'], body: 'text' });
    const opened = createOpenedDocument('kb', entry);
    // The form holds tags as one string, so it has to be split and trimmed before it is compared
    // with the stored list.
    opened.form.tags = ' a ,b';
    opened.body = 'text\n';
    assert.ok(opened.dirty, 'a line break at the end of a text counts');
    opened.body = 'text';
    assert.ok(!opened.dirty, 'tags are the same, however they are separated');
  });

  await assert.case('official-preview', () => {
    const official = resolveOfficial(
      { urgency: '急件', secrecy: '秘密', secrecyTerm: '1年', attachmentNote: 'Map' },
      'Office',
    );
    const facts = { official, summary: ' Short. ', tags: ['a', 'b'] };
    const meta = (style: PreviewStyle) => paperPageMeta({ ...facts, style }, keysAsTexts);
    // The secrecy level is joined to its term with ★ and stands before the urgency.
    assert.deepEqual(meta('halvorn').marks, ['秘密★1年', '急件']);
    // The same facts give different pages by style: the end line and the attachment page appear in
    // halvorn but not in official.
    assert.deepEqual([meta('halvorn').footline, meta('official').footline], [true, false]);
    assert.deepEqual([meta('halvorn').attachPage, meta('official').attachPage], [true, false]);
    assert.deepEqual([meta('journal').abstract, meta('journal').keywords], ['Short.', 'a；b']);
    // Office was passed in above, but the note style shows no issuer.
    assert.equal(meta('note').issuer, undefined);
    // 1.2 moves to 1.25, 9 is held at the upper limit of 2, and a value that is not a number
    // becomes 1.
    assert.deepEqual([1.2, 9, NaN].map(clampPaperZoom), [1.25, 2, 1]);
  });

  await assert.case('selection-geometry', () => {
    assert.deepEqual(replaceTextAll('白板和白板', '白板', '画板'), { text: '画板和画板', count: 2 });
    assert.equal(replaceTextAll('none', '白板', '画板').count, 0);
    // The search ignores case, and the hit gives the position and length in the original text.
    assert.deepEqual(findTextHits('A board', 'BOARD'), [{ index: 2, length: 5 }]);
  });
};
