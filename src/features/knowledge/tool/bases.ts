/*
 * These handlers list, measure, save, remove and reindex whole bases, each by one call to the
 * kernel followed by a short text made from its answer. They hold no state, so the order of calls
 * does not matter to them. The same save handler serves both creating and updating, and all but
 * listing and creating demand `kb` through `need`, which throws before the kernel is reached.
 */
import { asText } from '../../../common/json.ts';
import { baseLineVars } from '../../../common/knowledge/base.ts';
import { preview } from '../../../common/shorten.ts';
import { type Handler, lines, tagsArgument } from './call.ts';
import type { KnowledgeArgs } from './parameters.ts';

export const listBases: Handler = async ({ args, api, t }) => {
  const kbs = await api.listKbs({ id: args.kb });
  return {
    data: { kbs },
    text: lines(kbs.map((kb) => t('knowledge.kbLine', baseLineVars(kb)))) || t('knowledge.noKbs'),
  };
};

export const baseStats: Handler = async ({ args: { scope, queue_only: queueOnly }, api, t, need }) => {
  const { entryId, under } = scope ?? {};
  // Only one of the two limits is passed on: with both `entryId` and `under` in the scope, the
  // entry wins and `under` is dropped.
  const only = entryId ? { entryId: asText(entryId) } : { under: asText(under) };
  const data = await api.stats(need('kb'), { scope: only, queueOnly });
  // The kernel's answer has a form without `kb`, which holds nothing for the lines below. It is
  // handed on as data with an empty text.
  if (!('kb' in data)) return { data, text: '' };
  const { kb, store, index } = data;
  const text = lines(
    t('knowledge.kbLine', baseLineVars(kb)),
    preview(kb.description, 200),
    t('knowledge.statsLine', { tags: store.tags.length, trash: store.trash, pinned: store.pinned }),
    index.map(({ type, chunks }) => `${type}: ${chunks ?? '-'} chunks`).join('; '),
  );
  return { data, text };
};

/** Undefined leaves the base's source as it is, and null unbinds it. */
function sourceOf({ dir, glob, source }: KnowledgeArgs): unknown {
  // `dir` outranks `source`, which counts only when `dir` is absent altogether.
  if (dir === undefined) return source;
  return asText(dir).trim() ? { dir: dir.trim(), glob: glob?.trim() || '**/*' } : null;
}

/** A new base always gets a generated id. */
export const saveBase: Handler = async ({ args, api, t, need }) => {
  const { title, description, visibility, providers, previewStyle, officialIssuer } = args;
  const settings = { title, description, visibility, providers, previewStyle, officialIssuer };
  // Only an update names its base, and must. On create a given `kb` or `id` is ignored.
  const id = args.action === 'update' ? need('kb') : undefined;
  const data = await api.createKb({ id, ...settings, tags: tagsArgument(args), source: sourceOf(args) });
  return {
    data,
    text: t(data.created ? 'knowledge.kbCreated' : 'knowledge.kbUpdated', { id: data.kb.id, title: data.kb.title }),
  };
};

export const removeBase: Handler = async ({ api, t, need }) => {
  const data = await api.removeKb(need('kb'));
  return { data, text: t('knowledge.kbRemoved', { id: data.removed }) };
};

export const reindexBase: Handler = async ({ args: { stop, full, extractSheets, ocr, id }, api, t, need }) => {
  const kb = need('kb');
  // `stop` goes first and excludes the rest: nothing is reindexed, and `full`, `ocr` and the other
  // options are not looked at.
  if (stop) return { data: { kb, stopped: await api.cancelRelated(kb) }, text: t('knowledge.relatedStopped', { kb }) };
  const result = await api.reindex(kb, { full, extractSheets, ocr, id });
  return { data: { kb, result }, text: t('knowledge.reindexed', { kb, detail: JSON.stringify(result) }) };
};
