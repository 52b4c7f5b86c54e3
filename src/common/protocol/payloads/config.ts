import type { OpenPayload } from '../payload.ts';

export interface ConfigOps {
  set_language: OpenPayload;
  config_get: OpenPayload;
  config_set: { key: string; value?: unknown; remove?: boolean };
  config_history: OpenPayload;
  plugins_list: OpenPayload;
  plugin_setup: OpenPayload;
  llm_setup: OpenPayload;
  llm_setup_browser_start: OpenPayload;
  llm_setup_browser_cancel: OpenPayload;
  account_refresh: OpenPayload;
  account_logout: OpenPayload;
}

export interface ConfigEvents {
  config: OpenPayload;
  config_saved: OpenPayload;
  config_history: OpenPayload;
  plugins: OpenPayload;
  llm_setup: OpenPayload;
  llm_setup_browser_start: OpenPayload;
  llm_setup_browser_result: OpenPayload;
  account_refreshed: OpenPayload;
  account_logged_out: OpenPayload;
}
