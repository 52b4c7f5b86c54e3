/*
 * Exercises enrichment and batches through a test kernel, with a scripted model in place of a real
 * one. The tests add entries, run an operation by name and then compare both its report and what
 * the store or the disk holds afterwards. Within a test the order matters, since later steps build
 * on the entries, links and tags that earlier ones left behind.
 */
import { mkdirSync, readdirSync, readFileSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { importingKernel } from '../../../../test/support/knowledge-import.ts';
import { scriptedModel, type Step } from '../../../../test/support/model.ts';
import { withDefaults } from '../../../platform/foundation/config/defaults.ts';
import { NullLogger } from '../../../platform/foundation/log/logger.ts';
import { createLLM } from '../../../platform/llm/client.ts';
import { parseJsonObject } from './proposal.ts';

async function withModel(aside: Step) {
  const model = await scriptedModel([], { aside });
  const llm = createLLM(withDefaults(model.config), new NullLogger());
  return { model, ...(await importingKernel({}, { deps: { llm } })) };
}

// The fenced block wins over the earlier `{x}`; braces and an escaped quote inside a text do not
// end the object; and when the first braces hold no valid JSON, the search does not go on to the
// next pair.
test.each([
  ['See {x}:\n```JSON\n{"a": 1}\n```', { a: 1 }],
  ['Sure: {"a": "} \\" {"} and {"b": 2}', { a: '} " {' }],
  ['{broken} {"a": 1}', null],
])('the reply %j holds %j', (reply, object) => expect(parseJsonObject(reply)).toEqual(object));

test('enrichment proposes, writes only when told, and links only to what it offered', async () => {
  // Filled in later, because the target's id exists only once the entry has been added. The
  // model's callback reads the variable anew at each reply.
  let links: object[] = [];
  const { add, run, store, kernel, kb, model } = await withModel(() =>
    JSON.stringify({ tags: [' new ', 'new', ''], summary: 'Sum', title: 'Better', links }),
  );
  const { id } = await add('Otters', 'otters swim', { tags: ['old'] });
  const to = `${kb}/${(await add('Rivers', 'where otters swim')).id}`;
  // The second target was never offered to the model, so it must be dropped.
  links = [{ to, reason: 'habitat' }, { to: `${kb}/k_invented` }];

  // Without `ops` only tags and summary are asked for, so the title and links in the reply are
  // ignored. The three given tags come down to one.
  expect((await run('enrich', { id })).proposals).toEqual([{ id, title: 'Otters', tags: ['new'], summary: 'Sum' }]);
  expect(store.getMeta(id)).toMatchObject({ tags: ['old'], summary: '' });

  expect(await run('enrich', { id, ops: ['tags', 'title', 'links'], apply: true })).toMatchObject({ applied: 1 });
  expect(store.getMeta(id)).toMatchObject({
    title: 'Better',
    tags: ['old', 'new'],
    links: [{ to, rel: 'related', note: 'habitat' }],
  });
  // Rivers is linked by now and no longer a candidate. The model still names it, which leaves an
  // empty list.
  expect((await run('enrich', { id, ops: ['links'] })).proposals).toMatchObject([{ links: [] }]);
  expect(JSON.stringify(model.asides.at(-1))).not.toContain(to);

  const lone = await add('Lone', 'unrelated');
  // Rivers is pinned by the caller here. In inferred mode a proposal with links writes only those,
  // so the summary stays empty and the link shows up as an edge instead of in the entry.
  await run('enrich', { id: lone.id, ops: ['summary', 'links'], write: 'inferred', candidates: { docs: ['Rivers'] } });
  expect(store.getMeta(lone.id)).toMatchObject({ summary: '', links: [] });
  expect(store.listLlmEdges([lone.id]).get(lone.id)).toHaveLength(1);
  await expect(kernel.enrich({ kb, ops: ['dance'] })).rejects.toThrow('tags|summary|title|links');
  // The user has searched for none of this.
  expect(await kernel.hotQueries(kb, 1)).toEqual([]);
});

// The missing model is noticed inside the work on each entry, so the run still completes and
// reports two failures.
test('without a model each entry fails by itself', async () => {
  const { add, run } = await importingKernel();
  await Promise.all([add('A'), add('B')]);
  expect(await run('enrich')).toMatchObject({ failed: 2, applied: 0 });
});

test('a batch counts what it changed, goes on after a failure, and ends in one removal for a subtree', async () => {
  const { add, run, store } = await importingKernel();
  const folder = await add('Folder', '', { tags: ['t'] });
  await add('Child', '', { tags: ['t/sub'] }, folder.id);
  await add('Outside');
  const batch = async (...ops: object[]) => (await run('batch', { under: 'Folder', ops })).summary;

  // Only Folder has the exact tag `t`; Child has `t/sub` and is skipped. Outside is not under
  // Folder, hence a total of 2.
  expect(await batch({ op: 'tag_remove', tags: 't' })).toEqual({ total: 2, ok: 1, skipped: 1, failed: 0 });
  // Folder cannot move into itself, and that failure also keeps it from being pinned. Child
  // already has this parent, so its move does nothing, but its pin counts.
  expect(await batch({ op: 'move', parent: folder.id }, { op: 'pin' })).toMatchObject({ failed: 1, ok: 1 });
  // Removing Folder takes Child along. When Child's turn comes there is nothing left to change, so
  // it is skipped.
  expect(await batch({ op: 'remove' }, { op: 'tag_add', tags: ['late'] })).toMatchObject({ ok: 1, skipped: 1 });
  expect(store.allEntries()).toMatchObject([{ title: 'Outside', pinned: false }]);
  await expect(batch({ op: 'shred' })).rejects.toThrow('"shred"');
});

test('an export keeps namesakes apart, works on a read-only base, and follows no link out of its folder', async () => {
  const { add, run, kernel, kb, workspace } = await importingKernel();
  await add('Plan', 'first');
  await add('Deep', 'deep', {}, (await add('plan', 'second')).id);
  // Has to follow the adding of entries, since the base refuses changes from here on.
  await kernel.createKb({ id: kb, visibility: 'readonly' });
  const [out, elsewhere] = [join(workspace, 'knowledge-export'), tempDir()];
  mkdirSync(out);
  // The link stands where the export would create the folder for Deep, so that entry is the one
  // failure.
  symlinkSync(elsewhere, join(out, 'plan'));

  expect(await run('batch', { ops: [{ op: 'export' }] })).toMatchObject({
    summary: { ok: 2, failed: 1 },
    exportDir: out,
  });
  const texts = readdirSync(out).flatMap((name) => (name.endsWith('.md') ? readFileSync(join(out, name), 'utf8') : []));
  // The two names differ only in case, yet both bodies must be there. Either order will do, since
  // it depends on the directory listing.
  expect(texts.map((text) => /kb: notes\n---\n+(\w+)/.exec(text)?.[1]).join()).toMatch(/first,second|second,first/);
  expect(readdirSync(elsewhere)).toEqual([]);
  await expect(run('batch', { ops: [{ op: 'pin' }] })).rejects.toThrow('read-only');
});

test('a batch is about the entries that are named beside an empty selection', async () => {
  const { add, run, bodies } = await importingKernel();
  await add('Keep');
  const { id } = await add('Draft');
  // The empty `select` must not widen the choice to the whole base when `ids` names an entry.
  await run('batch', { ids: [id], select: {}, ops: [{ op: 'remove' }] });
  expect(Object.keys(bodies())).toEqual(['Keep']);
});

test('a batch with a condition that nobody knows does not take in the whole base', async () => {
  const { add, run, bodies } = await importingKernel();
  await add('Keep');
  const remove = (filter: object) => run('batch', { filter, ops: [{ op: 'remove' }] });
  await expect(remove({ title: 'draft' })).rejects.toThrow('not understood, so nothing was selected: title');
  // The empty `tags` is a known condition and goes unmentioned; only `month` is reported.
  await expect(remove({ tags: [], month: 'May' })).rejects.toThrow(': month');
  // Here the key is known but the value is not accepted, so the message shows both.
  await expect(remove({ pinned: false })).rejects.toThrow(': pinned: false');
  expect(Object.keys(bodies())).toEqual(['Keep']);
});
