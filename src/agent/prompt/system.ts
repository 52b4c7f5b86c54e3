import type { MessageKey, Translate } from '../../platform/foundation/i18n/i18n.ts';
import type { MemoryProvider } from '../memory/store.ts';
import type { PromptArgs, PromptInstance } from './args.ts';
import { lines, paragraphs, section } from './sections.ts';

export const PROMPT_VERSION = '2026-10-19';

const DEFAULT_MEMORY_LIMIT = 10_240;

const OUTPUT_FORMATS = new Map<string, MessageKey>([
  ['cli', 'prompt.channelCli'],
  ['web', 'prompt.channelWeb'],
  ['plugin:feishu', 'prompt.channelFeishu'],
  ['plugin:wecom', 'prompt.channelWecom'],
]);

/**
 * What stays the same from call to call: persona, policies and the project's instructions. Providers cache a
 * request by its leading text, so no clock, path or terminal size may enter it; they belong in the environment context.
 */
export function buildSystemPrompt(args: PromptArgs): string {
  const { i18n, instance, memory, clarifyEnabled = true } = args;
  const { t } = i18n;
  return paragraphs(
    args.personaExtra || t('prompt.persona'),
    section('content_policy', t('prompt.contentPolicy')),
    clarifyEnabled && t('prompt.personaClarify'),
    t('prompt.language'),
    instance && instanceLines(instance, t),
    section('memory_policy', memory && t('prompt.memoryPolicy', { limit: memoryLimit(memory.limits) })),
    section('subagent_capability', args.subagentCapable && !args.subagentBrief && t('prompt.subagentCapability')),
    section('knowledge', args.knowledge),
    section('session_title', t('prompt.sessionTitle')),
    section('output_format', t(outputFormatKey(args.channel))),
    buildAgentsMdContext(args),
    section('prompt_version', args.version || PROMPT_VERSION),
  );
}

/** The section of the project's instruction files; empty when there are none. */
export function buildAgentsMdContext({ agentsMd, i18n }: Pick<PromptArgs, 'agentsMd' | 'i18n'>): string {
  return agentsMd ? instructionSection('agents_md', agentsMd.text, agentsMd.truncated, i18n.t) : '';
}

export function instructionSection(tag: string, text: string, truncated: boolean, t: Translate): string {
  if (!text.trim()) return '';
  return section(tag, paragraphs(t('prompt.agentsMdIntro'), text.trim(), truncated && t('prompt.agentsMdTruncated')));
}

/** The provider's name in a model id; empty when the id names none. */
export function providerOf(model: string): string {
  return model.slice(0, Math.max(0, model.indexOf('/')));
}

function instanceLines(instance: PromptInstance, t: Translate): string {
  const { version, language, approval, languageSource: source } = instance;
  const provider = instance.provider || providerOf(instance.model);
  return lines(
    t('prompt.contextTitle'),
    version && t('prompt.version', { version }),
    provider && t('prompt.provider', { provider }),
    language && t('prompt.uiLanguage', { language, configured: instance.languageConfigured || 'auto', source }),
    approval && t('prompt.approval', { approval }),
    t('prompt.answerContext'),
    t('prompt.noSecrets'),
  );
}

function memoryLimit({ memory, user }: MemoryProvider['limits']): string {
  const kilobytes = [memory, user].map((limit) => Math.max(1, Math.round((limit || DEFAULT_MEMORY_LIMIT) / 1024)));
  return [...new Set(kilobytes)].join('/');
}

function outputFormatKey(channel: string): MessageKey {
  return OUTPUT_FORMATS.get(channel) ?? (channel.startsWith('plugin:') ? 'prompt.channelIm' : 'prompt.channelDefault');
}
