import { asText, isOneOf, type JsonObject } from '../../../common/json.ts';

export const KNOWLEDGE_TARGETS = ['kb', 'entry', 'tag', 'history', 'trash'] as const;

/** The targets that each action takes. */
export const COMBOS = {
  list: ['kb', 'entry', 'tag', 'history', 'trash'],
  get: ['kb', 'entry', 'history'],
  create: ['kb', 'entry', 'tag'],
  update: ['kb', 'entry', 'tag', 'history'],
  remove: ['kb', 'entry', 'tag'],
  move: ['entry'],
  restore: ['history', 'trash'],
  purge: ['trash'],
  search: ['entry'],
  related: ['entry', 'kb'],
  reindex: ['kb'],
  stats: ['kb'],
  ingest: ['entry'],
  sync: ['kb'],
  enrich: ['entry'],
  batch: ['entry'],
} as const;

export type Action = keyof typeof COMBOS;
export const KNOWLEDGE_ACTIONS = Object.keys(COMBOS) as Action[];

/** The default is "entry" even where that is refused, so that restoring and purging must name their target. */
export function resolveTarget(args: JsonObject): { action: string; target: string } {
  const action = asText(args.action);
  const fallback = isOneOf(['list', 'reindex', 'stats', 'sync'], action) ? 'kb' : 'entry';
  return { action, target: asText(args.target) || fallback };
}
