import type { OpenPayload } from '../payload.ts';

export interface ModelOps {
  set_model: { sid: string; model: string };
  set_model_effort: OpenPayload;
  model_catalog: OpenPayload;
  models_refresh: OpenPayload;
  model_test: OpenPayload;
}

export interface ModelEvents {
  model_set: { sid: string; model: string };
  model_effort_set: OpenPayload;
  model_catalog: OpenPayload;
  models_refreshed: OpenPayload;
  model_test: OpenPayload;
}
