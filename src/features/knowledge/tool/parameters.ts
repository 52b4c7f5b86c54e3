/*
 * Declares the arguments of the tool once, for two uses: the schema that is sent with the tool,
 * and the type that the handlers read. Descriptions are not written here but looked up by the name
 * of each property when the schema is built, so they follow the language of the given `t`. A new
 * argument therefore needs a property and a message with the matching key.
 */
import type { ArgsOf, ToolParameters } from '../../../agent/tools/parameters.ts';
import { MODALITIES, VISIBILITIES } from '../../../common/knowledge/entry.ts';
import { PREVIEW_STYLES } from '../../../common/knowledge/official-doc.ts';
import { SEARCH_MODES } from '../../../common/knowledge/search.ts';
import type { MessageKey, Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { KNOWLEDGE_ACTIONS, KNOWLEDGE_TARGETS } from './actions.ts';

/**
 * These shared pieces are `as const` so that their `type` stays a literal, from which the argument
 * types can be derived, and does not widen to string.
 */
const text = { type: 'string' } as const;
const texts = { type: 'array', items: text } as const;
const flag = { type: 'boolean' } as const;
const integer = { type: 'integer' } as const;
const record = { type: 'object' } as const;
/**
 * The `const` type parameter keeps the choices as literals, so a handler sees 'both' | 'out' |
 * 'in' and not just string.
 */
const oneOf = <const Choices extends readonly string[]>(choices: Choices) =>
  ({ type: 'string', enum: choices }) as const;

/**
 * One flat list serves all actions, so a property here says nothing about which action reads it.
 * The types accept whatever the schema accepts: `tags` may be a list or a text, which is why
 * handlers read it through `tagsArgument`.
 */
const PROPERTIES = {
  action: oneOf(KNOWLEDGE_ACTIONS),
  target: oneOf(KNOWLEDGE_TARGETS),
  kb: text,
  kbs: texts,
  id: text,
  path: text,
  parent: text,
  under: text,
  embedded: flag,
  ids: texts,
  dirPath: text,
  to: text,
  name: text,
  title: text,
  content: text,
  tags: { type: ['array', 'string'], items: text },
  links: { type: 'array', items: record },
  modality: oneOf(MODALITIES),
  source: { type: ['string', 'object', 'null'] },
  blank: oneOf(['docx', 'xlsx', 'pptx']),
  summary: text,
  description: text,
  visibility: oneOf(VISIBILITIES),
  previewStyle: oneOf(['', ...PREVIEW_STYLES]),
  officialIssuer: text,
  official: record,
  pinned: flag,
  icon: text,
  color: text,
  aliases: texts,
  strip: flag,
  hard: flag,
  stop: flag,
  full: flag,
  extractSheets: flag,
  ocr: flag,
  ts: text,
  key: text,
  diff: flag,
  label: text,
  before: text,
  after: text,
  position: integer,
  query: text,
  mode: oneOf(SEARCH_MODES),
  filter: record,
  scope: record,
  queue_only: flag,
  top_n: integer,
  snippet: flag,
  depth: integer,
  rel: text,
  walk: oneOf(['both', 'out', 'in']),
  paths: flag,
  include: oneOf(['all', 'manual', 'declared', 'inferred']),
  instruction: text,
  rels: texts,
  candidates: record,
  signals: texts,
  write: oneOf(['preview', 'inferred', 'manual']),
  dismissLinks: texts,
  undismissLinks: texts,
  recursive: flag,
  sort: oneOf(['order', 'updated', 'created', 'title']),
  offset: integer,
  limit: integer,
  url: text,
  dir: text,
  glob: text,
  connector: text,
  ops: { type: 'array', items: { type: ['string', 'object'] } },
  select: record,
  apply: flag,
  format: oneOf(['text', 'json']),
} as const;

/** Apps pass these too. The model is not told of them, and nothing has checked them. */
type Undeclared = Partial<
  Record<'fields' | 'track' | 'tag' | 'providers' | 'inferredLinks' | 'folder' | 'forceSnapshot', unknown>
>;

/**
 * The declared part follows from PROPERTIES and needs no upkeep. The undeclared part is unknown,
 * which forces each use to convert or compare the value first.
 */
export type KnowledgeArgs = ArgsOf<{ type: 'object'; properties: typeof PROPERTIES }> & Undeclared;

/** `top_n` is described by `knowledge.paramTopN`. */
function descriptionKey(name: string): MessageKey {
  // Only the first letter of each part changes: `queue_only` gives `knowledge.paramQueueOnly`, and
  // `dirPath` gives `knowledge.paramDirPath`. The cast below keeps the compiler from noticing a
  // key that has no message.
  const words = name.split('_').map((word) => word.charAt(0).toUpperCase() + word.slice(1));
  return `knowledge.param${words.join('')}` as MessageKey;
}

export function knowledgeParameters(t: Translate): ToolParameters {
  const described = Object.entries(PROPERTIES).map(([name, schema]) => [
    name,
    { ...schema, description: t(descriptionKey(name)) },
  ]);
  // Only `action` is required, because what else is mandatory depends on it. The handlers check
  // that through `need`.
  return { type: 'object', properties: Object.fromEntries(described), required: ['action'] };
}
