import type { ToolContext } from '../../agent/tools/context.ts';
import type { ToolResult } from '../../agent/tools/result.ts';
import type { Tool } from '../../agent/tools/tool.ts';
import type { Config } from '../../common/config.ts';
import type { JsonObject } from '../../common/json.ts';
import type { KnowledgeChange } from '../../common/knowledge/base.ts';
import { isValidId } from '../../common/knowledge/entry.ts';
import { createI18n } from '../../platform/foundation/i18n/i18n.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import { isDesktopRuntime } from '../../platform/foundation/process/runtime-probe.ts';
import type { ExtensionContext, KnowledgeDeps } from './kernel-api.ts';
import type { KnowledgeKernel } from './kernel.ts';
import { bestEffort } from './kernel/best-effort.ts';
import { operationsAskedBy } from './kernel/lazy-operations.ts';
import { loadKbMeta } from './kernel/meta.ts';
import { type KnowledgeSnapshot, renderKnowledgeSection } from './prompt-section.ts';
import { createChannel } from './service/channel.ts';
import { handleParent, type HostServices } from './service/parent-calls.ts';
import { type CallContext, type HostLine, LIFECYCLE_HOOKS, type ServiceLine } from './service/protocol.ts';
import { knowledgeToolRecord } from './tool.ts';
import { addPrints } from './tool/prints.ts';

export interface KnowledgeClientOptions extends HostServices, Pick<KnowledgeDeps, 'onEvent'> {
  paths: Paths;
  config: Config;
  logger?: Logger;
}

const NO_SNAPSHOT: KnowledgeSnapshot = { promptKey: '0|', version: 0, kbIds: [], kbs: [], policy: '', listIntro: '' };

/** The desktop host always runs the kernel in its own process. */
export function shouldUseKnowledgeService({ knowledge }: Config, { desktop = isDesktopRuntime() } = {}): boolean {
  return !desktop && knowledge.enabled !== false && knowledge.service.enabled !== false;
}

function serializeCtx(ctx: ToolContext & Pick<CallContext, 'bound' | 'format'>): CallContext {
  const { sessionId, bound, security, format, structuredOutput, channel } = ctx;
  return { sessionId, bound, workspaceRoot: security.workspaceRoot, format, structuredOutput, channel };
}

export type KnowledgeClient = ReturnType<typeof createKnowledgeClient>;

/**
 * Starts the knowledge service and stands in for its kernel. What a prompt needs is answered at once, from the
 * snapshot that the service pushes; everything else is a call.
 */
export function createKnowledgeClient(options: KnowledgeClientOptions) {
  const { paths, logger, lifecycle, onEvent } = options;
  const listeners = new Set<(change: KnowledgeChange) => unknown>();
  /** The latest, with which any later child boots too. */
  let { config } = options;
  let i18n = createI18n(config);
  let snapshot = NO_SNAPSHOT;

  // A listener's failure is its own, and must not disturb the reading of lines.
  function onLine(line: ServiceLine, reply: (answer: HostLine) => unknown): void {
    if (line.t === 'ready' || line.t === 'snapshot')
      snapshot = Array.isArray(line.snapshot?.kbs) ? line.snapshot : snapshot;
    else if (line.t === 'changed')
      for (const listener of listeners) void bestEffort(() => listener(line.payload ?? {}));
    else if (line.t === 'event') void bestEffort(() => onEvent?.(line.name, line.payload));
    else if (line.t === 'parent') void handleParent(line, options, i18n.t, reply);
  }

  const channel = createChannel({
    logger,
    t: (key, ...vars) => i18n.t(key, ...vars),
    bootLine: () => ({ t: 'boot', paths, config, hasLifecycle: LIFECYCLE_HOOKS.some((hook) => lifecycle?.[hook]) }),
    onLine,
  });

  /** Results are plain data, and so come through the pipe as the kernel gave them. */
  async function ask(name: string, args: unknown[]): Promise<unknown> {
    // JSON would turn an argument that was left out into null, which takes no default.
    const given = args.slice(0, args.findLastIndex((arg) => arg !== undefined) + 1);
    return (await channel.rpc({ op: 'api', name, args: given })).data;
  }

  const kernelCall =
    <Name extends 'takeCitations' | 'listKbs' | 'flushIndex' | 'flushEmbeddings' | 'ingest'>(name: Name) =>
    (...args: Parameters<KnowledgeKernel[Name]>) =>
      ask(name, args) as Promise<Awaited<ReturnType<KnowledgeKernel[Name]>>>;

  async function handler(args: JsonObject, ctx: ToolContext): Promise<ToolResult> {
    // Only here can the channel be asked for a file's content.
    if (args.action === 'ingest') await (await import('./ingest/supply.ts')).supplySources(args, ctx);
    const call = { op: 'tool', name: 'handler', args, ctx: serializeCtx(ctx) };
    const { data, prints = [] } = await channel.rpc(call, ({ text, kind }) => ctx.emitDelta?.(text, { kind }));
    if (ctx.kbPrints) addPrints(ctx.kbPrints, prints);
    return data as ToolResult;
  }
  const describeTool = (): Tool => ({ ...knowledgeToolRecord(i18n.t, paths.knowledge), handler });
  let tool = describeTool();

  function hasKb(id: string): boolean {
    // A task that runs as the server starts binds its bases before the service has said which there are.
    if (snapshot === NO_SNAPSHOT) return isValidId(id) && loadKbMeta(paths.knowledge, id) !== null;
    return snapshot.kbIds.includes(id) || snapshot.kbs.some((kb) => kb.id === id);
  }

  return {
    get enabled() {
      return config.knowledge.enabled !== false;
    },
    get tool() {
      return tool;
    },
    /** 0 while no child runs. */
    get childPid() {
      return channel.pid();
    },
    ready: channel.start(),

    promptSection: ({ bound = [] }: { bound?: readonly string[] } = {}) => renderKnowledgeSection(snapshot, bound),
    promptKey: () => snapshot.promptKey,
    promptSnapshot: () => snapshot,
    hasKb,
    runtime: (id: string) => (hasKb(id) ? { meta: { id } } : null),

    ...operationsAskedBy(ask),
    takeCitations: kernelCall('takeCitations'),
    listKbs: kernelCall('listKbs'),
    flushIndex: kernelCall('flushIndex'),
    flushEmbeddings: kernelCall('flushEmbeddings'),
    ingest: (args: JsonObject, { format, sessionId, channel: from }: ExtensionContext = {}) =>
      kernelCall('ingest')(args, { format, sessionId, channel: from }),

    onChanged(listener: (change: KnowledgeChange) => unknown): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },

    /** The old kernel serves until the new one is ready. */
    async reload(next: Config): Promise<KnowledgeSnapshot> {
      config = next;
      i18n = createI18n(next);
      tool = describeTool();
      const { data } = await channel.rpc({ op: 'reload', name: '', args: [], ctx: {}, config: next, paths });
      return data as KnowledgeSnapshot;
    },

    stop: channel.stop,
    restart: channel.restart,
    close: channel.close,
  };
}
