/*
 * Checks the editor's rules on invented entries: settling unsaved work, finding and replacing
 * text, importing a paper, naming exports, and merging typed changes with a newer entry or a
 * stored draft. Many cases follow one path: normalizeEntry builds an entry, createOpenedDocument
 * wraps it, the case types into form or body, and take, revert or saveDocument then moves the
 * document on. What matters afterwards is which fields kept the typed value, whether the document
 * is still dirty, and which hash it is based on. Dialogs and the tool API are replaced by small
 * functions that give fixed answers and note their calls in arrays, so the order in those arrays
 * is part of what is checked.
 */
import { normalizeEntry } from '../../../src/common/knowledge/entry.ts';
import { type Closable, settleUnsaved } from '../closing/settle-unsaved.ts';
import { createPaperImport } from '../documents/import-paper.ts';
import { findTextHits, replaceTextAll } from '../documents/find-text.ts';
import { noteDownloadName } from '../documents/download-note.ts';
import { assetPath } from '../documents/decorate.ts';
import { createOpenedDocument, type OpenedDocument } from '../documents/opened-document.ts';
import { createTr } from '../texts/dictionary.ts';
import { shallowRef } from 'vue';
import { previewTooLarge } from '../../../web/widgets/preview/preview-kinds.ts';
import { createReading } from '../documents/reading.ts';
import { saveDocument } from '../documents/saving.ts';
import type { NoteDraft } from '../drafts/draft-record.ts';
import { draftTitleWins } from '../drafts/draft-title.ts';
import { exportFileName, exportOriginalShowsMarkdown, exportPageCount } from '../export/export-rules.ts';
import { noteDraft } from './drafts.ts';
import type { Suite } from './suite.ts';

const tr = createTr({ lang: 'en' });

/**
 * Later than the updatedAt of the entry in openDraft, so a draft title stamped with it counts as
 * typed after the rename.
 */
const LATER = Date.parse('2030-01-01');
/** A document that was renamed elsewhere, opened with unsaved work. */
function openDraft(fields: Partial<NoteDraft>): OpenedDocument {
  // The entry's title, body and updatedAt are the values a draft competes with. The draft's body
  // always differs from the saved one unless a case overrides it.
  const entry = normalizeEntry({ id: 'k1', title: 'Renamed', body: 'saved', updatedAt: '2026-01-01T00:00:00.000Z' });
  return createOpenedDocument('kb', entry, noteDraft({ body: 'typed', ...fields }));
}

export const selfTestEditorApi: Suite = async ({ assert }) => {
  await assert.case('editor-api', async () => {
    const done: string[] = [];
    // Builds something closable that logs what happened to it. push returns the new length, so
    // save resolves to true once it has logged; a case passes its own save to make it fail.
    const item = (key: string, fields: Partial<Closable> = {}): Closable => ({
      key,
      title: key,
      unsaved: true,
      save: async () => done.push(`saved ${key}`) > 0,
      discard: () => done.push(`dropped ${key}`),
      ...fields,
    });
    const told: string[] = [];
    // The dialog resolves to the given answer whatever it is asked, and notices are kept by title
    // alone.
    const settle = (answer: unknown, ...items: Closable[]) => {
      const os = { choose: async () => answer, notify: (title: string) => told.push(title) };
      return settleUnsaved(items, { os: os as never, tr });
    };

    // With nothing unsaved the result is true although the prepared answer is 'cancel', so that
    // answer has no effect.
    assert.equal(await settle('cancel', item('a', { unsaved: false })), true);
    assert.equal(await settle('cancel', item('a')), false);
    assert.equal(await settle('discard', item('a')), true);
    // The checked keys are saved and the unchecked item is dropped, in the order of the items: a
    // saved, b dropped, c saved. The key 'x' belongs to no item and changes nothing.
    assert.equal(await settle({ id: 'save', checked: ['a', 'c', 'x'] }, item('a'), item('b'), item('c')), true);
    assert.equal(await settle('cancel', item('a'), item('b')), false);
    // splice(0) returns the log and empties it, so the next check sees just what the failing save
    // leads to.
    assert.deepEqual(done.splice(0), ['dropped a', 'saved a', 'dropped b', 'saved c']);
    // A rejected save ends the round: the result is false, b is not saved even though it was
    // checked, and the error's message reaches the user in the notice.
    const broken = { save: () => Promise.reject(new Error('disk full')) };
    assert.equal(await settle({ id: 'save', checked: ['a', 'b'] }, item('a', broken), item('b')), false);
    assert.deepEqual([done, told], [[], ['Not saved: disk full']]);
  });

  await assert.case('markdown-body-editor', () => {
    // Hits are offsets into the original string. The second starts at 3, after two characters of
    // the first hit and one in between.
    assert.deepEqual(findTextHits('白板和白板', '白板'), [
      { index: 0, length: 2 },
      { index: 3, length: 2 },
    ]);
    // The query is matched as plain text; read as a regular expression, its open bracket would be
    // a syntax error.
    assert.equal(findTextHits('a well-known (fact)', 'well-known (').length, 1);
    // The İ comes first because lower-casing it yields two code units, so offsets taken from a
    // lower-cased copy would be off by one for all that follows. Four visible words change:
    // heading, link label, wiki label and bold text. The addresses, image, HTML attribute and
    // reference definition must stay as they are.
    const text =
      '# İ red\n\n[Red](http://red/a) ![red](red.png) [[k_0123456789|red]] <b class="red">**red**</b>\n\n[r]: red';
    const replaced =
      '# İ $&\n\n[$&](http://red/a) ![red](red.png) [[k_0123456789|$&]] <b class="red">**$&**</b>\n\n[r]: red';
    // The query matches whatever its case, and '$&' has to arrive literally; String.replace would
    // read it as "the matched text".
    assert.deepEqual(replaceTextAll(text, 'RED', '$&'), { text: replaced, count: 4 });
    // The replacement is escaped for the place it lands in. In the table cell the star and the bar
    // get a backslash, since a bare bar would start a new cell; inside the code span it goes in
    // unchanged.
    assert.equal(replaceTextAll('| x | `x` |', 'x', 'a_b*|').text, '| a_b\\*\\| | `a_b*|` |');
    // Characters that file names can't carry turn into gaps, runs of spaces shrink to one, and
    // dots and spaces at the end go. A name with nothing left falls back to 'untitled'.
    assert.equal(noteDownloadName(' a/b: c?. '), 'a b c.md');
    assert.equal(noteDownloadName('...'), 'untitled.md');
    // The path is decoded and loses its query and fragment, so the first one gives 'a b.png'. The
    // second decodes to '../keys.json' and would climb out of the entry's folder; it yields
    // nothing, as do '..' itself and a web address.
    const paths = ['./assets/a%20b.png?x#y', 'assets/%2e%2e%2Fkeys.json', 'assets/..', 'https://a/assets/b'];
    const found = paths.map((path) => assetPath(path, 'kb', 'k1')?.split('/assets/')[1]);
    assert.deepEqual(found, ['k1/a b.png', undefined, undefined, undefined]);
  });

  await assert.case('import-paper', async () => {
    // Shared by store and the API, so its order shows whether the open note was stored before the
    // paper was written.
    const sent: object[] = [];
    const open = (body: string) => createOpenedDocument('kb', normalizeEntry({ id: 'k1', title: 'Old', body }));
    let theirs = '';
    // Plays the part of saving. It logs what was typed and hands it back through take, which
    // leaves the document clean; once theirs is set, it takes the other body and reports false.
    async function store(document: OpenedDocument) {
      const { title, body } = document.typed();
      // Somebody else has written the entry, and the user lets them have it.
      if (theirs) document.take({ ...document.entry, body: theirs });
      if (theirs) return false;
      sent.push({ title, body });
      document.take({ ...document.entry, title, body });
      return true;
    }
    // One answer is used up per question, so the two 'ask' imports below get 'cancel' and then
    // 'append'. An import that asked without need would shift them.
    const answers = ['cancel', 'append'];
    const importPaper = createPaperImport({
      os: { choose: (async () => answers.shift()) as never },
      tr,
      api: { inv: (async (call: object) => (sent.push(call), { entry: { id: 'k2' } })) as never },
      browse: { jumpTo: async () => {}, refreshTree: async () => {} },
      store,
    });

    const paper = { title: 'New', body: 'Paper' };
    const document = open('');
    document.body = 'typed';
    assert.ok(await importPaper(paper, 'kb', document));
    // Two writes are expected: the typed text under the old title first, then the paper in its
    // place. Without the first, the typed text would be lost with no stored copy.
    assert.deepEqual(sent.splice(0), [
      { title: 'Old', body: 'typed' },
      { title: 'New', body: 'Paper' },
    ]);
    // Cancelling must send nothing. The next check proves it, because its list holds the append
    // alone.
    assert.equal(await importPaper({ ...paper, mode: 'ask' }, 'kb', document), false);
    assert.ok(await importPaper({ ...paper, mode: 'ask', title: 'Other' }, 'kb', document));
    // Appending joins the bodies with a blank line and keeps the note's own title; 'Other' is not
    // used.
    assert.deepEqual(sent.splice(0), [{ title: 'New', body: 'Paper\n\nPaper' }]);
    // With no document open, the paper becomes a new entry through the API rather than through
    // store.
    assert.ok(await importPaper({ ...paper, mode: 'new' }, 'kb', null));
    const created = { action: 'create', target: 'entry', kb: 'kb', parent: '', title: 'New', content: 'Paper' };
    assert.deepEqual(sent, [created]);
    // From here on store reports false. The import must give up as well and leave the other
    // person's body in place, not put 'Mine' over it.
    theirs = 'Theirs';
    assert.equal(await importPaper({ ...paper, body: 'Mine' }, 'kb', document), false);
    assert.deepEqual([document.body, document.dirty], ['Theirs', false]);
  });

  await assert.case('export-target', () => {
    // A title that ends in a file extension is read as a path: 'a/b?.pdf' keeps the part after the
    // slash and swaps the extension. In an ordinary title such as 'Budget 2/3' the slash turns
    // into a space and both sides stay. An empty title gives 'export'.
    const names = [
      ['今天天汽很好', 'pdf', '今天天汽很好.pdf'],
      ['a/b?.pdf', 'pdf', 'b.pdf'],
      ['a/b?.pdf', 'md', 'b.md'],
      ['', 'png', 'export.png'],
      ['预算 / Budget 2/3', 'docx', '预算 Budget 2 3.docx'],
    ] as const;
    for (const [title, extension, name] of names) assert.equal(exportFileName(title, extension), name);
    // A page is 1122 high here. An overhang of 4 still fits on one page, so rounding doesn't add
    // an empty sheet, while 2000 needs two.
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

  await assert.case('clean-edit-takes-remote-body', () => {
    const entry = normalizeEntry({ id: 'k1', title: 'Old', body: 'old', contentHash: '1' });
    const document = createOpenedDocument('kb', entry);
    Object.assign(document.form, { title: 'Typed', summary: 'typed' });
    document.body = 'typed';
    // The remote change arrives while title, summary and body are typed but tags are not. Tags
    // follow the entry, and baseHash stays '1' because the typed body still rests on the first
    // version.
    document.take({ ...entry, title: 'Renamed', tags: ['new'], contentHash: '2' });
    const { title, tags, summary, body } = document.typed();
    // A new name is newer than one typed here; everything else that was typed stays.
    assert.deepEqual([title, tags, summary, body, document.baseHash], ['Renamed', 'new', 'typed', 'typed', '1']);
    // Reverting goes to the newest entry taken, not to the one first opened, hence hash '2'.
    document.revert();
    assert.deepEqual([document.dirty, document.baseHash], [false, '2']);
    // The document is clean now, so a remote body replaces the shown one directly.
    document.take({ ...entry, body: 'theirs', contentHash: '3' });
    assert.deepEqual([document.body, document.dirty], ['theirs', false]);
  });

  await assert.case('pdf-close-not-md-dirty', () => {
    const entry = normalizeEntry({ id: 'k1', title: 'Law', source: 'law.pdf', body: 'Being read' });
    const document = createOpenedDocument('kb', entry);
    // The body of a file entry can change while nobody has typed, as when its text has been read.
    // The document must move along with it, or it would ask to be saved on closing.
    document.take({ ...entry, body: 'What it says', contentHash: '2' });
    assert.ok(!document.dirty);
  });

  await assert.case('file-props-save', async () => {
    const sent: Record<string, unknown>[] = [];
    const entry = normalizeEntry({ id: 'k1', title: 'Law', source: 'law.pdf', body: 'What it says' });
    // Answers with the entry as it stands after saving, which is what lets the document become
    // clean again.
    const inv = async (call: Record<string, unknown>) => (sent.push(call), { entry: { ...entry, tags: ['new'] } });
    const document = createOpenedDocument('kb', entry);
    document.form.tags = 'new';
    const api = { inv, getEntry: async () => entry } as never;
    assert.ok(await saveDocument(document, { api, os: { confirm: async () => true } as never, tr }));
    // One call goes out. The typed string 'new' is sent as a list, and content is left out because
    // the body was not touched.
    assert.deepEqual([sent.length, sent[0]?.tags, sent[0]?.content, document.dirty], [1, ['new'], undefined, false]);
  });

  await assert.case('note-draft-title-official', () => {
    // This draft sets no baseTitle, so the time decides: LATER is after the entry's updatedAt and
    // the typed title wins. The official fields come back from the draft too.
    const document = openDraft({ title: 'Typed', titleUpdatedAt: LATER, official: { issuer: 'Office' } });
    assert.deepEqual([document.form.title, document.form.official.issuer, document.dirty], ['Typed', 'Office', true]);
  });

  await assert.case('note-draft-restore-title', () => {
    const document = openDraft({ title: 'Typed', baseTitle: 'Renamed', titleUpdatedAt: LATER });
    assert.equal(document.form.title, 'Typed');
    // Reverting drops the restored draft altogether and shows the saved title and body.
    document.revert();
    assert.deepEqual([document.form.title, document.body], ['Renamed', 'saved']);
  });

  await assert.case('note-draft-stale-title', () => {
    const updatedAt = '2026-01-01T00:00:00.000Z';
    // One millisecond either side of the entry's own time, so the comparison is tested right at
    // its edge.
    const [before, after] = [Date.parse(updatedAt) - 1, Date.parse(updatedAt) + 1];
    // Each row pairs a draft with whether its title beats the entry's 'E'. A title equal to its
    // baseTitle was not typed and loses, unless sentTitle shows that 'E' came from this draft.
    // With a baseTitle of 'E' the entry was not renamed, so even an older title wins, but a null
    // time loses. With another baseTitle the rename wins. Without a baseTitle, titleUpdatedAt
    // decides alone; the draft's general updatedAt is no substitute.
    const titles: [Partial<NoteDraft>, boolean][] = [
      [{ title: '' }, false],
      [{ title: 'D', baseTitle: 'D', titleUpdatedAt: after }, false],
      [{ title: 'D', baseTitle: 'other', titleUpdatedAt: after }, false],
      [{ title: 'D', baseTitle: 'E', titleUpdatedAt: before }, true],
      [{ title: 'D', baseTitle: 'E', titleUpdatedAt: null }, false],
      [{ title: 'D', baseTitle: 'D', sentTitle: 'E', titleUpdatedAt: null }, true],
      [{ title: 'D', titleUpdatedAt: after }, true],
      [{ title: 'D', titleUpdatedAt: before }, false],
      [{ title: 'D', updatedAt: after }, false],
    ];
    const entry = { title: 'E', updatedAt };
    for (const [draft, wins] of titles)
      assert.equal(draftTitleWins(noteDraft(draft), entry), wins, JSON.stringify(draft));
  });

  await assert.case('note-tab-draft-title', () => {
    // Title and body are decided separately: the old title gives way to the rename while the typed
    // body is still restored.
    const document = openDraft({ title: 'Typed', baseTitle: 'Old', titleUpdatedAt: 1 });
    assert.deepEqual([document.form.title, document.body], ['Renamed', 'typed']);
  });

  await assert.case('note-open-limit', () => {
    const sizeOf = (length: number) => {
      const entry = normalizeEntry({ id: 'k1', title: 'Long', body: 'x'.repeat(length) });
      const document = shallowRef(createOpenedDocument('kb', entry));
      return createReading({ document, kbs: shallowRef([]) }).blockedSize.value;
    };
    // The limit itself is allowed: 2097152 characters give 0, meaning not blocked, and one more
    // gives the size that was refused.
    const most = 2 * 1024 * 1024;
    assert.deepEqual([sizeOf(most), sizeOf(most + 1)], [0, most + 1]);
    // Neither a huge video nor an image of unknown size is refused by this check.
    assert.deepEqual([previewTooLarge('video', 1e12), previewTooLarge('image', NaN)], ['', '']);
  });

  await assert.case('note-form-fields-dirty', () => {
    for (const field of ['title', 'tags', 'summary'] as const) {
      // A new document per field, so a field that fails to mark it dirty can't hide behind an
      // earlier one.
      const document = createOpenedDocument('kb', normalizeEntry({ id: 'k1', title: 'Old' }));
      document.form[field] = 'typed';
      assert.ok(document.dirty, field);
    }
  });
};
