// The settings that a test of their own value can judge, in the order in which their issues are listed.
import { asRecord, asText, isPlainObject, isStringList } from '../../../../common/json.ts';
import { isSupportedLanguageSetting } from '../../../../common/language.ts';
import { DEFAULT_CONFIG } from '../defaults.ts';
import {
  emptyOr,
  integerFrom,
  isBoolean,
  isHttpUrl,
  isPositive,
  isString,
  oneOf,
  type Rule,
  type Test,
  valueAt,
} from './rules.ts';

const nameList = (key: string): Rule => [key, isStringList, 'nameListInvalid', key];

/**
 * Both ends are included, and numeric text counts: '1.25' passes and 1.6 fails. Text that is no
 * number becomes NaN, which fails both comparisons.
 */
const isFontScale: Test = (value) => Number(asText(value)) >= 1 && Number(asText(value)) <= 1.5;
/**
 * Null and other falsy items pass, while a nested object or list fails. When `env` is a string
 * there are no entries to object to, so only the `isPlainObject` rule for the same key reports it.
 */
const hasOnlyScalars: Test = (env) => Object.values(asRecord(env)).every((item) => !item || typeof item !== 'object');

/**
 * Every rule is judged on its own, and a missing value passes. A section therefore needs a rule
 * for itself besides those for its members: with `browser` set to 'yes', `browser.enabled` is
 * undefined and passes, so only the `browser` rule reports the mistake. The three subagent limits
 * can share one message because its `{key}` defaults to the last name of the dotted key, such as
 * `maxDepth`.
 */
export const AGENT_RULES: readonly Rule[] = [
  ['agent.planning', isBoolean, 'agentPlanningInvalid'],
  ['agent.clarify', isBoolean, 'agentClarifyInvalid'],
  ['agent.agentsMd', isBoolean, 'agentAgentsMdInvalid'],
  ['agent.agentsMdMaxBytes', integerFrom(1), 'agentAgentsMdMaxBytesInvalid'],
  ['browser', isPlainObject, 'browserInvalid'],
  ['browser.enabled', isBoolean, 'browserEnabledInvalid'],
  ['browser.headless', isBoolean, 'browserHeadlessInvalid'],
  ['browser.maximize', isBoolean, 'browserMaximizeInvalid'],
  ['browser.profile', isString, 'browserProfileInvalid'],
  ['browser.rendererProcessLimit', integerFrom(0), 'browserRendererProcessLimitInvalid'],
  ['agent.parallelTools', isBoolean, 'agentParallelToolsInvalid'],
  ['desktopClient.channel', emptyOr(oneOf('stable', 'beta', 'alpha')), 'desktopClientChannelInvalid'],
  ['agent.maxParallelTools', integerFrom(1), 'agentMaxParallelInvalid'],
  ['agent.subagent', isPlainObject, 'agentSubagentInvalid'],
  ['agent.subagent.enabled', isBoolean, 'agentSubagentEnabledInvalid'],
  ['agent.subagent.approval', oneOf('inherit', 'auto', 'deny'), 'agentSubagentApprovalInvalid'],
  ['agent.subagent.maxParallel', integerFrom(1), 'agentSubagentLimitInvalid'],
  ['agent.subagent.maxDepth', integerFrom(1), 'agentSubagentLimitInvalid'],
  ['agent.subagent.maxIterations', integerFrom(1), 'agentSubagentLimitInvalid'],
  ['ui.language', emptyOr(isSupportedLanguageSetting), 'languageInvalid'],
];

/** These depend on the configuration, because a chunk may not be larger than its upload. */
export function serviceRules(config: unknown): Rule[] {
  const maxUploadMb = valueAt(config, 'web.maxUploadMb');
  // An upload limit that is missing or invalid is replaced by the default, so the chunk size can
  // still be judged; the invalid limit gets its own issue from the `web.maxUploadMb` rule. With a
  // limit of 10, a chunk of 10 passes and one of 12 fails.
  const uploadLimit = isPositive(maxUploadMb) ? maxUploadMb : DEFAULT_CONFIG.web.maxUploadMb;
  const isCurve = oneOf('elk', 'stepAfter', 'stepBefore', 'step', 'linear', 'basis');
  // Two rules on one key can both report. An `asr.hotkey` of 5 breaks the string rule and the
  // choice rule, while 'Space' breaks only the second. Sizes and durations tested with
  // `isPositive` may be fractions, so a chunk of 0.5 is valid, whereas `integerFrom` takes whole
  // numbers only.
  return [
    ['web.port', integerFrom(1, 65_535), 'webPortInvalid'],
    ['web.appTools', isStringList, 'webAppToolsInvalid'],
    ...['skills.disabled', 'skills.enabled', 'web.disabledApps', 'web.allowedOrigins'].map(nameList),
    ['skills.maxInPrompt', integerFrom(1, 5000), 'skillsMaxInvalid'],
    ['skills.evolve', oneOf('ask', 'auto', 'off'), 'skillsEvolveInvalid'],
    ['skills.scanCursorClaude', isBoolean, 'skillsScanCursorClaudeInvalid'],
    ['logging.retentionDays', integerFrom(1, 365), 'loggingRetentionInvalid'],
    ['web.appearance.theme', emptyOr(oneOf('dark', 'light', 'auto')), 'webThemeInvalid'],
    ['web.appearance.windowStyle', emptyOr(oneOf('auto', 'macos', 'windows')), 'webWindowStyleInvalid'],
    ['web.appearance.glass', emptyOr(oneOf('auto', 'on', 'off')), 'webGlassInvalid'],
    ['web.appearance.fontScale', emptyOr(isFontScale), 'webFontScaleInvalid'],
    ['web.appearance.mermaidCurve', emptyOr(isCurve), 'webMermaidCurveInvalid'],
    ['web.maxUploadMb', isPositive, 'webMaxUploadInvalid'],
    ['web.uploadChunkMb', (value) => isPositive(value) && value <= uploadLimit, 'webUploadChunkInvalid'],
    ['web.remote', oneOf('auto', true, false), 'webRemoteInvalid'],
    ['web.plantumlServer', emptyOr(isHttpUrl), 'webPlantumlServerInvalid'],
    ['fetch.maxRequests', integerFrom(1), 'fetchMaxRequestsInvalid'],
    ['fetch.cacheTtlMs', isPositive, 'fetchCacheTtlInvalid'],
    ['webSearch', isPlainObject, 'webSearchInvalid'],
    ['webSearch.enabled', isBoolean, 'webSearchEnabledInvalid'],
    ['webSearch.useBrowser', isBoolean, 'webSearchUseBrowserInvalid'],
    ['webSearch.maxResults', integerFrom(1), 'webSearchMaxResultsInvalid'],
    ['webSearch.timeoutMs', isPositive, 'webSearchTimeoutInvalid'],
    ['asr', isPlainObject, 'asrInvalid'],
    ['asr.kessam', isBoolean, 'asrKessamInvalid'],
    ['asr.enableSpeakerInfo', isBoolean, 'asrEnableSpeakerInfoInvalid'],
    ['asr.model', isString, 'asrFieldInvalid'],
    ['asr.provider', isString, 'asrFieldInvalid'],
    ['asr.language', isString, 'asrFieldInvalid'],
    ['asr.hotkey', isString, 'asrFieldInvalid'],
    ['asr.hotkey', oneOf('', 'Control', 'Alt', 'Shift', 'Meta'), 'asrHotkeyInvalid'],
    ['runtime.env', isPlainObject, 'runtimeEnvInvalid'],
    ['runtime.env', hasOnlyScalars, 'runtimeEnvValueInvalid'],
  ];
}

export const MARKET_RULES: readonly Rule[] = [
  ['web.market', isPlainObject, 'webMarketInvalid'],
  ['web.market.baseURL', emptyOr(isHttpUrl), 'webMarketBaseUrlInvalid'],
  ['web.market.enabled', isBoolean, 'webMarketFieldInvalid'],
  ['web.market.baseURL', isString, 'webMarketFieldInvalid'],
];
