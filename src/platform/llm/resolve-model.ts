import type { ApiType, ProviderConfig } from '../../common/config.ts';
import { asTexts } from '../../common/json.ts';
import type { Adapter } from './providers/adapter.ts';
import { streamAnthropic } from './providers/anthropic.ts';
import { streamOpenAIResponses } from './providers/openai-responses.ts';
import { streamOpenAI } from './providers/openai.ts';
import type { LLMConfig, LLMRequest } from './types.ts';

export interface ResolvedModel {
  providerName: string;
  /** Everything after the first slash; it may contain more. */
  modelId: string;
  type: ApiType;
  conf: ProviderConfig;
  fn: Adapter;
}

export const PROVIDER_FNS = {
  openai: streamOpenAI,
  'openai-responses': streamOpenAIResponses,
  anthropic: streamAnthropic,
} satisfies Record<ApiType, Adapter>;

const isApiType = (type: string): type is ApiType => Object.hasOwn(PROVIDER_FNS, type);

/** Finds the provider and the protocol of `<provider>/<model>`; `apiMap` holds the catalogue's preferences. */
export function resolveModel(
  { llm }: LLMConfig,
  model?: string,
  apiMap: Readonly<Record<string, string>> = {},
): ResolvedModel {
  const fullId = model || llm.defaultModel;
  if (!fullId) throw new Error('未指定模型，且 llm.defaultModel 为空');
  const slash = fullId.indexOf('/');
  if (slash < 0) throw new Error(`模型名需为 "<provider>/<model>" 形式：${fullId}`);

  const providerName = fullId.slice(0, slash);
  const conf = llm.providers && Object.hasOwn(llm.providers, providerName) && llm.providers[providerName];
  if (!conf) throw new Error(`未找到 provider "${providerName}"，请检查 llm.providers 配置`);

  const type: string = llm.modelApis?.[fullId] || apiMap[fullId] || conf.type || 'openai';
  if (!isApiType(type)) throw new Error(`不支持的 provider 类型 "${type}"`);
  return { providerName, modelId: fullId.slice(slash + 1), type, conf, fn: PROVIDER_FNS[type] };
}

/** The models to try, in order. One that is both asked for and a fallback is tried twice. */
export function candidateModels(
  { llm }: LLMConfig,
  { model, exclusive }: Pick<LLMRequest, 'model' | 'exclusive'>,
): string[] {
  if (exclusive && model) return [model];
  return [model || llm.defaultModel || '', ...asTexts(llm.fallback)].filter(Boolean);
}
