/*
 * Shows how entries are linked, either across a base or outward from one entry. Both handlers use
 * the same kernel call, told apart by whether an entry id is given, and return the whole graph as
 * data beside a text that lists part of it.
 */
import { asText } from '../../../common/json.ts';
import { type Handler, lines } from './call.ts';

const DEFAULT_NODE_LIMIT = 200;
const LISTED_EDGES = 40;

export const relatedInBase: Handler = async ({ args, api, t, need }) => {
  const kb = need('kb');
  const { rel, include, under, limit = DEFAULT_NODE_LIMIT } = args;
  // The empty id asks about the base as a whole. `tag` is undeclared, so `name` serves as its
  // declared substitute when it is empty.
  const graph = await api.related(kb, '', { rel, include, under, tag: asText(args.tag) || args.name, limit });
  const { nodes, edges, isolated = 0, truncated } = graph;
  const text = lines(
    t('knowledge.relatedKbLine', { nodes: nodes.length, edges: edges.length, isolated }),
    truncated && t('knowledge.relatedKbTruncated', { ...truncated, limit: nodes.length }),
    edges.slice(0, LISTED_EDGES).map((edge) => `- ${edge.from} → ${edge.to} (${edge.rel}/${edge.origin})`),
  );
  return { data: { kb, ...graph }, text: edges.length > 0 ? text : t('knowledge.noRelated') };
};

export const relatedToEntry: Handler = async ({ args: { depth, rel, walk, paths: withPaths }, api, t, need }) => {
  const kb = need('kb');
  const graph = await api.related(kb, need('id'), { depth, rel, walk, paths: withPaths });
  const { nodes, paths = [] } = graph;
  // Distance 0 is the entry that was asked about, which need not be listed as related to itself.
  const others = nodes.filter(({ dist }) => dist > 0);
  const text = lines(
    paths.length > 0 && t('knowledge.relatedPathsHeader'),
    paths.map(({ note }) => `- ${note}`),
    others.map(
      (node) => `- (${node.dist}) ${node.kb}/${node.id} ${node.title}${node.missing ? t('knowledge.linkMissing') : ''}`,
    ),
  );
  return { data: { kb, ...graph }, text: text || t('knowledge.noRelated') };
};
