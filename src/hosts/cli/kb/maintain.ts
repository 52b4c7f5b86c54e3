// The subcommands of `kb` that write.
import { join } from 'node:path';
import { humanSize } from '../../../common/human-size.ts';
import { asRecord, asText } from '../../../common/json.ts';
import { administer, importKb } from '../../../features/knowledge/administration.ts';
import type { KnowledgeKernel } from '../../../features/knowledge/kernel.ts';
import { type KbCommand, textFlag } from './command.ts';

/** The kernel lets one retriever fail alone; a script that runs this command must hear of it. */
async function rebuild(kernel: KnowledgeKernel, kb: string) {
  // The result holds one outcome for each retriever type, and the first that carries an error
  // fails the whole command.
  const result = await kernel.reindex(kb);
  for (const [type, outcome] of Object.entries(result)) {
    if (outcome && 'error' in outcome) throw new Error(`${type}: ${outcome.error}`);
  }
  // Related entries are found in the background, which would end with the command.
  await kernel.flushIndex(kb);
  return result;
}

export const exportBase: KbCommand = async ({ kernel, words: [id], flags, resolvePath, t, say }) => {
  if (!id) return 'usage';
  // Without `--out`, base `notes` goes to `knowledge-export/notes` under the workspace root, since
  // `resolvePath` starts from there.
  const out = resolvePath(textFlag(flags, 'out') || join('knowledge-export', id));
  const { path, files } = (await administer(kernel, id)).export(out, flags.get('zip') === true);
  say(t('knowledge.cliExported', { id, path, files }));
  return 0;
};

export const importBase: KbCommand = async ({ kernel, withKernel, words: [src], flags, resolvePath, t, say }) => {
  if (!src) return 'usage';
  // This has to come before the close and the import, so that a disabled feature leaves the files
  // alone.
  if (!kernel.enabled) throw new Error(t('knowledge.disabled'));
  // It may have the very base open that is about to be replaced.
  await kernel.close();
  const { id, files } = importKb({
    root: kernel.root,
    src: resolvePath(src),
    id: asText(flags.get('id')),
    title: asText(flags.get('title')),
    force: flags.get('force') === true,
    t,
  });
  // The kernel passed in is closed by now, so the rebuild needs a fresh one. The surrounding
  // `withKernel` still closes the first one again when this handler ends, so `close` has to bear a
  // second call.
  const rebuilt = await withKernel((fresh) => rebuild(fresh, id));
  // A result without a count of entries for `bm25` is shown as a dash.
  say(t('knowledge.cliImported', { id, files, entries: asText(asRecord(rebuilt.bm25).entries) || '-' }));
  return 0;
};

export const backup: KbCommand = async ({ kernel, words: [id, out], resolvePath, t, say }) => {
  // Unlike an export, a backup has no default target: both words are required.
  if (!id || !out) return 'usage';
  const { path, bytes, blobs } = (await administer(kernel, id)).backup(resolvePath(out));
  say(t('knowledge.cliBackedUp', { id, path, size: humanSize(bytes), blobs }));
  return 0;
};

export const reindex: KbCommand = async ({ kernel, words: [kb], t, say }) => {
  if (!kb) return 'usage';
  // `rebuild` throws if a retriever failed, so this line is printed only after a full success.
  say(t('knowledge.reindexed', { kb, detail: JSON.stringify(await rebuild(kernel, kb)) }));
  return 0;
};

export const normalizeTitles: KbCommand = async ({ kernel, words: [kb], flags, t, say }) => {
  if (!kb) return 'usage';
  const repairs = (await administer(kernel, kb)).titleRepairs();
  // The planned repairs are listed on every run, with or without `--apply`.
  for (const { id, kind, oldTitle, h1 } of repairs)
    say(t('knowledge.cliNormalizeTitlesLine', { kb, id, kind, oldTitle, h1 }));
  const a = repairs.filter(({ kind }) => kind === 'A').length;
  // Whatever is not of kind A counts as B: five repairs with two of kind A give a = 2 and b = 3.
  say(t('knowledge.cliNormalizeTitlesSummary', { a, b: repairs.length - a }));
  // Without `--apply` this is a dry run, which ends here before anything is written.
  if (flags.get('apply') !== true) return 0;

  // Only kind B changes the stored title, which becomes `h1`; the other kind rewrites the body
  // alone. Updates run one after another, so a failure leaves the earlier ones in place.
  for (const { id, kind, h1, body } of repairs)
    await kernel.updateEntry(kb, id, kind === 'B' ? { title: h1, body } : { body });
  // Closing the kernel drops the index jobs that are still waiting.
  await kernel.flushIndex(kb);
  say(t('knowledge.cliNormalizeTitlesApplied', { n: repairs.length }));
  return 0;
};
