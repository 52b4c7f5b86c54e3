/*
 * Runs whole kernels on test bases to check the background work behind attachments and indexes.
 * The first three tests put a file under a base's `assets` folder and report it with
 * `noteAssetWritten`; the others reopen a base or call `reindex`. Extraction and indexing may go
 * on after such a call returns, so a test awaits `flushIndex` or polls before it looks at their
 * outcome.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import JSZip from 'jszip';
import { expect, test } from 'vitest';
import { writeTree } from '../../../../test/support/home.ts';
import { bareKernel, testKernel } from '../../../../test/support/knowledge.ts';
import { QUEUED_BODY_EN } from '../../../common/knowledge/queued-text.ts';
import { NullLogger } from '../../../platform/foundation/log/logger.ts';
import { createLLM } from '../../../platform/llm/client.ts';
import type { CommandResult } from '../extractors/run-command.ts';

/**
 * The zip holds a single slide part, with no presentation part or relationships, so its text has
 * to be found from that part alone.
 */
function slides(text: string): Promise<Uint8Array> {
  const slide = `<p:sld><p:cSld><p:spTree><p:sp><p:txBody><a:p><a:r><a:t>${text}</a:t></a:r></a:p></p:txBody></p:sp></p:spTree></p:cSld></p:sld>`;
  return new JSZip().file('ppt/slides/slide1.xml', slide).generateAsync({ type: 'uint8array' });
}

test('a file that is saved to an attachment’s address is stored, extracted once, and found', async () => {
  const { kernel, kb, add, root } = await testKernel();
  const { id } = await add('Deck', '', { blank: 'pptx' });
  // The attachment goes by the entry's title, with the colon turned into an underscore. A save to
  // the old name, Deck.pptx, must therefore still arrive as Plan_ 2027.pptx.
  await kernel.updateEntry(kb, id, { title: 'Plan: 2027' });
  const bytes = await slides('Breakwater budget');
  function save(path: string) {
    writeTree(root, { [path]: bytes });
    return kernel.noteAssetWritten(join(root, path));
  }

  expect(await save(`${kb}/assets/${id}/Deck.pptx`)).toMatchObject({ extract: { name: 'Plan_ 2027.pptx' } });
  await kernel.flushIndex(kb);
  expect((await kernel.search({ query: 'breakwater' })).hits).toMatchObject([{ id, attachments: ['Plan_ 2027.pptx'] }]);
  expect(existsSync(join(root, kb, 'assets'))).toBe(false);
  // The same bytes are already stored, so this save gives null and no second extraction. A path
  // one folder deeper is not an attachment's address and gives null as well.
  expect(await save(`${kb}/assets/${id}/Plan_ 2027.pptx`)).toBeNull();
  expect(await save(`${kb}/assets/${id}/deeper/Deck.pptx`)).toBeNull();
});

test('an Office file that is attached to a note leaves the note’s text alone', async () => {
  const { kernel, kb, add, root } = await testKernel();
  const { id } = await add('Minutes', 'In my own words.');
  const path = `${kb}/assets/${id}/Deck.pptx`;
  writeTree(root, { [path]: await slides('Breakwater budget') });
  await kernel.noteAssetWritten(join(root, path));
  await kernel.flushIndex(kb);
  expect(await kernel.getEntry(kb, { id })).toMatchObject({ body: 'In my own words.', attachments: ['Deck.pptx'] });
});

test('a file that is saved again during its extraction is not put back to the earlier content', async () => {
  const conversions: PromiseWithResolvers<CommandResult>[] = [];
  // Each call appends a deferred result and returns its promise, so the array's length counts the
  // conversions started, and the test decides when each one ends.
  const runCommand = () => (conversions[conversions.length] = Promise.withResolvers()).promise;
  const { kernel, kb, add, root } = await testKernel({ deps: { runCommand } });
  const { id } = await add('Memo', '', { blank: 'docx' });
  const path = `${kb}/assets/${id}/Memo.docx`;
  for (const content of ['first', 'second']) {
    await kernel.noteAssetWritten(join(writeTree(root, { [path]: content }), path));
    // In the second round the first conversion is still held, so the count has to stay at 1: the
    // new save waits for its turn.
    await expect.poll(() => conversions.length).toBe(1);
  }
  conversions[0]?.resolve({ ok: true, stdout: 'first', error: '' });
  await expect.poll(() => conversions.length).toBe(2);
  // The first conversion has ended by now. Had its end written back the file it began with, this
  // would read "first".
  expect(readFileSync((await kernel.getEntry(kb, { id }))?.assets[0]?.path ?? '', 'utf8')).toBe('second');
  conversions[1]?.resolve({ ok: true, stdout: 'second', error: '' });
});

test('opening a base takes in left-over files; waiting text is left to a kernel with a model', async () => {
  const { kernel, kb, add, root, dataRoot, config } = await testKernel();
  const { id } = await add('mémo', QUEUED_BODY_EN, { format: 'txt', source: '/memo.txt' });
  (await kernel.requireRuntime(kb)).store.putAsset(id, 'mémo.txt', 'old');
  await kernel.close();
  // NFD writes the é as an e and a combining accent, so this name differs from the stored one in
  // its characters though it looks the same. It must replace that asset, not join it.
  writeTree(root, { [`${kb}/assets/${id}/${'mémo.txt'.normalize('NFD')}`]: '# The plan\n\nDredging starts.' });

  async function reopened(deps = {}) {
    const next = bareKernel({ dataRoot, deps }).kernel;
    await next.flushIndex(kb);
    // The kernel is closed even if reading fails, because the next one opens the same data root.
    return next.getEntry(kb, { id }).finally(next.close);
  }
  const waiting = await reopened();
  expect([waiting?.body, readFileSync(waiting?.assets[0]?.path ?? '', 'utf8')]).toEqual([
    QUEUED_BODY_EN,
    '# The plan\n\nDredging starts.',
  ]);
  // With a model the placeholder gives way to the file's text, whose heading becomes the title.
  const finished = await reopened({ llm: createLLM(config, new NullLogger()) });
  expect(finished).toMatchObject({ title: 'The plan', body: 'Dredging starts.' });
});

test('a rebuild reports each retriever, and one that fails is an error and not the earlier result', async () => {
  const { kernel, kb, add } = await testKernel();
  await add('Tides', 'High water at noon.');
  await add('Folder', '', { modality: 'folder' });
  // Two entries exist, but `isIndexable` leaves out the folder, so both counts are 1.
  expect(await kernel.reindex(kb)).toEqual({ bm25: { entries: 1, chunks: 1 }, related: { queued: 1 } });
  await kernel.flushIndex(kb);

  // Parsing "{" throws outside the `catch` around each retriever, so the whole rebuild rejects.
  // `runReindexNow` records its promise before it settles, which is how `reindex` tells this
  // failure from the earlier success.
  (await kernel.requireRuntime(kb)).store.counts = () => JSON.parse('{');
  await expect(kernel.reindex(kb)).rejects.toThrow('JSON');
});

test('recognition leaves a PDF with text alone, and says that a read-only base cannot have any', async () => {
  const { kernel, kb, add } = await testKernel();
  const { id } = await add('Scan', 'Typed by hand.');
  (await kernel.requireRuntime(kb)).store.putAsset(id, 'scan.pdf', '%PDF');
  const skipped = { attempted: 0, skipped: 1, skippedReasons: { body: 1, unavailable: 0 } };
  // Only one PDF was asked for, so the indexes are not rebuilt and `ocr` is the sole key.
  expect(await kernel.reindex(kb, { ocr: true, id })).toEqual({ ocr: expect.objectContaining(skipped) });

  await kernel.createKb({ id: kb, visibility: 'readonly' });
  // A read-only base selects no PDFs, so the shortcut for one file does not apply and the full
  // rebuild runs too.
  const result = await kernel.reindex(kb, { ocr: true, id });
  expect(result).toMatchObject({ bm25: { entries: 1 }, ocr: { skippedReasons: { body: 0, unavailable: 1 } } });
});
