import type { OpenPayload } from '../payload.ts';

export interface MarketOps {
  market_config: OpenPayload;
  market_search: OpenPayload;
  market_get: OpenPayload;
  market_mine: OpenPayload;
  market_verify_key: OpenPayload;
  market_status: OpenPayload;
  market_preflight: OpenPayload;
  market_submit: OpenPayload;
  market_submit_cancel: OpenPayload;
  market_install: OpenPayload;
  market_install_cancel: OpenPayload;
}

export interface MarketEvents {
  market_config: OpenPayload;
  market_search: OpenPayload;
  market_get: OpenPayload;
  market_mine: OpenPayload;
  market_verify_key: OpenPayload;
  market_status: OpenPayload;
  market_preflight: OpenPayload;
  market_submit: OpenPayload;
  market_progress: OpenPayload;
  market_submit_cancel: OpenPayload;
  market_install: OpenPayload;
  market_install_cancel: OpenPayload;
}
