import type { Config } from '../../../common/config.ts';
import { isRecord } from '../../../common/json.ts';
import { compareText } from '../../../common/order.ts';
import { kessamAccountCredential } from '../../../platform/llm/gateway/credential.ts';

/** Which of the slow follow-ups a change of the configuration calls for. */
export type ReloadPlan = Record<'knowledge' | 'plugins' | 'apps' | 'account', boolean>;

/** JSON whose text does not depend on the order of keys. */
export function stableStringify(value: unknown): string {
  const sorted = (_key: string, member: unknown) =>
    isRecord(member) ? Object.fromEntries(Object.entries(member).sort(([a], [b]) => compareText(a, b))) : member;
  return JSON.stringify(value ?? null, sorted);
}

/** The knowledge service has its own copy of the configuration, and judges imports and searches by it. */
function readByKnowledge({ knowledge, llm, ui, logging, security }: Config) {
  const { denyRead, fetchAllowHosts, knowledgeSearchPerMinute } = security;
  return [knowledge, llm, ui.language, logging.level, denyRead, fetchAllowHosts, knowledgeSearchPerMinute];
}

export function configHotReloadPlan(prev: Config, next: Config): ReloadPlan {
  const differ = (pick: (config: Config) => unknown) => stableStringify(pick(prev)) !== stableStringify(pick(next));
  return {
    knowledge: differ(readByKnowledge),
    plugins: differ(({ plugins }) => plugins),
    apps: differ(({ web }) => web.disabledApps),
    account: differ((config) => {
      const credential = kessamAccountCredential(config);
      return [credential?.baseURL, credential?.apiKey];
    }),
  };
}
