import { dirname } from 'node:path';
import type {
  ModelCatalogEntry,
  ModelModalities,
  PreferredApi,
  ReasoningCapability,
} from '../../../common/model-catalog.ts';
import { asNumber } from '../../../common/json.ts';
import { learnedContextWindow } from '../lessons.ts';
import { catalogKey, catalogStamp, loadModelCatalog } from './store.ts';

type NamedEntry = [name: string, entry: ModelCatalogEntry];

let contextWindows = { root: '', stamp: -1, table: new Map<string, number>() };

let catalog = { key: '', names: [] as readonly NamedEntry[] };

/** Every request asks, and a gateway may list hundreds of models, so files are read only after they changed. */
function byFullName(cacheRoot: string | undefined): readonly NamedEntry[] {
  const key = cacheRoot ? catalogKey(cacheRoot) : '';
  if (!key || key !== catalog.key) {
    const names = Object.entries(loadModelCatalog(cacheRoot)?.providers ?? {}).flatMap(([provider, entries]) =>
      entries.map((entry): NamedEntry => [`${provider}/${entry.id}`, entry]),
    );
    catalog = { key, names };
  }
  return catalog.names;
}

/** Each value under the model's bare id and under `<provider>/<id>`. A bare id goes to the provider read last. */
function lookupTable<Value>(
  cacheRoot: string | undefined,
  valueOf: (entry: ModelCatalogEntry) => Value | null,
): Record<string, Value> {
  const table = new Map<string, Value>();
  for (const [name, entry] of byFullName(cacheRoot)) {
    const value = valueOf(entry);
    if (value !== null) table.set(entry.id, value).set(name, value);
  }
  return Object.fromEntries(table);
}

export function modelContextWindowMap(cacheRoot: string | undefined): Record<string, number> {
  return lookupTable(cacheRoot, ({ contextLength }) => (contextLength > 0 ? contextLength : null));
}

export function modelReasoningMap(cacheRoot: string | undefined): Record<string, ReasoningCapability> {
  return lookupTable(cacheRoot, ({ reasoning }) => (reasoning?.supportedEfforts.length ? reasoning : null));
}

export function modelDetailsMap(cacheRoot: string | undefined): Record<string, ModelModalities> {
  return lookupTable(cacheRoot, ({ input, output }) => (input.length + output.length > 0 ? { input, output } : null));
}

/** By full name only, so that two gateways that list the same id do not mix. */
export function modelApiMap(cacheRoot: string | undefined): Record<string, PreferredApi> {
  return Object.fromEntries(
    byFullName(cacheRoot).flatMap(([name, { preferredApi }]) => (preferredApi ? [[name, preferredApi]] : [])),
  );
}

/** The most tokens that an answer of the model may have; 0 when not known. */
export function modelMaxOutput(model: string, cacheRoot: string | undefined): number {
  return byFullName(cacheRoot).find(([name]) => name === model)?.[1].maxOutput ?? 0;
}

interface ContextWindowOptions {
  cacheRoot?: string;
  /** A file in the cache directory, for callers that know only that. */
  catalogFile?: string;
  fallback?: number;
}

/** The model's context window in tokens. Cheap enough for every render: files are read only after they changed. */
export function modelContextWindow(
  model: string | undefined,
  { cacheRoot, catalogFile, fallback = 256_000 }: ContextWindowOptions = {},
): number {
  const name = model?.trim();
  const root = cacheRoot || (catalogFile && dirname(catalogFile));
  if (!name || !root) return asNumber(fallback);

  const stamp = catalogStamp(root);
  if (root !== contextWindows.root || stamp !== contextWindows.stamp) {
    contextWindows = { root, stamp, table: new Map(Object.entries(stamp ? modelContextWindowMap(root) : {})) };
  }
  return learnedContextWindow(name, root) ?? contextWindows.table.get(name) ?? asNumber(fallback);
}
