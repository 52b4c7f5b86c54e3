/*
 * Creates, changes, removes and moves entries. Creating and updating share one translation from
 * the tool's argument names to the kernel's fields, and all but removal share one way to say where
 * the entry now stands. Mandatory arguments are read through `need` before the kernel is called,
 * so a call that lacks one changes nothing.
 */
import type { EntryMeta } from '../../../common/knowledge/entry.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { EntryChange } from '../kernel-api.ts';
import { type Handler, tagsArgument } from './call.ts';
import type { KnowledgeArgs } from './parameters.ts';

/**
 * Arguments that reach the kernel under their own name and unchanged. A field that is renamed or
 * converted belongs in `entryInput` instead.
 */
const ENTRY_FIELDS = [
  'title',
  'links',
  'modality',
  'source',
  'summary',
  'official',
  'previewStyle',
  'pinned',
  'embedded',
  'icon',
  'color',
  'dismissLinks',
  'undismissLinks',
  'inferredLinks',
] as const;

/** Only what the call gives, as an update leaves the other fields alone. */
function entryInput(args: KnowledgeArgs): EntryChange {
  // `content` becomes `body`, and tags given as one text become a list.
  const fields = [
    ...ENTRY_FIELDS.map((name) => [name, args[name]]),
    ['body', args.content],
    ['tags', tagsArgument(args)],
  ];
  // Only undefined is left out. An empty string, false or null is a value that was given, and goes
  // through to the kernel.
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined));
}

/** The placeholders of a line that says which entry stands where. */
function placed(kb: string, { id, title, path }: EntryMeta, t: Translate) {
  // The path "a/b/c" gives the parent "a/b". A path without a slash gives index -1, which is
  // raised to 0, so the parent is empty and the entry is said to be at the root.
  const parentPath = path.slice(0, Math.max(0, path.lastIndexOf('/')));
  const where = parentPath ? t('knowledge.underParent', { path: parentPath }) : t('knowledge.atRoot');
  return { ref: `${kb}/${id}`, title, where };
}

export const createEntry: Handler = async ({ args, api, t, need }) => {
  const [kb, title] = [need('kb'), need('title')];
  // `title` comes after the spread so that the trimmed text from `need` replaces the raw argument.
  const entry = await api.addEntry(
    kb,
    { ...entryInput(args), title, id: args.id, blank: args.blank },
    { parentId: args.parent },
  );
  return { data: { kb, entry }, text: t('knowledge.entryCreated', placed(kb, entry, t)) };
};

export const updateEntry: Handler = async ({ args, api, t, need }) => {
  const kb = need('kb');
  // Nothing has checked this argument, so only a real true counts, and a text such as "true" does
  // not.
  const forceSnapshot = args.forceSnapshot === true;
  const { entry, changed } = await api.updateEntry(kb, need('id'), entryInput(args), { forceSnapshot });
  const text = t(changed ? 'knowledge.entryUpdated' : 'knowledge.entryUnchanged', placed(kb, entry, t));
  return { data: { kb, entry, changed }, text };
};

export const removeEntry: Handler = async ({ args, api, t, need }) => {
  const kb = need('kb');
  // Exactly the test by which the call was found to need approval.
  const removal = await api.removeEntry(kb, need('id'), { hard: args.hard === true });
  const vars = { ref: `${kb}/${removal.id}`, count: removal.removed.length };
  return {
    data: { kb, ...removal },
    text: t(removal.trashed ? 'knowledge.entryTrashed' : 'knowledge.entryDeleted', vars),
  };
};

export const moveEntry: Handler = async ({ args: { parent, before, after, position }, api, t, need }) => {
  const [kb, id] = [need('kb'), need('id')];
  // An empty `parent` and a position of 0 are valid destinations here, so both are compared with
  // undefined, while an empty `before` or `after` counts as not given.
  if (parent === undefined && !before && !after && position === undefined) {
    throw new Error(t('knowledge.paramRequired', { param: 'parent' }));
  }
  const moved = await api.moveEntry(kb, id, { parentId: parent, before, after, position });
  return { data: { kb, ...moved }, text: t('knowledge.entryMoved', placed(kb, moved.entry, t)) };
};
