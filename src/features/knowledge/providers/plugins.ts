// A plug-in is `<knowledge>/plugins/<name>/plugin.js` (or `.mjs`, `.cjs`), which exports by default one
// `KnowledgeProviderPlugin` or a list of them.
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Config } from '../../../common/config.ts';
import { errorMessage } from '../../../common/errors.ts';
import { asRecord, asText, asTexts, isOneOf } from '../../../common/json.ts';
import { importAfresh } from '../../../platform/foundation/import-afresh.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import { PROVIDER_KINDS, type ProviderKind } from '../contracts.ts';
import type { ProviderFactory } from './builtin.ts';
import type { ProviderRegistry } from './registry.ts';

export const PLUGINS_DIR = 'plugins';
/**
 * In order of preference: with both `plugin.js` and `plugin.mjs` in a folder, the first is taken.
 */
const ENTRY_FILES = ['plugin.js', 'plugin.mjs', 'plugin.cjs'];

export interface KnowledgeProviderPlugin {
  kind: ProviderKind;
  /** The type to register; without it `name`, and without that the folder's name. */
  type?: string;
  name?: string;
  version?: string;
  create: ProviderFactory;
}

/** One line for each definition, or for a folder that gave none. `name` is the folder's. */
export type PluginReportLine =
  | { name: string; ok: true; kind: ProviderKind; type: string; version: string }
  | { name: string; ok: false; skipped?: true; error: string };

export function scanKnowledgePlugins(root: string): { name: string; dir: string; file: string }[] {
  let names: string[];
  try {
    names = readdirSync(join(root, PLUGINS_DIR));
  } catch {
    // Most homes have no such folder.
    return [];
  }
  // Names that begin with a dot and folders without an entry file drop out here, so they get no
  // line in the report.
  return names.flatMap((name) => {
    const dir = join(root, PLUGINS_DIR, name);
    const file = ENTRY_FILES.map((entry) => join(dir, entry)).find(existsSync);
    return file && !name.startsWith('.') ? [{ name, dir, file }] : [];
  });
}

async function importDefinitions(file: string): Promise<unknown[]> {
  const module = await importAfresh(file);
  // Without a default export the module itself is taken as the definition, so named exports `kind`
  // and `create` will do. `flat` lets one definition and a list go the same way.
  return [module.default ?? module].flat();
}

function isDefinition(value: unknown): value is KnowledgeProviderPlugin {
  const { kind, create } = asRecord(value);
  return isOneOf(PROVIDER_KINDS, kind) && typeof create === 'function';
}

interface PluginSetup {
  root: string;
  config: Config;
  registry: ProviderRegistry;
  logger?: Logger;
}

/** Never fails: a broken plug-in costs only itself. */
export async function loadKnowledgePlugins({
  root,
  config,
  registry,
  logger,
}: PluginSetup): Promise<PluginReportLine[]> {
  // Only a literal `true` turns plug-ins on; a truthy value such as the text "true" does not.
  if (config.knowledge.plugins.enabled !== true) return [];
  const allow = asTexts(config.knowledge.plugins.allow);

  function register(name: string, definition: unknown): PluginReportLine {
    // Reported rather than thrown, so the other definitions in the same list are still registered.
    if (!isDefinition(definition)) return { name, ok: false, error: 'invalid plugin shape (need { kind, create })' };
    const { kind } = definition;
    // In a folder `tools`, a definition with the name `pdf` and no `type` is registered as `pdf`,
    // while its report line and its source still say `tools`.
    const type = asText(definition.type || definition.name) || name;
    // Called through `definition`, so a `create` that uses `this` keeps working.
    registry.register(kind, type, (spec, ctx) => definition.create(spec, ctx), { source: `plugin:${name}` });
    return { name, kind, type, version: asText(definition.version), ok: true };
  }

  const report: PluginReportLine[] = [];
  for (const { name, file } of scanKnowledgePlugins(root)) {
    // An empty list admits each folder found. The check goes by the folder's name and comes before
    // the import, since importing already runs the plug-in's code.
    if (allow.length > 0 && !allow.includes(name)) {
      report.push({ name, ok: false, skipped: true, error: 'not in allow list' });
      continue;
    }
    try {
      // One at a time, so types are registered in the order of the scan. If registering the second
      // definition throws, the first stays registered and keeps its line, and the error adds
      // another.
      for (const definition of await importDefinitions(file)) report.push(register(name, definition));
    } catch (failure) {
      const error = errorMessage(failure);
      logger?.warn(EVENTS.knowledge.providerError, { plugin: name, error });
      report.push({ name, ok: false, error });
    }
  }
  return report;
}
