// What a base is, in the forms that lists and the prompt show.
import type { KnowledgeConfig } from '../../../common/config.ts';
import { asText } from '../../../common/json.ts';
import { baseLineVars, type KbMeta, type KbSummary, type RecallMode } from '../../../common/knowledge/base.ts';
import type { EntryMeta } from '../../../common/knowledge/entry.ts';
import { preview } from '../../../common/shorten.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { Retriever } from '../contracts.ts';
import type { AnyRuntime, KbRuntime } from '../kernel-api.ts';
import type { PromptLines } from '../prompt-section.ts';
import { providerSpecs } from '../providers/registry.ts';
import { countEntries } from './assembly.ts';

export type KbPromptSummary = KbSummary & PromptLines;

const TITLE_CHARS = 100;
const TOP_DOCS = 8;
const INDEX_LINES = 30;
const DEFAULT_INDEX_CHARS = 2048;

const MODE_OF_TYPE = new Map<string, RecallMode>([
  ['bm25', 'keyword'],
  ['mcp', 'keyword'],
  ['http', 'keyword'],
  ['vector', 'semantic'],
]);

export const modesOf = (retriever: Retriever): RecallMode[] => retriever.capabilities()?.modes ?? ['keyword'];

/** The members of a summary that are the base's own settings. */
export function settingsOf(meta: KbMeta) {
  const { id, title, description, visibility, previewStyle, officialIssuer, tags, source, createdAt, updatedAt } = meta;
  return { id, title, description, visibility, previewStyle, officialIssuer, tags, source, createdAt, updatedAt };
}

export function kbSummary(rt: AnyRuntime): KbSummary {
  const retrievers = rt.retrievers.map(({ type }) => type);
  return {
    ...settingsOf(rt.meta),
    entries: rt.unavailable ? 0 : countEntries(rt),
    modes: [...new Set(rt.retrievers.flatMap(modesOf))],
    providers: { store: rt.store?.type ?? '', retrievers, embedder: rt.embedder?.type ?? '' },
    unavailable: rt.unavailable,
    errors: rt.errors,
  };
}

function liteProviders(meta: KbMeta, config: KnowledgeConfig): KbSummary['providers'] {
  const specs = providerSpecs(meta, config);
  const embedder = asText(specs.embedder.type);
  const named = specs.retrievers?.map(({ type }) => asText(type)).filter(Boolean);
  return { store: asText(specs.store.type), retrievers: named ?? (embedder ? ['bm25', 'vector'] : ['bm25']), embedder };
}

/** What the settings promise, for a base that is not open. It counts no entries. */
export function kbSummaryLite(meta: KbMeta, config: KnowledgeConfig, t: Translate): KbSummary {
  const providers = liteProviders(meta, config);
  const modes = [...new Set(providers.retrievers.flatMap((type) => MODE_OF_TYPE.get(type) ?? []))];
  const errors = meta.idMismatch ? [t('knowledge.kbIdMismatch', { dir: meta.id, id: meta.idMismatch })] : [];
  return { ...settingsOf(meta), entries: 0, modes, providers, unavailable: errors.length > 0, errors };
}

/**
 * A title as the prompt shows it. Anybody can have given it, the agent unasked and the author of an imported page too, so
 * it must be no more than a name among others: neither lines of its own nor the end of the section.
 */
const titled = (title: string) => preview(title.replace(/[<>]/g, ' '), TITLE_CHARS);

export function withPromptLines(
  summary: KbSummary,
  t: Translate,
  top = '',
  indexLines: string[] = [],
): KbPromptSummary {
  const docs = top && t('prompt.knowledgeTopDocs', { docs: top });
  const vars = { ...baseLineVars(summary), title: titled(summary.title), docs };
  const promptItem = (bound: string) => t('prompt.knowledgeItem', { ...vars, bound });
  const indexHeader = indexLines.length > 0 ? t('prompt.knowledgeIndexHeader', { id: summary.id }) : '';
  return {
    ...summary,
    line: promptItem(''),
    boundLine: promptItem(t('prompt.knowledgeBound')),
    indexHeader,
    indexLines,
  };
}

/** Pinned entries, then recent ones, for as long as they fit. */
function titleIndex({ meta, store }: KbRuntime, maxChars: number): string[] {
  const pinned = store.listEntries({ filter: (entry) => entry.pinned, limit: INDEX_LINES }).items;
  const recent = store.listEntries({ sort: 'updated', limit: 2 * INDEX_LINES }).items.filter((entry) => !entry.pinned);
  const lineOf = ({ id, title, tags }: EntryMeta) =>
    `- ${meta.id}/${id} ${titled(title)}${tags.length > 0 ? ` [${titled(tags.slice(0, 3).join(', '))}]` : ''}`;
  const lines = [...pinned, ...recent].slice(0, INDEX_LINES).map(lineOf);
  let room = maxChars;
  return lines.filter((line) => (room -= line.length) >= 0);
}

export function buildSummary(rt: KbRuntime, config: KnowledgeConfig, t: Translate): KbPromptSummary {
  const top = rt.store
    .counts()
    .topDocs.slice(0, TOP_DOCS)
    .map(({ id, title }) => `${titled(title)} (${id})`);
  const indexLines = titleIndex(rt, config.snapshotMaxChars || DEFAULT_INDEX_CHARS);
  return withPromptLines(kbSummary(rt), t, top.join(', '), indexLines);
}
