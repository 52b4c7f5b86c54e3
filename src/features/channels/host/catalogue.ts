/*
 * Loads plugin modules and keeps in memory the titles and required settings that each one
 * declares. `load` is the one writer of that map; `readMeta` fills it through `load` for plugins
 * that are not to run. Lookups of a name not loaded yet fall back to empty values. `load` does not
 * validate, so a caller runs `checkPlugin` before it uses the result as a plugin.
 */
import type { PluginConfig } from '../../../common/config.ts';
import { asList, asRecord, asText, isFilledText, type JsonObject } from '../../../common/json.ts';
import { importAfresh } from '../../../platform/foundation/import-afresh.ts';
import type { Language } from '../../../common/language.ts';
import type { ChannelPlugin } from '../contract.ts';

export interface DisplayMeta {
  title: string;
  titleEn: string;
  required: string[];
  setupKind: string;
}

const UNKNOWN: DisplayMeta = { title: '', titleEn: '', required: [], setupKind: '' };

function displayMeta({ title, titleEn, required, setup, setupKind }: JsonObject): DisplayMeta {
  return {
    title: asText(title),
    titleEn: asText(titleEn),
    required: asList(required).filter(isFilledText),
    setupKind: typeof setup === 'function' && typeof setupKind === 'string' ? setupKind : '',
  };
}

/**
 * Strings must hold more than blanks; of other values only null and undefined count as missing, so
 * `0` and `false` pass.
 */
export function isConfigured({ required }: DisplayMeta, config: PluginConfig): boolean {
  return required
    .map((key) => config[key])
    .every((value) => (typeof value === 'string' ? value.trim() : value != null));
}

/** The settings without which a plugin does not run; its connection was made with them. */
export function credentialsOf({ required }: DisplayMeta, config: PluginConfig): string {
  // Values follow the order of `required`, so two results compare as plain strings: `token` "a"
  // and `port` 1 give `["a",1]`.
  return JSON.stringify(required.map((key) => config[key]));
}

export function checkPlugin(module: JsonObject, directory: string): asserts module is JsonObject & ChannelPlugin {
  if (typeof module.start !== 'function' || typeof module.stop !== 'function') {
    throw new Error('default export must provide start()/stop()');
  }
  // Settings and leases go by directory name, but incoming messages by the module's own, so the
  // two must agree.
  if (module.name !== directory) {
    throw new Error(`plugin name "${asText(module.name)}" must match directory "${directory}"`);
  }
}

export type Catalogue = ReturnType<typeof createCatalogue>;

/** Loads plugins, and remembers how each presents itself so that the settings can name those that do not run. */
export function createCatalogue(discover: () => Map<string, string>, getLanguage: () => Language) {
  const known = new Map<string, DisplayMeta>();

  async function load(name: string, file: string): Promise<JsonObject> {
    const module = asRecord((await importAfresh(file)).default);
    // Set after the import, so a failed reload leaves the earlier entry in place.
    known.set(name, displayMeta(module));
    return module;
  }

  return {
    discover,
    load,
    knows: (name: string) => known.has(name),
    metaOf: (name: string) => known.get(name) ?? UNKNOWN,
    /** What the user calls it. */
    titleOf(name: string): string {
      const { title, titleEn } = known.get(name) ?? UNKNOWN;
      return (getLanguage() === 'en' ? titleEn || title : title || titleEn) || name;
    },
    async readMeta(name: string, file: string): Promise<void> {
      // A broken plugin is reported when somebody wants it to run.
      await load(name, file).catch(() => {});
    },
  };
}
