/*
 * Answers the reading calls on entries: a level or more of the tree, a flat page of matches, or
 * one entry in full. Listing picks between tree and flat page by the arguments given, and both
 * report how many entries are left unlisted. Reading one entry fetches it first, because its id is
 * needed for the children and ancestors, and then fits the text to a fixed length while the data
 * stays whole.
 */
import { indexBody } from '../../../common/board/marker.ts';
import { asTexts, isOneOf } from '../../../common/json.ts';
import type { EntryDetail, TreeNode, TreeRoot } from '../../../common/knowledge/records.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { chunkMarkdown } from '../text/chunk.ts';
import { type Handler, lines, tagSuffix } from './call.ts';

/** So that one long document cannot fill the model's context. Apps get the whole. */
export const GET_ENTRY_TEXT_MAX = 16_000;
/**
 * Ids beyond this number are dropped without a message.
 */
const MAX_TREE_IDS = 500;
/**
 * Bounds only the line of children in the text of an entry; the line still gives the full count,
 * and the data holds all children that were fetched.
 */
const LISTED_CHILDREN = 20;

/**
 * Makes one line for each node, parents before their children, and indents each level by two more
 * spaces.
 */
function fmtTree(nodes: TreeNode[], t: Translate, indent = ''): string[] {
  return nodes.flatMap((node) => {
    const { id, title, modality, childCount, children } = node;
    const marks = 'tags' in node ? tagSuffix(node.tags) + (node.embedded ? ' [embedded]' : '') : '';
    // Children that exist but were not fetched, as below the requested depth, are shown as a
    // number, so that the reader knows there is more to open.
    const unlisted = childCount > 0 && children.length === 0 ? t('knowledge.childCount', { n: childCount }) : '';
    return [`${indent}- ${id} ${title} (${modality})${marks}${unlisted}`, ...fmtTree(children, t, `${indent}  `)];
  });
}

/** The whole tree of a large base runs to megabytes with every field. */
function withFields(node: TreeRoot | TreeNode, fields: string[]): object {
  // `children` is kept whether asked for or not, since the tree would fall apart without it: the
  // fields ["id"] give { id, children: [...] } at every level.
  const kept = Object.entries(node).filter(([name]) => fields.includes(name));
  return { ...Object.fromEntries(kept), children: node.children.map((child) => withFields(child, fields)) };
}

const listTree: Handler = async ({ args, api, t, need }) => {
  const kb = need('kb');
  const { parent, depth = 1, embedded, ids, offset, limit } = args;
  // A depth of 0 or less is raised to 1, so at least the direct children are asked for.
  const options = { depth: Math.max(1, depth), embedded, ids: ids?.slice(0, MAX_TREE_IDS), offset, limit };
  const tree = await api.tree.get(kb, parent, options);
  const fields = asTexts(args.fields);
  // A choice of fields is answered with data alone. The text is empty, as the chosen fields may
  // lack what a line is made of.
  if (fields.length > 0) return { data: { kb, tree: withFields(tree, fields) }, text: '' };
  const [shown, total] = [tree.children.length, tree.childCount];
  const text = lines(fmtTree(tree.children, t), total > shown && t('knowledge.listMore', { shown, total }));
  return { data: { kb, tree }, text: text || t('knowledge.noChildren') };
};

const listFlat: Handler = async ({ args, api, t, need }) => {
  const kb = need('kb');
  const { parent: parentId, recursive, embedded = false, filter, offset, limit, sort, query: q } = args;
  const page = await api.listEntries(kb, { parentId, recursive, embedded, filter, offset, limit, sort, q });
  // `shown` counts from the start of the list and not of the page: offset 40 with 20 items gives
  // 60, so a total of 75 still announces more, and a total of 60 does not.
  const [shown, total] = [page.offset + page.items.length, page.total];
  const text = lines(
    page.items.map(({ id, title, tags, path }) => `- ${kb}/${id} ${title}${tagSuffix(tags)} (${path})`),
    total > shown && t('knowledge.listMore', { shown, total }),
  );
  return { data: { kb, ...page }, text: text || t('knowledge.listEmpty') };
};

export const listEntries: Handler = (call) => {
  const { query, filter, sort, recursive } = call.args;
  const filtered = Object.keys(filter ?? {}).length > 0;
  // An empty filter chooses nothing and leaves the tree, but `recursive` leads to the flat list
  // even when it is false, because giving it at all is a question about the flat list.
  return query || filtered || sort || recursive !== undefined ? listFlat(call) : listTree(call);
};

function entryHead(kb: string, entry: EntryDetail, { children, childCount }: TreeRoot, t: Translate): string {
  const { id, title, path, modality, tags, pinned, summary, links, assets } = entry;
  // `tagSuffix` starts with a space, which would double up with the separator, hence the trim.
  // Empty facts are filtered out below.
  const facts = [`${kb}/${id}`, path, modality, tagSuffix(tags).trim(), pinned && 'pinned'];
  const listed = children.slice(0, LISTED_CHILDREN).map((child) => `${child.id} ${child.title}`);
  return lines(
    `# ${title}`,
    facts.filter(Boolean).join(' · '),
    summary && t('knowledge.summaryLine', { summary }),
    links.length > 0 && t('knowledge.linksLine', { links: links.map(({ to, rel }) => `${to}(${rel})`).join(', ') }),
    assets.length > 0 && t('knowledge.assetsLine', { assets: assets.map(({ name }) => name).join(', ') }),
    listed.length > 0 && t('knowledge.childrenLine', { n: childCount, list: listed.join('; '), id }),
  );
}

export const getEntry: Handler = async ({ args, ctx: { userId, sessionId }, api, t, need }) => {
  const kb = need('kb');
  const { id, title, path } = args;
  const asked = id || title || path;
  if (!asked) throw new Error(t('knowledge.needIdOrTitle'));
  // `track` is not in the schema, so any value can arrive; all but the two known ones count as no
  // tracking.
  const track = isOneOf(['view', 'search'], args.track) ? args.track : '';
  const entry = await api.getEntry(kb, { id, title, path, track, userId, sessionId });
  if (!entry) throw new Error(t('knowledge.entryNotFound', { id: asked }));

  const level = await api.tree.get(kb, entry.id, { depth: 1 });
  const head = entryHead(kb, entry, level, t);
  const body = indexBody(entry.body);
  const citeHint = t('knowledge.citeEntryHint', { ref: `${kb}/${entry.id}` });
  const cutHint = t('knowledge.entryTruncated', { id: entry.id });
  // The empty string stands for the body, so the three separators around it are counted too. With
  // 994 characters of head and hints, and 6 of separators, 15,000 remain for the body. The head
  // itself is never cut: if it fills the limit alone, the room is 0 and the text runs over.
  const room = Math.max(0, GET_ENTRY_TEXT_MAX - [head, '', citeHint, cutHint].join('\n\n').length);
  const truncated = body.length > room;
  // The cut may fall between the halves of a character, which some providers refuse.
  const text = [head, body.slice(0, room).toWellFormed(), citeHint, ...(truncated ? [cutHint] : [])].join('\n\n');

  // The data keeps the whole entry, and the chunks come from the uncut body. `truncated` is
  // present only when the text was cut, as spreading false adds no key.
  const ancestors = await api.tree.ancestors(kb, entry.id);
  const data = {
    kb,
    entry,
    ancestors,
    children: level.children,
    chunks: chunkMarkdown(body),
    ...(truncated && { truncated }),
  };
  return { data, text };
};
