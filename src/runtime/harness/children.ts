import type { SubagentSpec } from '../../agent/subagents/records.ts';
import { type ChildHandle, createSupervisor, type Supervisor } from '../../agent/subagents/supervisor.ts';
import type { Config } from '../../common/config.ts';
import type { ToolCall } from '../../common/message/record.ts';
import { ensureDir } from '../../platform/foundation/paths.ts';
import type { Confirm } from '../../platform/foundation/turn/handlers.ts';
import { unlessAborted } from '../../platform/foundation/waiting.ts';
import type { AgentHarness } from './contract.ts';
import type { HarnessOptions } from './options.ts';
import { checkModelPin } from './services.ts';

const FALLBACK_MAX_ITERATIONS = 200;

type ApprovalPolicy = 'inherit' | 'auto' | 'deny';

/** Whether a harness at this depth may fork. */
export function subagentCapable({ agent }: Config, { subagentDepth = 0 }: HarnessOptions): boolean {
  return agent.subagent.enabled !== false && subagentDepth < agent.subagent.maxDepth;
}

interface Parenthood {
  createHarness(options: HarnessOptions): AgentHarness;
  /** Puts a question to whoever drives the parent's turn. It stays unanswered when no turn runs. */
  askUser: Confirm;
}

/** The supervisor of a harness, whose children are further harnesses in this process. */
export function superviseChildren(
  parent: AgentHarness,
  options: HarnessOptions,
  { createHarness, askUser }: Parenthood,
): Supervisor {
  const { logger, hooks } = options;

  function createChild({ task, depth, ...spec }: SubagentSpec & { depth: number }): ChildHandle {
    if (spec.model) checkModelPin(spec.model, parent);
    const { approval, maxDepth } = parent.config.agent.subagent;
    const policy = approval === 'auto' || approval === 'deny' ? approval : 'inherit';
    const brief = { name: spec.name?.trim() ?? '', task, dir: spec.dir?.trim() ?? '', depth, maxDepth };
    const confine = confinement(workspaceFor(brief.dir), policy, spec.model);

    const child = createHarness({
      ...inherited(parent, options),
      config: confine(parent.config),
      configOverlay: (config) => confine(options.configOverlay?.(config) ?? config),
      // Read at each use, as the parent replaces its kernel when it reloads.
      get knowledgeProvider() {
        return parent.knowledge;
      },
      subagentDepth: depth,
      subagentBrief: brief,
    });
    shareKnowledge(parent, child);

    const { id } = child.session;
    const onToolCalls = (calls: ToolCall[]) => {
      const preview = calls.map(({ name }) => name).join(', ');
      hooks?.onSubagentEvent?.({ subId: id, name: brief.name || id, dir: brief.dir, phase: 'tool', preview });
    };
    return {
      sessionId: id,
      harness: child,
      start: (signal) =>
        child
          .runTurn(task, { onToolCalls, confirm: childConfirm(policy, askUser, signal) }, signal, {
            userMeta: { source: 'subagent' },
          })
          .finally(() => child.session.disposePersist()),
    };
  }

  function workspaceFor(dir: string): string {
    if (!dir) return parent.workspaceRoot;
    const check = parent.security.checkPath(dir, { write: true });
    if (!check.ok) throw new Error(check.reason);
    ensureDir(check.abs);
    return check.abs;
  }

  return createSupervisor({
    createChild,
    depth: options.subagentDepth,
    logger,
    getLimits() {
      const { maxParallel, maxDepth } = parent.config.agent.subagent;
      return { maxParallel, maxDepth };
    },
    emitEvent: hooks?.onSubagentEvent,
    onSettled: hooks?.onSubagentSettled,
  });
}

/** What a child takes over. It gets no hook that speaks for the session: titles, messaging, restarts. */
function inherited(parent: AgentHarness, options: HarnessOptions): Omit<HarnessOptions, 'config'> {
  const { paths, logger, extraTools, builtinTools, promptExtra, audit, catalogRefresh, skillDirsOverride } = options;
  const { resolveMissingPath, onSubagentEvent, appVerify, appControl } = options.hooks ?? {};
  return {
    paths,
    logger,
    channel: `subagent:${parent.session.id}`,
    // No reload: the child's narrowed configuration must not replace the connections that others are using.
    externalMcp: { getManager: () => parent.mcp, ready: parent.mcpReady, reload: parent.mcpReady },
    hooks: { resolveMissingPath, onSubagentEvent, appVerify, appControl },
    extraTools,
    builtinTools,
    promptExtra,
    audit,
    catalogRefresh,
    skillDirsOverride,
  };
}

/** Narrows a configuration to one child; it is applied again whenever the child reloads. */
function confinement(workspaceRoot: string, policy: ApprovalPolicy, model: string | undefined) {
  return ({ agent, security, llm, ...rest }: Config): Config => ({
    ...rest,
    agent: { ...agent, maxIterations: agent.subagent.maxIterations || agent.maxIterations || FALLBACK_MAX_ITERATIONS },
    security: { ...security, workspaceRoot, approval: policy === 'inherit' ? security.approval : policy },
    llm: { ...llm, defaultModel: model || llm.defaultModel },
  });
}

function shareKnowledge({ knowledgeBound }: AgentHarness, child: AgentHarness): void {
  try {
    if (knowledgeBound.length > 0) child.setKnowledge(knowledgeBound);
  } catch {
    // A base was deleted since it was bound; the child can do its task without.
  }
}

/**
 * Under "auto" the child's own policy already passes every ordinary question, so whatever still gets here (desktop
 * control, a write outside its workspace) is for a person. A child is never granted a directory for the session.
 */
function childConfirm(policy: ApprovalPolicy, askUser: Confirm, signal: AbortSignal): Confirm {
  return async (question, options) => {
    if (policy === 'deny' || signal.aborted) return false;
    try {
      const answer = await unlessAborted(Promise.resolve(askUser(question, { signal, ...options })), signal);
      return answer === null ? null : Boolean(answer);
    } catch (error) {
      if (signal.aborted) return false;
      throw error;
    }
  };
}
