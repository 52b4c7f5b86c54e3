// What ingest, sync, enrichment and batch have in common.
import type { Config } from '../../../common/config.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import type { ExtensionContext, KbRuntime, KernelApi, ProviderContext } from '../kernel-api.ts';
import type { ProviderRegistry } from '../providers/registry.ts';

export interface ExtensionSetup {
  kernel: KernelApi;
  registry: ProviderRegistry;
  config: Config;
  logger: Logger;
  t: Translate;
}

export function reportProgress(ctx: ExtensionContext, line: string): void {
  ctx.emitDelta?.(`${line}\n`, { kind: 'text' });
}

export const failureLine = (label: string, error: string) => `- ✖ ${label}: ${error}`;

/** Who asked, as host events name them. */
export const callerOf = ({ sessionId = '', channel = '' }: ExtensionContext) => ({ sid: sessionId, channel });

/** The base's provider context, with the caller's path checker and transport. */
export function pctxFor(kernel: KernelApi, rt: KbRuntime, ctx: ExtensionContext = {}): ProviderContext {
  const base = kernel.providerCtx(rt.meta);
  return { ...base, security: ctx.security ?? base.security, fetchImpl: ctx.fetchImpl };
}

/** Runs a bulk write that ends in one change notice. */
export async function withOneNotice<T>(kernel: KernelApi, kb: string, work: () => Promise<T>): Promise<T> {
  kernel.suppressChanged(kb, true);
  try {
    return await work();
  } finally {
    kernel.suppressChanged(kb, false);
  }
}
