// Every kernel loads this table as it starts, so a factory leaves its heavy machinery to its first use.
import type { JsonObject } from '../../../common/json.ts';
import { CONNECTOR_FACTORIES } from '../connectors/factories.ts';
import type { ProviderKind } from '../contracts.ts';
import { EXTRACTOR_FACTORIES } from '../extractors/factories.ts';
import type { ProviderContext } from '../kernel-api.ts';
import { createBm25Retriever } from '../retrievers/bm25.ts';
import { createCommandEmbedder, createHttpEmbedder, createOpenAIEmbedder } from '../retrievers/embedders.ts';
import { createVectorRetriever } from '../retrievers/vector.ts';
import { createSqliteStore } from '../store/sqlite-store.ts';

/** What it makes is checked against the contract of its kind. */
export type ProviderFactory = (spec: JsonObject, ctx: ProviderContext) => unknown;

/**
 * Looked up by kind, then by type name. The outer `Record` makes the compiler ask for an entry for
 * each `ProviderKind`, while the type names within are free strings.
 */
export const BUILTIN_PROVIDERS: Record<ProviderKind, Record<string, ProviderFactory>> = {
  store: {
    sqlite: (_spec, { kbDir, storeOptions, t }) => createSqliteStore({ dir: kbDir, options: storeOptions, t }),
  },
  retriever: {
    // The whole knowledge section goes in as options, whereas `vector` below picks out the
    // settings it passes on.
    bm25: (_spec, { indexDir, db, config }) => createBm25Retriever({ dir: indexDir, db, options: config.knowledge }),
    vector(_spec, { indexDir, db, embedder, logger, config }) {
      // `batchSize` sits under `embed` in the config but is handed over on the same level as the
      // chunk settings. The embedder itself comes from the context, not from the spec.
      const { chunkChars, chunkOverlap, embed } = config.knowledge;
      const options = { chunkChars, chunkOverlap, batchSize: embed.batchSize };
      return createVectorRetriever({ dir: indexDir, db, embedder, logger, options });
    },
  },
  embedder: { openai: createOpenAIEmbedder, http: createHttpEmbedder, command: createCommandEmbedder },
  extractor: EXTRACTOR_FACTORIES,
  connector: CONNECTOR_FACTORIES,
};
