// The subcommands of `kb` that change nothing.
import { join } from 'node:path';
import { humanSize } from '../../../common/human-size.ts';
import { administer } from '../../../features/knowledge/administration.ts';
import { baseLine } from './base-line.ts';
import { type KbCommand, textFlag } from './command.ts';

export const list: KbCommand = async ({ kernel, t, say }) => {
  const bases = await kernel.listKbs();
  if (bases.length === 0) say(t('knowledge.noKbs'));
  for (const base of bases) say(baseLine(base, t));
  return 0;
};

/**
 * Opens the bases one after another to measure them, so a base that fails to open ends the listing
 * after the lines already printed.
 */
export const ls: KbCommand = async ({ kernel, t, say }) => {
  const bases = await kernel.listKbs();
  if (bases.length === 0) say(t('knowledge.noKbs'));
  for (const { id, title } of bases) {
    const { count, bytes } = (await administer(kernel, id)).measure();
    say(t('knowledge.cliLsLine', { id, title, count, size: humanSize(bytes) }));
  }
  return 0;
};

export const find: KbCommand = async ({ kernel, words, t, say }) => {
  // `find NOT` searches for `not`: titles are lowercased to match, ids are compared as they are.
  const kw = words.join(' ').trim().toLowerCase();
  if (!kw) return 'usage';
  const found = (await kernel.listKbs()).filter(({ id, title }) => title.toLowerCase().includes(kw) || id.includes(kw));
  for (const { id, title } of found) say(t('knowledge.cliFindLine', { id, title, dir: join(kernel.root, id) }));
  if (found.length > 0) return 0;
  say(t('knowledge.cliFindNone', { kw }));
  return 1;
};

/**
 * Either an id or a path will do. A bare `--path` holds true, which `textFlag` turns into an empty
 * string, so without an id it counts as missing.
 */
export const get: KbCommand = async ({ kernel, words: [kb, id = ''], flags, t, say }) => {
  const path = textFlag(flags, 'path');
  if (!kb || !(id || path)) return 'usage';
  const found = (await administer(kernel, kb)).entryFiles({ id, path });
  for (const file of found) say(`# ${file.id} · ${file.path}\n${file.text}`);
  if (found.length > 0) return 0;
  say(t('knowledge.cliGetNone', { ref: path || id }));
  return 1;
};

/**
 * The summary is printed even when all is well. Exit code 2 reports a damaged base, apart from the
 * 1 that `find` and `get` give for no match.
 */
export const check: KbCommand = async ({ kernel, words: [kb], t, say }) => {
  if (!kb) return 'usage';
  const { ok, integrity, orphanBlobs, missingBlobs, badParents } = (await administer(kernel, kb)).check();
  const counts = { orphans: orphanBlobs.length, missing: missingBlobs.length, parents: badParents.length };
  say(t('knowledge.cliCheckSummary', { id: kb, integrity: integrity.join('; '), ...counts }));
  for (const path of orphanBlobs) say(t('knowledge.cliCheckOrphan', { path }));
  for (const { entryId: id, name, blob } of missingBlobs) say(t('knowledge.cliCheckMissing', { id, name, blob }));
  for (const { kind, id, parentId: parent } of badParents) say(t('knowledge.cliCheckParent', { kind, id, parent }));
  return ok ? 0 : 2;
};

export const plugins: KbCommand = async ({ kernel, t, say }) => {
  const { enabled, allow, scanned, loaded } = kernel.plugins();
  const dir = join(kernel.root, 'plugins');
  // An empty allow list is shown as `*`.
  say(t('knowledge.cliPlugins', { enabled: enabled ? 'on' : 'off', allow: allow.join(', ') || '*', dir }));
  if (scanned.length === 0) say(t('knowledge.cliPluginsNone'));
  for (const name of scanned) {
    // One plugin may have several rows, joined by semicolons below. A row that is not ok is an
    // error unless it was skipped, and a scanned plugin without rows reads `not loaded`.
    const rows = loaded
      .filter((row) => row.name === name)
      .map((row) => (row.ok ? `${row.kind}:${row.type} ok` : row.skipped ? 'skipped' : `error: ${row.error}`));
    say(`- ${name}: ${enabled ? rows.join('; ') || 'not loaded' : 'disabled'}`);
  }
  return 0;
};
