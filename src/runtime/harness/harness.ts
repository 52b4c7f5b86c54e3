/*
 * Wires services, access, session, skills, MCP, prompts, turns and sub-agents into one `harness`
 * object. A reload replaces `services` and `registry` through `rebuildRuntime`, while the harness,
 * the conversation and the security object stay; parts therefore receive getters or the harness
 * itself instead of copies. The parts refer to each other in a circle, which closures resolve:
 * they may mention `harness`, `prompts`, `turns`, `supervisor` or `registry` early, but must not
 * run before those are assigned at the end.
 */
import type { Config } from '../../common/config.ts';
import { createCitations } from '../../features/knowledge/citations.ts';
import { createAccess } from './access.ts';
import { superviseChildren } from './children.ts';
import type { AgentHarness } from './contract.ts';
import { openConversation } from './conversation.ts';
import { linkMcp } from './mcp.ts';
import type { HarnessOptions } from './options.ts';
import { createPromptSource } from './prompt-source.ts';
import { createReloader, verifyModel } from './reload.ts';
import { closeKnowledge, createServices } from './services.ts';
import { createSkillShelf } from './skill-shelf.ts';
import { buildRegistry } from './toolset.ts';
import { createTurns } from './turns.ts';

/** Assembles an agent around one session. Throws when a pinned model's endpoint has been changed. */
export function createHarness(options: HarnessOptions): AgentHarness {
  // Comes before MCP, services and session are set up, so a refusal leaves nothing to undo here.
  const refused = verifyModel(options.config, options);
  if (refused) throw new Error(refused.error);

  const mcp = linkMcp(options);
  // Created once and handed to every set of services, so citations gathered before a reload are
  // still there when the turn's answer is finished.
  const citations = createCitations();
  // `harness` is declared further down, so the services get a function. Calling it while they are
  // being created would throw.
  let services = createServices(options.config, options, () => harness, citations);
  const getServices = () => services;
  const access = createAccess(options, getServices);
  const security = access.liveSecurity;
  const conversation = openConversation(options, getServices, access);
  const shelf = createSkillShelf(options, () => services.config, security);

  // Swaps everything that depends on the configuration without waiting for the old kernel to
  // close. The new services are assigned first, because the steps after that read them through the
  // getters.
  function rebuildRuntime(config: Config): void {
    const previous = services;
    services = createServices(config, options, () => harness, citations);
    void closeKnowledge(previous, options);
    access.applyWorkspace(conversation.session);
    prompts.reset();
    // A new registry object is made and the old one is left alone, so a turn under way can keep
    // the tools it holds. `rebuildMcp` reads `harness.registry` at once and must therefore come
    // after this.
    registry = buildRegistry(harness, options);
    mcp.rebuildMcp(harness);
    shelf.reloadSkills();
  }

  const harness: AgentHarness = {
    // Wrapped because `turns` does not exist yet at this point; the methods of `conversation` can
    // be passed on directly.
    runTurn: (...args) => turns.runTurn(...args),
    injectMessage: (...args) => turns.injectMessage(...args),
    newSession: conversation.newSession,
    switchSession: conversation.switchSession,
    setWorkspace(dir) {
      // The workspace must not move under a running turn, so this throws before anything is
      // changed.
      turns.assertIdle();
      return conversation.setWorkspace(dir);
    },
    setAccessMode: (mode, cause) => access.setAccessMode(mode, conversation.session.id, cause),
    setKnowledge(ids) {
      turns.assertIdle();
      return conversation.setKnowledge(ids);
    },
    setModel(model) {
      conversation.checkModel(model);
      return conversation.useModel(model);
    },
    ...createReloader(options, { services: getServices, conversation, rebuildRuntime }),
    compactNow: conversation.compactNow,
    // Children share this harness's MCP connections, so they are stopped before those close. The
    // `finally` closes MCP and knowledge even when releasing the session fails.
    async saveState() {
      supervisor.dispose();
      await conversation.release().finally(() => Promise.all([mcp.close(), closeKnowledge(services, options)]));
    },
    // The synchronous way out: it waits for nothing, so the session is flushed before its
    // persistence is shut down.
    dispose() {
      const { session } = conversation;
      supervisor.dispose();
      session.flushSync();
      session.disposePersist();
      void closeKnowledge(services, options);
      options.lifecycle?.onDispose?.({ id: session.id });
    },
    reloadSkills: shelf.reloadSkills,
    buildSystemPrompt: () => prompts.buildSystem(),
    buildEnvironmentContext: () => prompts.buildEnv(),
    contextBreakdown: () => prompts.contextBreakdown(),
    resolveContextWindow: conversation.resolveContextWindow,
    security,
    paths: options.paths,
    logger: options.logger,
    get contextPct() {
      const window = conversation.resolveContextWindow();
      // An unknown or zero window is returned as it is, which avoids dividing by it. Otherwise
      // 50,000 of 200,000 tokens give 25, and 250,000 are capped at 100.
      return window && Math.min(100, Math.round((conversation.session.usedContextTokens() / window) * 100));
    },
    get lastSkillsMs() {
      return shelf.lastSkillsMs;
    },
    get supervisor() {
      return supervisor;
    },
    get model() {
      return conversation.model;
    },
    get phase() {
      return turns.isRunning() ? 'turn' : 'idle';
    },
    get session() {
      return conversation.session;
    },
    get sessionRestored() {
      return conversation.session.restored;
    },
    // Read from the services of the moment: a caller that stores the value keeps the old one after
    // a reload.
    get memory() {
      return services.memory;
    },
    get knowledge() {
      return services.knowledge;
    },
    get knowledgeBound() {
      return conversation.session.knowledge;
    },
    get skills() {
      return shelf.skills;
    },
    get mcp() {
      return mcp.getManager();
    },
    mcpReady: mcp.ready,
    get registry() {
      return registry;
    },
    get workspaceRoot() {
      return security.workspaceRoot;
    },
    get workspaceOverride() {
      return conversation.session.workspaceOverride;
    },
    get access() {
      return security.access;
    },
    get sandboxKind() {
      return security.sandboxKind();
    },
    get i18n() {
      return services.i18n;
    },
    get language() {
      return services.i18n.language;
    },
    get llm() {
      return services.llm;
    },
    get config() {
      return services.config;
    },
  };

  // The harness exists from here on, and the order matters: `turns` takes `prompts`, the
  // supervisor reads `turns.askUser` at once, and `rebuildMcp` needs the registry to be assigned.
  const prompts = createPromptSource(harness, options, shelf);
  const turns = createTurns(harness, options, { prompts, shelf });
  const supervisor = superviseChildren(harness, options, { createHarness, askUser: turns.askUser });
  let registry = buildRegistry(harness, options);
  mcp.rebuildMcp(harness);
  shelf.reloadSkills();
  return harness;
}
