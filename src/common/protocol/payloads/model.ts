/*
 * Types the choice, listing and testing of models, where most ops have an event that reports the
 * outcome.
 */
import type { ModelCatalog } from '../../model-catalog.ts';
import type { NoPayload } from '../payload.ts';

/**
 * `ms` is certain only on success; check for it before showing the time of a failure.
 */
export type ModelTest = { ok: true; ms: number; reply: string } | { ok: false; ms?: number; error: string };

export interface ModelOps {
  set_model: { sid: string; model: string };
  /**
   * Effort is kept by model, so unlike `set_model` this takes no `sid`.
   */
  set_model_effort: { model: string; effort: string };
  model_catalog: NoPayload;
  models_refresh: NoPayload;
  model_test: { model: string };
}

export interface ModelEvents {
  model_set: { sid: string; model: string };
  model_effort_set: { model: string; effort: string };
  model_catalog: ModelCatalog;
  /** `errors` is by provider; one that failed keeps its old list. */
  models_refreshed: { changed: boolean; errors: Record<string, string> };
  model_test: { model: string } & ModelTest;
}
