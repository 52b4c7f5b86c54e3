import type { Choice, Section } from './fields.ts';
import { WP_ACCENT_PRESETS } from '../appearance/accents.ts';

const same = (...values: string[]): Choice[] => values.map((value) => [value, value]);

/** All sections in the order of the navigation, with the settings that are more or less one control each. */
export const SECTIONS = [
  {
    id: 'general',
    icon: 'sliders',
    fields: [
      {
        key: 'ui.language',
        type: 'select',
        options: [
          ['auto', '自动 / Auto'],
          ['zh-CN', '简体中文'],
          ['en', 'English'],
        ],
      },
      { key: 'ui.stream', type: 'bool' },
      { key: 'ui.showThinking', type: 'bool' },
      { key: 'ui.color', type: 'bool' },
    ],
  },
  { id: 'account', icon: 'wallet', fields: [] },
  {
    id: 'appearance',
    icon: 'palette',
    fields: [
      {
        key: 'web.appearance.theme',
        type: 'select',
        options: [
          ['dark', 'themeDark'],
          ['light', 'themeLight'],
          ['auto', 'themeAuto'],
        ],
      },
      {
        key: 'web.appearance.fontScale',
        type: 'select',
        def: '1',
        options: [
          ['1', 'fontScaleStd'],
          ['1.1', '110%'],
          ['1.2', '120%'],
          ['1.3', '130%'],
          ['1.4', '140%'],
          ['1.5', '150%'],
        ],
      },
      {
        key: 'web.appearance.windowStyle',
        type: 'select',
        def: 'auto',
        options: [
          ['auto', 'winStyleAuto'],
          ['macos', 'winStyleMac'],
          ['windows', 'winStyleWindows'],
        ],
      },
      {
        key: 'web.appearance.glass',
        type: 'select',
        def: 'auto',
        options: [
          ['auto', 'glassAuto'],
          ['on', 'glassOn'],
          ['off', 'glassOff'],
        ],
      },
      { key: 'web.restoreWindows', type: 'bool' },
      {
        key: 'web.appearance.accent',
        type: 'select',
        options: WP_ACCENT_PRESETS.map(({ value, label }) => [value, label] as const),
      },
      {
        key: 'web.appearance.mermaidCurve',
        type: 'select',
        def: 'elk',
        options: [
          ['elk', 'mermaidElk'],
          ['stepAfter', 'mermaidStepAfter'],
          ['stepBefore', 'mermaidStepBefore'],
          ['step', 'mermaidStep'],
          ['linear', 'mermaidLinear'],
          ['basis', 'mermaidBasis'],
        ],
      },
    ],
  },
  {
    id: 'llm',
    icon: 'cpu',
    fields: [
      { key: 'llm.defaultModel', type: 'modelPick', test: true },
      { key: 'llm.fallback', type: 'lines', wide: true },
    ],
  },
  {
    id: 'voice',
    icon: 'mic',
    hint: 'voiceHint',
    fields: [
      { key: 'asr.kessam', type: 'bool', def: true },
      { key: 'asr.model', type: 'asrPick' },
      { key: 'asr.language', type: 'text' },
      { key: 'asr.enableSpeakerInfo', type: 'bool', def: true },
      { key: 'asr.hotkey', type: 'select', options: [...same('Control', 'Alt', 'Shift', 'Meta'), ['', 'hotkeyOff']] },
    ],
  },
  { id: 'skills', icon: 'sparkles', fields: [] },
  { id: 'apps', icon: 'mivo', fields: [] },
  {
    id: 'security',
    icon: 'shield',
    fields: [
      { type: 'group', id: 'sandbox', label: 'secGroupSandbox' },
      { key: 'secAccess', type: 'static', text: 'secAccessValue' },
      { key: 'security.workspaceRoot', type: 'text', wide: true, folder: true },
      { key: 'secEngine', type: 'static' },
      { type: 'group', id: 'files', label: 'secGroupFiles' },
      { key: 'security.extraWritable', type: 'tags', wide: true },
      { key: 'security.denyRead', type: 'tags', wide: true },
      { key: 'security.allowOstrelHome', type: 'bool' },
      { key: 'security.allowSendOutsideWorkspace', type: 'bool' },
      { type: 'group', id: 'commands', label: 'secGroupCommands' },
      {
        key: 'security.approval',
        type: 'select',
        options: [
          ['ask', 'secApprovalAsk'],
          ['auto', 'secApprovalAuto'],
          ['deny', 'secApprovalDeny'],
        ],
      },
      { key: 'security.confirmTimeoutSec', type: 'number', min: 1, max: 3600 },
      { key: 'security.autoAllowReadOnly', type: 'bool' },
      { key: 'security.allowlist', type: 'tags', wide: true },
      { key: 'security.denylist', type: 'tags', wide: true },
      { type: 'group', id: 'records', label: 'secGroupRecords' },
      { key: 'secEvents', type: 'events', wide: true },
    ],
  },
  {
    id: 'agent',
    icon: 'chatDots',
    fields: [
      { key: 'agent.maxIterations', type: 'number', min: 1 },
      { key: 'agent.contextWindow', type: 'number', min: 1 },
      { key: 'agent.thinking', type: 'select', options: same('off', 'on') },
      { key: 'agent.planning', type: 'bool' },
      { key: 'agent.clarify', type: 'bool', def: true },
      { key: 'agent.agentsMd', type: 'bool', def: true },
      { key: 'agent.parallelTools', type: 'bool' },
      { key: 'agent.maxParallelTools', type: 'number', min: 1 },
      { key: 'agent.subagent.enabled', type: 'bool' },
      { key: 'agent.subagent.approval', type: 'select', options: same('inherit', 'auto', 'deny') },
      { key: 'agent.subagent.maxParallel', type: 'number', min: 1 },
      { key: 'agent.subagent.maxDepth', type: 'number', min: 1 },
      { key: 'agent.subagent.maxIterations', type: 'number', min: 1 },
      { key: 'session.restore', type: 'select', options: same('last', 'none') },
      { key: 'session.reset.idleMinutes', type: 'number', min: 0 },
      { key: 'session.reset.daily', type: 'bool' },
      { key: 'session.dmScope', type: 'select', options: same('main', 'peer') },
      { key: 'memory.memoryMaxChars', type: 'number', min: 1 },
      { key: 'memory.userMaxChars', type: 'number', min: 1 },
      { key: 'memory.compactThreshold', type: 'number', step: 0.05, min: 0, max: 1 },
      { key: 'memory.principlesIndexThreshold', type: 'number', min: 0 },
      { key: 'memory.keepRecentRatio', type: 'number', step: 0.05, min: 0, max: 1 },
      { key: 'logging.level', type: 'select', options: same('debug', 'info', 'warn', 'error') },
      { key: 'logging.llmTrace', type: 'bool' },
      { key: 'logging.llmTraceRedact', type: 'bool' },
      { key: 'logging.toolTrace', type: 'bool' },
      { key: 'logging.toolTraceRedact', type: 'bool' },
      { key: 'logging.toolPreviewMax', type: 'number', min: 0 },
      { key: 'logging.toolDetailMax', type: 'number', min: 0 },
      { key: 'logging.fetchTrace', type: 'bool' },
      { key: 'logging.fetchTraceRedact', type: 'bool' },
      { key: 'fetch.maxRequests', type: 'number', min: 1 },
      { key: 'webSearch.enabled', type: 'bool', def: true },
      { key: 'webSearch.useBrowser', type: 'bool', def: true },
      { key: 'webSearch.maxResults', type: 'number', min: 1 },
    ],
  },
  { id: 'plugins', icon: 'chat', fields: [] },
  {
    id: 'mcp',
    icon: 'plug',
    fields: [
      { key: 'mcp.enabled', type: 'bool' },
      { key: 'mcp.timeoutMs', type: 'number', min: 1 },
    ],
  },
  {
    id: 'web',
    icon: 'globe',
    hint: 'restartHint',
    fields: [
      { key: 'web.host', type: 'text' },
      { key: 'web.port', type: 'number', min: 0, max: 65_535 },
      { key: 'web.token', type: 'secret' },
      { key: 'web.open', type: 'bool' },
      { key: 'web.autoReloadApps', type: 'bool' },
      {
        key: 'web.appVerifyMode',
        type: 'select',
        def: 'cdp',
        options: [
          ['cdp', 'verifyModeCdp'],
          ['desktop', 'verifyModeDesktop'],
        ],
      },
      { key: 'web.preview.trustHtml', type: 'bool' },
      { key: 'web.sessionIdleMinutes', type: 'number', min: 0 },
      { key: 'web.maxUploadMb', type: 'number', min: 1 },
      { key: 'web.uploadChunkMb', type: 'number', min: 1 },
      { key: 'web.appTools', type: 'lines', wide: true },
    ],
  },
  { id: 'doctor', icon: 'stethoscope', fields: [] },
  { id: 'about', icon: 'ostrel', fields: [] },
] as const satisfies readonly Section[];

export type SectionId = (typeof SECTIONS)[number]['id'];

/** The settings of "agent" are many. Each of these starts a group of them. */
export const AGENT_HEADINGS: Readonly<Record<string, string>> = {
  'agent.maxIterations': 'agentGroupTurn',
  'agent.parallelTools': 'agentGroupTools',
  'agent.subagent.enabled': 'agentGroupSubagents',
  'session.restore': 'agentGroupSessions',
  'memory.memoryMaxChars': 'agentGroupMemory',
  'logging.level': 'agentGroupLogs',
  'fetch.maxRequests': 'agentGroupWeb',
};

/** The desktop host manages these itself. */
const HOST_MANAGED = new Set<string>(['web.host', 'web.port', 'web.token', 'web.open', 'web.uploadChunkMb']);

export const isSection = (id: unknown): id is SectionId => SECTIONS.some((section) => section.id === id);

export function visibleFields(section: Section, { desktop, ownSpeech }: { desktop: boolean; ownSpeech: boolean }) {
  if (section.id === 'web' && desktop)
    return section.fields.filter((field) => !('key' in field && HOST_MANAGED.has(field.key)));
  if (section.id === 'voice' && !ownSpeech)
    return section.fields.filter((field) => !('key' in field && field.key === 'asr.model'));
  return section.fields;
}
