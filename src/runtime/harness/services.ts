import { createMemory, type MemoryProvider } from '../../agent/memory/store.ts';
import type { Config } from '../../common/config.ts';
import type { Citations } from '../../features/knowledge/citations.ts';
import { createKnowledge } from '../../features/knowledge/kernel.ts';
import { setColorEnabled } from '../../platform/foundation/colors.ts';
import { createI18n, type I18n } from '../../platform/foundation/i18n/i18n.ts';
import { createLLM, type LLMClient } from '../../platform/llm/client.ts';
import type { AgentHarness } from './contract.ts';
import type { HarnessOptions, KnowledgeProvider } from './options.ts';

/** What one configuration gives a harness. A reload replaces the whole record; a running turn keeps the old one. */
export interface Services {
  readonly config: Config;
  readonly i18n: I18n;
  readonly llm: LLMClient;
  readonly memory: MemoryProvider;
  readonly knowledge: KnowledgeProvider | null;
}

/** `harness` is not to be called before it is assembled. */
export function createServices(
  config: Config,
  options: HarnessOptions,
  harness: () => AgentHarness,
  citations: Citations,
): Services {
  const { paths, logger } = options;
  logger.setLevel?.(config.logging.level);
  setColorEnabled(config.ui.color);
  const own = options.knowledgeProvider ? null : ownKnowledge(config, options, harness, citations);
  return {
    config,
    i18n: createI18n(config),
    llm: createLLM(config, logger, { paths }),
    memory: options.memoryProvider ?? createMemory(paths, config, logger),
    get knowledge() {
      return own ?? options.knowledgeProvider ?? null;
    },
  };
}

function ownKnowledge(
  config: Config,
  { paths, logger, hooks, lifecycle }: HarnessOptions,
  harness: () => AgentHarness,
  citations: Citations,
) {
  if (!config.knowledge.enabled) return null;
  return createKnowledge(paths, config, logger, {
    get llm() {
      return harness().llm;
    },
    get security() {
      return harness().security;
    },
    getMcp: () => harness().mcp,
    getBoundKbs: () => harness().knowledgeBound,
    onEvent: (name, payload) => hooks?.onKnowledgeEvent?.(name, payload),
    lifecycle,
    citations,
  });
}

/** Closes the harness's own kernel. One that was handed in stays its owner's. */
export async function closeKnowledge({ knowledge }: Services, { knowledgeProvider }: HarnessOptions): Promise<void> {
  // Nothing is lost when this fails: the stores have committed, and their indexes catch up when next opened.
  if (!knowledgeProvider) await Promise.allSettled([knowledge?.close?.()]);
}

/** The only model that may be used; empty when there is no such restriction. */
export function modelPin(config: Config): string {
  return config.security.modelPin?.trim() ?? '';
}

export function checkModelPin(model: string, { config, i18n }: Pick<Services, 'config' | 'i18n'>): void {
  const pin = modelPin(config);
  if (pin && pin !== model) throw new Error(i18n.t('config.errors.modelPinMismatch', { pin, model }));
}
