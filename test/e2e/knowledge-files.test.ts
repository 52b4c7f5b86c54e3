/*
 * Imports a folder of documents into a knowledge base and puts it through what can happen to a
 * synced drive. Each file is first searched for by its known words; then the folder vanishes,
 * comes back empty and finally returns with changed files, while entries are edited in between.
 * The entry ids, tags and rewritten bodies noted along the way are compared at the end.
 */
import { appendFileSync, mkdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../support/home.ts';
import { writeKnownFiles } from '../support/knowledge-files.ts';
import { importingKernel } from '../support/knowledge-import.ts';
import { needs } from '../support/needs.ts';

test('a followed folder of real files is found by its words, and survives being away while its entries are edited', async (context) => {
  needs(context, 'soffice', 'pandoc', 'poppler');
  const { kernel, kb, store, workspace, run } = await importingKernel();
  const drive = join(workspace, 'drive');
  mkdirSync(drive);
  const files = await writeKnownFiles(drive);
  await kernel.createKb({ id: kb, source: { dir: drive } });
  await run('sync');

  const entryOf = (name: string) => store.allEntries().find(({ attachments }) => attachments.includes(name));
  for (const { name, title, phrase, date, number } of files) {
    expect(entryOf(name), name).toMatchObject({ title });
    for (const query of [title, phrase, date, number]) {
      const { hits } = await kernel.search({ kb, query });
      expect(hits.map((hit) => hit.id, `${name}: ${query}`)).toContain(entryOf(name)?.id);
    }
  }

  // Every third entry is tagged and every fourth rewritten, in part while the drive is away.
  const edited = files.flatMap(({ name }, at) =>
    at % 4 === 0 ? [{ id: entryOf(name)?.id ?? '', name, body: `Mine: ${name}` }] : [],
  );
  const tagged = files.flatMap(({ name }, at) => (at % 3 === 0 ? [entryOf(name)?.id ?? ''] : []));
  // `splice` takes the edits out of `edited`, so a second call goes on where the first stopped;
  // that is why `rewritten` is copied beforehand. With three edits, the count 1.5 is cut to 1, and
  // the later call does the other two.
  const edit = async (count: number) => {
    for (const { id, body } of edited.splice(0, count)) await kernel.updateEntry(kb, id, { body });
  };
  const ids = store.allEntries().map(({ id }) => id);
  const rewritten = [...edited];
  await edit(edited.length / 2);
  for (const id of tagged) await kernel.updateEntry(kb, id, { tags: ['kept'] });

  // The first sync finds no folder at all, the second an empty one. Neither may be taken as the
  // deletion of the files.
  const away = join(tempDir(), 'drive');
  renameSync(drive, away);
  await run('sync');
  mkdirSync(drive);
  await run('sync');
  await edit(edited.length);
  // Every second file changes, which includes each rewritten one, as multiples of 4 are even.
  for (const { name } of files.filter((_, at) => at % 2 === 0)) appendFileSync(join(away, name), ' ');
  renameSync(away, drive);
  await run('sync');

  expect(
    store
      .allEntries()
      .map(({ id }) => id)
      .sort(),
  ).toEqual(ids.sort());
  for (const id of tagged) expect(store.getMeta(id)?.tags).toEqual(['kept']);
  for (const { id, name, body } of rewritten) {
    // Since the file has changed as well, the user's text may be the current body or an earlier
    // revision; it must not be lost.
    const texts = [store.getEntry(id)?.body, ...store.listHistory(id).map(({ ts }) => store.getRevision(id, ts).body)];
    expect(texts, name).toContain(body);
  }
}, 600_000);
