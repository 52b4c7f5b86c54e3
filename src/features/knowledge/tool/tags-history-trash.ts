/*
 * Turns calls on tags, revision history and trashed entries into API calls and readable answers.
 * Each handler takes its required arguments through need, passes them to one group of the API and
 * returns two views of the result: data for programs and text for a reader. The handlers share no
 * state. The satisfies clauses check them against Handler while keeping the exact keys of each
 * table.
 */
import { preview } from '../../../common/shorten.ts';
import { type Handler, lines } from './call.ts';

export const tags = {
  list: async ({ api, t, need }) => {
    const kb = need('kb');
    const all = await api.tags.list(kb);
    // The description is joined with &&, so an empty one adds neither dash nor text to the row.
    const rows = all.map(
      ({ name, count, description }) => `- ${name} (${count})${description && ` — ${preview(description, 60)}`}`,
    );
    return { data: { kb, tags: all }, text: lines(rows) || t('knowledge.noTags') };
  },

  save: async ({ args: { to: newName, icon, color, description, aliases }, api, t, need }) => {
    const [kb, name] = [need('kb'), need('name')];
    // A new name turns the save into a rename. Icon, color, description and aliases go to the API
    // only without one.
    if (!newName) {
      const tag = await api.tags.upsert(kb, { name, icon, color, description, aliases });
      return { data: { kb, tag }, text: t('knowledge.tagSaved', { name: tag.name }) };
    }
    const renamed = await api.tags.rename(kb, name, newName);
    // The names in the message are those the API reports, not the arguments, and merged decides
    // which message is used.
    const { from, to, affected: count, merged } = renamed;
    return {
      data: { kb, ...renamed },
      text: t(merged ? 'knowledge.tagMerged' : 'knowledge.tagRenamed', { from, to, count }),
    };
  },

  remove: async ({ args, api, t, need }) => {
    const kb = need('kb');
    // Only a literal true strips; a string such as "true" counts as false.
    const { name, affected } = await api.tags.remove(kb, need('name'), { strip: args.strip === true });
    return { data: { kb, name, affected }, text: t('knowledge.tagRemoved', { name, count: affected }) };
  },
} satisfies Record<string, Handler>;

export const history = {
  list: async ({ api, t, need }) => {
    const [kb, id] = [need('kb'), need('id')];
    const revisions = await api.history.list(kb, id);
    const rows = revisions.map(({ ts, size }) => `- ${ts} (${size} B)`);
    return { data: { kb, id, revisions }, text: lines(rows) || t('knowledge.noHistory') };
  },

  get: async ({ args, api, t, need }) => {
    const [kb, id] = [need('kb'), need('id')];
    const revision = await api.history.get(kb, id, need('ts'), { diff: args.diff });
    // A revision that carries a diff is shown as its counts and changes, otherwise as its full
    // body.
    const { diff, body } = revision;
    const text = diff
      ? `${t('knowledge.diffHeader', { added: diff.added, removed: diff.removed })}\n${diff.text}`
      : body;
    return { data: { kb, id, ...revision }, text };
  },

  label: async ({ args, api, t, need }) => {
    const kb = need('kb');
    const { id, ts, label } = await api.history.label(kb, need('id'), need('ts'), args.label);
    // An empty label is shown as a dash.
    return { data: { kb, id, ts, label }, text: t('knowledge.labeledRevision', { ts, label: label || '-' }) };
  },

  restore: async ({ api, t, need }) => {
    const [kb, id, ts] = [need('kb'), need('id'), need('ts')];
    const { entry } = await api.history.restore(kb, id, ts);
    return { data: { kb, entry }, text: t('knowledge.restoredRevision', { ref: `${kb}/${id}`, ts }) };
  },
} satisfies Record<string, Handler>;

export const trash = {
  list: async ({ api, t, need }) => {
    const kb = need('kb');
    const items = await api.trash.list(kb);
    const rows = items.map(({ key, title, path, trashedAt }) => `- ${key} ${title} (${path}) ${trashedAt}`);
    return { data: { kb, items }, text: lines(rows) || t('knowledge.trashEmpty') };
  },

  restore: async ({ api, t, need }) => {
    const kb = need('kb');
    // The caller knows only the trash key, so the reference is built from the id of the restored
    // entry.
    const { entry, path } = await api.trash.restore(kb, need('key'));
    return { data: { kb, entry }, text: t('knowledge.restoredTrash', { ref: `${kb}/${entry.id}`, path }) };
  },

  purge: async ({ args, api, t, need }) => {
    const kb = need('kb');
    // Unlike in restore, the key is optional and goes to the API as given, even when undefined.
    const { purged } = await api.trash.purge(kb, args.key);
    return { data: { kb, purged }, text: t('knowledge.purged', { count: purged }) };
  },
} satisfies Record<string, Handler>;
