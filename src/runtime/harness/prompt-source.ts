/*
 * Collects from the harness, the options and the skill shelf what the system prompt and the
 * environment context are built from, and hands out both texts. `promptArgs` is the hub:
 * `promptParts`, `buildSystem` and `buildEnv` each call it anew, so they describe the harness as
 * it is at that moment. Two results outlive a call, the knowledge section and the list of plugin
 * names, and `reset` drops both.
 */
import { relative } from 'node:path';
import {
  type AgentsMd,
  createAgentsMdLoader,
  DEFAULT_AGENTS_MD_MAX_BYTES,
  type InstructionText,
} from '../../agent/agents-md.ts';
import { estimateContextBreakdown } from '../../agent/context/breakdown.ts';
import type { PromptArgs, PromptInstance } from '../../agent/prompt/args.ts';
import { buildEnvironmentContext } from '../../agent/prompt/environment.ts';
import { buildMessages } from '../../agent/prompt/messages.ts';
import { buildSystemPrompt, providerOf } from '../../agent/prompt/system.ts';
import { readOwnDocument } from '../../agent/skills/loader.ts';
import { errorMessage } from '../../common/errors.ts';
import { discoverPlugins } from '../../features/channels/discovery.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import { pkgVersion } from '../../platform/foundation/version.ts';
import { subagentCapable } from './children.ts';
import type { AgentHarness } from './contract.ts';
import type { HarnessOptions, PromptSection } from './options.ts';
import type { SkillShelf } from './skill-shelf.ts';

export type PromptSource = ReturnType<typeof createPromptSource>;

/** Gathers what the prompt is built from. A section that points to a tool appears only when the agent has that tool. */
export function createPromptSource(harness: AgentHarness, options: HarnessOptions, shelf: SkillShelf) {
  const { paths, logger, promptExtra, channel = 'cli' } = options;
  const agentsMdLoader = createAgentsMdLoader({ ostrelHome: paths.root });
  // Without `promptExtra`, or without a list in it, the inner test gives undefined, so every
  // section is shown.
  const shows = (section: PromptSection) => !promptExtra?.disableSections?.includes(section);
  // The empty key matches no real one, which holds at least its two separators, so the first call
  // always asks the provider.
  let knowledgePrompt = { key: '', text: '' };
  let pluginsCache: string[] | undefined;

  function loadAgentsMd(): AgentsMd | null {
    const { workspaceRoot, config } = harness;
    // `Number` gives NaN for an unset value, and both NaN and 0 fall back to the default. A limit
    // of 0 therefore does not switch the section off; `agentsMd: false` does.
    const maxBytes = Number(config.agent.agentsMdMaxBytes) || DEFAULT_AGENTS_MD_MAX_BYTES;
    const wanted = config.agent.agentsMd !== false && shows('agents_md');
    return wanted ? agentsMdLoader.load({ workspaceRoot, maxBytes }) : null;
  }

  // The shelf is asked last, because the question may set off a scan of the disk.
  const withheldSkills = () => (harness.registry.has('skills') && shows('skills') ? shelf.withheldSkills() : []);

  /** The instructions that a command may have written, and that the user has not yet let the agent follow. */
  function withheld(): InstructionText[] {
    // A skill whose document yields null stays in the list with an empty text, so its path is
    // still reported.
    const skills = withheldSkills().map(({ path, dir }) => ({ path, text: readOwnDocument(dir) ?? '' }));
    return [...(loadAgentsMd()?.withheld ?? []), ...skills];
  }

  function promptArgs(): PromptArgs {
    const { registry, config, session, memory, workspaceRoot } = harness;
    const { agent } = config;
    // Loaded once, since both `agentsMd` and the `withheld` paths below are taken from it.
    const agentsMd = loadAgentsMd();
    // Properties are evaluated in order: `skillArgs` may rescan the skills, and `withheld` further
    // down then reads the outcome of that same scan. With the memory section off, a stub that
    // reports itself empty stands in, but it keeps the real limits.
    return {
      ...skillArgs(),
      memory: shows('memory') ? memory : { snapshot: () => '', isEmpty: () => true, limits: memory.limits },
      knowledge: shows('knowledge') ? knowledgeSection() : '',
      apps: channel === 'web' && shows('apps') ? shelf.loadOstrelApps() : [],
      plugins: shows('plugins') ? channelPlugins() : [],
      summary: session.summary,
      plan: registry.has('plan') && agent.planning !== false ? session.plan : null,
      workspaceRoot,
      agentsMd,
      withheld: [...(agentsMd?.withheld ?? []), ...withheldSkills()].map(({ path }) => relative(workspaceRoot, path)),
      channel,
      i18n: harness.i18n,
      subagentBrief: options.subagentBrief,
      subagentCapable: registry.has('subagent') && subagentCapable(config, options),
      clarifyEnabled: registry.has('clarify') && agent.clarify !== false,
      personaExtra: promptExtra?.persona,
      instance: instance(),
    };
  }

  function skillArgs(): Pick<PromptArgs, 'skills' | 'skillsOmitted' | 'skillsEvolve'> {
    const hasTool = harness.registry.has('skills');
    if (!hasTool) shelf.clear();
    // Leaves `skills` and `skillsOmitted` unset. If only the section is hidden, the shelf keeps
    // what it has loaded.
    if (!hasTool || !shows('skills')) return { skillsEvolve: 'off' };
    const { visible, omitted } = shelf.promptSkills();
    return { skills: visible, skillsOmitted: omitted, skillsEvolve: harness.config.skills.evolve };
  }

  /** Also those that are off, so that the model knows which channels it could be connected to. */
  function channelPlugins(): PromptArgs['plugins'] {
    // Only the names are kept until `reset`. Whether a plugin is enabled is read from the current
    // configuration each time, and one without an entry there counts as off.
    pluginsCache ??= [...discoverPlugins(paths).keys()];
    return pluginsCache.map((name) => ({ name, enabled: harness.config.plugins[name]?.enabled === true }));
  }

  function instance(): PromptInstance {
    const { session, sessionRestored, model, i18n, security } = harness;
    return {
      version: pkgVersion(),
      sessionId: session.id,
      sessionRestored,
      model,
      provider: providerOf(model),
      language: i18n.language,
      languageSource: i18n.source,
      languageConfigured: i18n.configured,
      configPath: paths.config,
      paths,
      approval: security.approval,
      skillDirs: shelf.skillDirs(),
    };
  }

  /** Kept while entries come and go, because a changed system prompt empties the provider's cache. */
  function knowledgeSection(): string {
    const { knowledge, knowledgeBound: bound, registry, session } = harness;
    if (!knowledge?.promptSection || !registry.has('knowledge')) return '';
    // Session `s1` with `a` and `b` bound and no `promptKey` gives `s1|a,b|`. The order of the
    // bound ones counts, so `b,a` asks the provider again.
    const key = [session.id, bound.join(','), knowledge.promptKey?.() ?? ''].join('|');
    if (key !== knowledgePrompt.key) {
      // The key is stored before the provider is called, so one that throws is not asked again
      // under the same key; the section stays empty until the key changes or `reset` runs.
      knowledgePrompt = { key, text: '' };
      try {
        knowledgePrompt.text = knowledge.promptSection({ bound });
      } catch (error) {
        logger.warn(EVENTS.knowledge.providerError, { phase: 'prompt', error: errorMessage(error) });
      }
    }
    return knowledgePrompt.text;
  }

  /** The system prompt is built when it is read: of a turn's calls, only the first does. */
  function promptParts(): { readonly system: string; env: string } {
    const args = promptArgs();
    return {
      // Each read builds the text again, though from the arguments gathered above, so a caller
      // that needs it twice should keep it.
      get system() {
        return buildSystemPrompt(args);
      },
      env: buildEnvironmentContext(args),
    };
  }

  return {
    promptParts,
    withheld,
    buildSystem: () => buildSystemPrompt(promptArgs()),
    buildEnv: () => buildEnvironmentContext(promptArgs()),

    contextBreakdown() {
      const { session, registry, i18n } = harness;
      // Destructuring reads the getter once, and the one text serves both uses below. The first
      // built message is cut off because the system prompt is already counted as `systemText`.
      const { system, env } = promptParts();
      return estimateContextBreakdown({
        systemText: system,
        tools: registry.schemas(),
        messages: buildMessages(system, session.messages, env, i18n.t).slice(1),
        used: session.usedContextTokens(),
        window: harness.resolveContextWindow(),
      });
    },

    /** Forgets what was cached under the previous configuration. */
    reset(): void {
      knowledgePrompt = { key: '', text: '' };
      pluginsCache = undefined;
    },
  };
}
