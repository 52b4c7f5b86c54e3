/*
 * Checks how an entry is shown and named from its loose fields: modality, source, format, path and
 * title. The same few fields decide the icon, whether it counts as a note, whether it can be
 * edited, and the file name in the breadcrumb, so most cases are tables of small entries with the
 * expected answer. The last case covers setting and removing the heading at the top of a note's
 * text.
 */
import type { AnyEntry } from '../entries/any-entry.ts';
import { entryIcon, fileGlyph } from '../entries/glyphs.ts';
import { canEditEntry, hasIndexText, isNativeNote } from '../entries/kinds.ts';
import { setLeadingMdH1, stripLeadingMdH1 } from '../entries/leading-heading.ts';
import { crumbCommitStem, crumbFileParts, entryDisplayFileName, fmtSize } from '../entries/names.ts';
import type { Suite } from './suite.ts';

export const selfTestEntries: Suite = async ({ assert }) => {
  await assert.case('file-glyph', () => {
    const names = ['a.pdf', 'notes.md', 'x.canvas', 'a.unknown'];
    assert.deepEqual(
      names.map((name) => fileGlyph(name).icon),
      ['filePdf', 'fileMd', 'layers', 'fileText'],
    );
    // Several fields can disagree, and the table fixes which one counts: a folder stays a folder
    // though its source ends in .md, and a web address makes a document a link.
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

  await assert.case('file-identity', () => {
    // An attachment or a web source rules out a note even when the address ends in .md, and the
    // scheme is recognised in capitals. No entry at all counts as a note.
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
    // The stem is the title, while the extension comes from the source or, failing that, the path.
    // A canvas shows none.
    assert.deepEqual(crumbFileParts(pdf), { stem: 'Report', ext: '.pdf' });
    assert.deepEqual(crumbFileParts({ title: 'Note', path: 'a/note.md' }), { stem: 'Note', ext: '.md' });
    assert.deepEqual(crumbFileParts({ title: 'Plan', modality: 'canvas', source: 'p.canvas' }), {
      stem: 'Plan',
      ext: '',
    });
    // The name is the last part of the address, percent-decoded and without its query. A part with
    // no extension, such as 'token', gives way to the title.
    assert.equal(entryDisplayFileName({ source: 'https://a.b/%E6%96%87.pdf?x=1' }), '文.pdf');
    assert.equal(entryDisplayFileName({ source: 'https://a.b/token', title: 'Page' }), 'Page');
    // The typed name is trimmed, loses the extension whatever its case, and then its slash, so a
    // rename can't point into another folder.
    assert.equal(crumbCommitStem(' a/b.MD ', '.md'), 'ab');
    // This sentence merely stands in for a file's text, so it must not count as text that can be
    // searched.
    assert.ok(!hasIndexText({ source: 'a.pdf', body: 'Original file stored as attachment a.pdf' }));
    assert.ok(hasIndexText({ source: 'a.pdf', body: 'Text' }));
    // 1536 / 1024 is 1.5. MB is the largest unit, so 3 GB reads as 3072.0 MB.
    assert.deepEqual([0, 1536, 3 * 1024 ** 3].map(fmtSize), ['0 B', '1.5 KB', '3072.0 MB']);
  });

  await assert.case('leading-heading', () => {
    // The blank line before the heading and the closing '#' both go, and the text below keeps its
    // spacing. Without a heading, one is put in front, followed by a blank line.
    assert.equal(setLeadingMdH1('\n# Old #\nText', 'New'), '# New\nText');
    assert.equal(setLeadingMdH1('\nText', 'New'), '# New\n\nText');
    assert.equal(setLeadingMdH1('  ', 'New'), '# New\n');
    assert.equal(stripLeadingMdH1('# Old\n\nText'), 'Text');
    assert.equal(stripLeadingMdH1('## Old\nText'), '## Old\nText');
  });
};
