import type { EventFrame, EventName, OpName } from './frames.ts';
import type { BrowserLoginStart } from './payloads/config.ts';
import type { SessionEvents, SessionPeek, SessionSnapshot } from './payloads/session.ts';

/** Which event answers an op. What is missing here has no answer, or, as with a chat, one that may take hours. */
export const ANSWERS = {
  session_open: 'session',
  session_new: 'session',
  session_query: 'session_page',
  session_peek: 'session',
  session_history: 'session_history',
  session_export: 'session_export',
  session_info: 'session_info',
  session_compact: 'session_compacted',
  session_delete: 'session_deleted',
  session_autotitle: 'session_autotitled',
  session_set_title: 'session_titled',
  session_set_workspace: 'session',
  session_set_access: 'session',
  session_branch: 'session',
  session_edit: 'session_rewound',
  knowledge_bind: 'session',
  set_model: 'model_set',
  set_model_effort: 'model_effort_set',
  model_catalog: 'model_catalog',
  models_refresh: 'models_refreshed',
  model_test: 'model_test',
  config_get: 'config',
  config_set: 'config_saved',
  config_history: 'config_history',
  plugins_list: 'plugins',
  plugin_setup: 'plugins',
  llm_setup: 'llm_setup',
  llm_setup_browser_start: 'llm_setup_browser_start',
  llm_setup_browser_cancel: 'llm_setup_browser_start',
  account_refresh: 'account_refreshed',
  account_logout: 'account_logged_out',
  invoke: 'invoke_result',
  task_list: 'tasks',
  task_save: 'task_saved',
  task_remove: 'task_removed',
  task_run: 'task_started',
  asr_start: 'asr_ready',
  asr_file: 'asr_ready',
  mcp_status: 'mcp',
  mcp_reconnect: 'mcp',
  mcp_tools: 'mcp_tools',
  system_info: 'system_info',
  system_action: 'system_action',
  desktop_support: 'desktop_support',
  app_remove: 'app_removed',
  mivo_remove: 'mivo_removed',
  app_opx: 'app_opx',
  market_config: 'market_config',
  market_search: 'market_search',
  market_get: 'market_get',
  market_mine: 'market_mine',
  market_verify_key: 'market_verify_key',
  market_status: 'market_status',
  market_preflight: 'market_preflight',
  market_submit: 'market_submit',
  market_submit_cancel: 'market_submit_cancel',
  market_install: 'market_install',
  market_install_cancel: 'market_install_cancel',
  skills_list: 'skills_list',
  mount_attach: 'mount_attached',
  service_open: 'service_opened',
} as const satisfies Partial<Record<OpName, EventName>>;

export type AnsweredOp = keyof typeof ANSWERS;

/** What may come, any number of times, before the answer. */
interface ProgressNames {
  invoke: 'invoke_delta';
  market_submit: 'market_progress';
  market_install: 'market_progress';
}

/** The payloads of events that say more, or less, in answer to one op than they do elsewhere. */
interface OwnPayloads {
  session_peek: SessionEvents['session'] | SessionPeek;
  session_edit: SessionSnapshot;
  session_compact: SessionEvents['session_compacted'] & { outcome: object };
  llm_setup_browser_start: BrowserLoginStart;
}

/** The answer to an op when it is not refused. */
export type Answer<Op extends AnsweredOp> = Op extends keyof OwnPayloads
  ? { e: (typeof ANSWERS)[Op] } & OwnPayloads[Op]
  : EventFrame<(typeof ANSWERS)[Op]>;

export type Progress<Op extends OpName = OpName> = Op extends keyof ProgressNames
  ? EventFrame<ProgressNames[Op]>
  : never;

/** What the server may send in reply to an op. */
export type Reply<Op extends OpName> =
  | EventFrame<'error'>
  | Progress<Op>
  | (Op extends AnsweredOp ? Answer<Op> : never);
