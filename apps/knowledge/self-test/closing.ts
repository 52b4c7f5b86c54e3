/*
 * Checks what happens to typed text when documents close, a paper is imported over them or their
 * entry changes elsewhere, and how text is found, replaced and named for download. Dialogs, saving
 * and the API are replaced by small functions that give prepared answers and log their calls. The
 * logs are compared in order and often emptied with splice, so each assertion sees only what
 * happened since the last one.
 */
import { normalizeEntry } from '../../../src/common/knowledge/entry.ts';
import { type Closable, settleUnsaved } from '../closing/settle-unsaved.ts';
import { createPaperImport } from '../documents/import-paper.ts';
import { findTextHits, replaceTextAll } from '../documents/find-text.ts';
import { noteDownloadName } from '../documents/download-note.ts';
import { assetPath } from '../documents/decorate.ts';
import { createOpenedDocument, type OpenedDocument } from '../documents/opened-document.ts';
import { createTr } from '../texts/dictionary.ts';
import type { Suite } from './suite.ts';

const tr = createTr({ lang: 'en' });

export const selfTestClosing: Suite = async ({ assert }) => {
  await assert.case('unsaved-documents', async () => {
    const done: string[] = [];
    const item = (key: string, fields: Partial<Closable> = {}): Closable => ({
      key,
      title: key,
      unsaved: true,
      // push returns the new length, so the comparison logs the save and reports success in one
      // expression.
      save: async () => done.push(`saved ${key}`) > 0,
      discard: () => done.push(`dropped ${key}`),
      ...fields,
    });
    const told: string[] = [];
    // Whatever is asked, the dialog returns the prepared answer; notices are collected by title.
    const settle = (answer: unknown, ...items: Closable[]) => {
      const os = { choose: async () => answer, notify: (title: string) => told.push(title) };
      return settleUnsaved(items, { os: os as never, tr });
    };

    // With nothing unsaved the answer has no influence, so even cancel lets the close go on.
    assert.equal(await settle('cancel', item('a', { unsaved: false })), true);
    assert.equal(await settle('cancel', item('a')), false);
    assert.equal(await settle('discard', item('a')), true);
    // Documents left unchecked are dropped, here b, and x matches no item and is ignored. The log
    // below shows that items are handled in their own order.
    assert.equal(await settle({ id: 'save', checked: ['a', 'c', 'x'] }, item('a'), item('b'), item('c')), true);
    assert.equal(await settle('cancel', item('a'), item('b')), false);
    assert.deepEqual(done.splice(0), ['dropped a', 'saved a', 'dropped b', 'saved c']);
    const broken = { save: () => Promise.reject(new Error('disk full')) };
    // The failed save of a stops the run before b is touched: nothing is logged as done, and the
    // user gets one notice with the reason.
    assert.equal(await settle({ id: 'save', checked: ['a', 'b'] }, item('a', broken), item('b')), false);
    assert.deepEqual([done, told], [[], ['Not saved: disk full']]);
  });

  await assert.case('import-paper', async () => {
    const sent: object[] = [];
    const open = (body: string) => createOpenedDocument('kb', normalizeEntry({ id: 'k1', title: 'Old', body }));
    // Does what a real save would: logs the typed title and body, then passes them back through
    // take as the stored entry.
    async function store(document: OpenedDocument) {
      const { title, body } = document.typed();
      sent.push({ title, body });
      document.take({ ...document.entry, title, body });
      return true;
    }
    // Each question uses up one answer. The first import below asks nothing, so cancel goes to the
    // second call and append to the third.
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
    // Typed text has to be stored before the paper replaces it, otherwise it would be lost; hence
    // two writes in this order.
    assert.deepEqual(sent.splice(0), [
      { title: 'Old', body: 'typed' },
      { title: 'New', body: 'Paper' },
    ]);
    assert.equal(await importPaper({ ...paper, mode: 'ask' }, 'kb', document), false);
    assert.ok(await importPaper({ ...paper, mode: 'ask', title: 'Other' }, 'kb', document));
    // Appending keeps the document's own title and ignores Other. The bodies are joined by a blank
    // line.
    assert.deepEqual(sent.splice(0), [{ title: 'New', body: 'Paper\n\nPaper' }]);
    // Without an open document the paper becomes a new entry through the API, and store is not
    // called.
    assert.ok(await importPaper({ ...paper, mode: 'new' }, 'kb', null));
    const created = { action: 'create', target: 'entry', kb: 'kb', parent: '', title: 'New', content: 'Paper' };
    assert.deepEqual(sent, [created]);
  });

  await assert.case('changed-elsewhere', () => {
    const entry = normalizeEntry({ id: 'k1', title: 'Old', body: 'old', contentHash: '1' });
    const document = createOpenedDocument('kb', entry);
    Object.assign(document.form, { title: 'Typed', summary: 'typed' });
    document.body = 'typed';
    // The tags were not touched in the form, so the incoming ones are taken over. The base hash
    // stays 1 because the typed text still builds on that version; only revert moves it to 2.
    document.take({ ...entry, title: 'Renamed', tags: ['new'], contentHash: '2' });
    const { title, tags, summary, body } = document.typed();
    // A new name is newer than one typed here; everything else that was typed stays.
    assert.deepEqual([title, tags, summary, body, document.baseHash], ['Renamed', 'new', 'typed', 'typed', '1']);
    document.revert();
    assert.deepEqual([document.dirty, document.baseHash], [false, '2']);
  });

  await assert.case('shown-text', () => {
    assert.deepEqual(findTextHits('白板和白板', '白板'), [
      { index: 0, length: 2 },
      { index: 3, length: 2 },
    ]);
    // Four matches count: the heading, the link label, the wiki label and the bold text.
    // Addresses, the image, the HTML attribute and the reference definition stay. Lowercasing İ
    // yields two code units, so positions found in a lowercased copy would be off by one here.
    const text =
      '# İ red\n\n[Red](http://red/a) ![red](red.png) [[k_0123456789|red]] <b class="red">**red**</b>\n\n[r]: red';
    const replaced =
      '# İ $&\n\n[$&](http://red/a) ![red](red.png) [[k_0123456789|$&]] <b class="red">**$&**</b>\n\n[r]: red';
    // The replacement is inserted literally; a plain String.replace would expand $& to the matched
    // text.
    assert.deepEqual(replaceTextAll(text, 'RED', '$&'), { text: replaced, count: 4 });
    assert.equal(noteDownloadName(' a/b: c?. '), 'a b c.md');
    // Nothing is left once the dots are stripped, so a default name is used.
    assert.equal(noteDownloadName('...'), 'untitled.md');
    // The first path is decoded and loses its query and fragment. The second decodes to
    // ../keys.json, which would leave the assets folder, and like the last two it has to give no
    // path.
    const paths = ['./assets/a%20b.png?x#y', 'assets/%2e%2e%2Fkeys.json', 'assets/..', 'https://a/assets/b'];
    const found = paths.map((path) => assetPath(path, 'kb', 'k1')?.split('/assets/')[1]);
    assert.deepEqual(found, ['k1/a b.png', undefined, undefined, undefined]);
  });
};
