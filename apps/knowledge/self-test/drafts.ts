/*
 * Checks how unsaved drafts are stored, read back, merged and sorted out. An in-memory storage
 * outlives the draft stores created on it, so a fresh store shows what a later page would find.
 * The first case is one long sequence: each write takes the record returned by the one before, and
 * the log of keepalive writes shows which keys were touched.
 */
import type { AppStorage } from '../../../web/services/storage.ts';
import { officeDraftRel } from '../drafts/draft-file.ts';
import { type NoteDraft, readRecord } from '../drafts/draft-record.ts';
import { createDraftStore } from '../drafts/draft-store.ts';
import { splitDraftOrphans } from '../drafts/worth-keeping.ts';
import type { Suite } from './suite.ts';

function createMemory() {
  const values = new Map<string, unknown>();
  const written: string[] = [];
  const storage: AppStorage = {
    // A stored null also gives the fallback, because ?? treats it like a missing key.
    get: async (key, fallback = null) => values.get(key) ?? fallback,
    async set(key, value, options) {
      // The copy keeps later changes to the draft object from altering what counts as stored.
      values.set(key, structuredClone(value));
      if (options?.keepalive) written.push(key);
    },
    async remove(key) {
      values.delete(key);
    },
  };
  // Each call to drafts builds a new store over the same values, with no memory of earlier calls.
  return { values, written, drafts: () => createDraftStore({ storage, fileUrl: (path) => path }) };
}

export const noteDraft = (fields: Partial<NoteDraft>): NoteDraft => ({
  id: 'k1',
  type: 'note',
  state: 'edit',
  baseHash: 'h',
  title: '',
  body: 'text',
  updatedAt: 0,
  ...fields,
});

export const selfTestDrafts: Suite = async ({ assert }) => {
  await assert.case('drafts', async () => {
    const { values, written, drafts } = createMemory();
    const store = drafts();
    assert.equal(await store.read('kb', 'k1'), null);
    // 12 characters times 9000 make 108,000, far more than a small tail may hold.
    const long = 'a long text '.repeat(9000);
    const first = await store.write('kb', noteDraft({ body: long }), null);
    assert.deepEqual(await drafts().read('kb', 'k1'), first);

    // What is typed last is small, however long the text is.
    const last = noteDraft({ body: `${long.slice(0, 500)}X${long.slice(510)}`, title: 'New' });
    const hidden = await store.write('kb', noteDraft({ body: `${long}typed` }), first, { keepalive: true });
    // A page that was only hidden goes on from what is stored.
    assert.deepEqual(hidden, values.get('kb.draft.k1'));
    await store.write('kb', last, hidden, { keepalive: true });
    // Both keepalive writes touch only the tail key; the full record is not sent again.
    assert.deepEqual(written.splice(0), ['kb.draftTail.k1', 'kb.draftTail.k1']);
    assert.ok(JSON.stringify(values.get('kb.draftTail.k1')).length < 300);
    // A fresh store has to combine the full record with the tail to get the last body back.
    const whole = await drafts().read('kb', 'k1');
    assert.deepEqual([whole?.title, whole?.type === 'note' && whole.body === last.body], ['New', true]);

    await store.write('kb', noteDraft({ id: 'k2' }), null, { keepalive: true });
    // A draft with no earlier record has no base for a tail, so it is written whole and its id is
    // listed.
    assert.deepEqual(written, ['kb.draft.k2', 'kb.draftIds']);
    assert.deepEqual(
      (await drafts().readAll('kb')).map(({ id }) => id),
      ['k1', 'k2'],
    );
    // The updatedAt differs from the stored draft, so this removal must leave it in place; the one
    // with the current record then succeeds.
    await store.remove('kb', { ...last, updatedAt: -1 });
    const current = await store.read('kb', 'k1');
    if (current) await store.remove('kb', current);
    assert.ok(current && !(await store.read('kb', 'k1')));

    const copies = { w1: { body: 'old', updatedAt: 5 }, w2: { body: 'newer', updatedAt: 20, windowId: 'w' } };
    // The copy in w2 at 20 is newer than the record's own 10 and the 5 in w1, so its body and time
    // win. The old kind edit is read as a note in state edit.
    const older = readRecord({ id: 'k', kind: 'edit', body: 'own', updatedAt: 10, windowId: 'x', others: copies });
    assert.deepEqual(older, { id: 'k', body: 'newer', updatedAt: 20, others: copies, type: 'note', state: 'edit' });
    assert.equal(readRecord({ id: 'k', kind: 'canvas', body: '' })?.state, 'new');

    const records = [
      noteDraft({}),
      noteDraft({ id: 'gone' }),
      noteDraft({ state: 'new' }),
      noteDraft({ body: ' ', state: 'new' }),
    ];
    // Three records have the id k1, yet just one is live, so an existing entry alone is not
    // enough. The counts add up to four: the blank draft is not dropped here.
    const { live, orphans } = splitDraftOrphans(records, ({ id }) => id === 'k1');
    assert.deepEqual([live.length, orphans.length], [1, 3]);
    // The slash in the base name becomes an underscore so that it adds no folder, and the
    // extension is lowercased.
    assert.equal(officeDraftRel('a/b', 'k1', 'x.DOCX').split('/').at(-1), 'a_b.k1.docx');
  });
};
