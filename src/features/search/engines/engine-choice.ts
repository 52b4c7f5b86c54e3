import { asText, isOneOf } from '../../../common/json.ts';
import type { SearchKind } from '../search-kinds.ts';

export const ENGINE_NAMES = ['bing', 'baidu', 'so360', 'duckduckgo', 'sogou', 'google', 'brave', 'deepseek'] as const;

export type Engine = (typeof ENGINE_NAMES)[number];
/** The engines that have a result page; the other one is the gateway's search. */
export type PageEngine = Exclude<Engine, 'deepseek'>;

/** Their pages are built by scripts, so only a browser can read them. */
export const BROWSER_ONLY: ReadonlySet<Engine> = new Set(['google', 'brave']);

const ENGINE_ALIASES = new Map([
  ['ddg', 'duckduckgo'],
  ['360', 'so360'],
  ['so', 'so360'],
]);

const VALID = `valid: ${ENGINE_NAMES.join(', ')}`;

function hasCjk(text: string): boolean {
  return /[\u3400-\u9fff\u3040-\u30ff\uac00-\ud7af]/.test(text);
}

function resolveEngineName(raw: unknown): Engine | undefined {
  const name = asText(raw).trim().toLowerCase();
  const engine = ENGINE_ALIASES.get(name) ?? name;
  return isOneOf(ENGINE_NAMES, engine) ? engine : undefined;
}

/** Undefined leaves the choice to {@link defaultEngines}. */
function parseEnginesArg(raw: unknown): Engine[] | undefined {
  if (raw == null || raw === '') return undefined;
  const engines = [raw].flat().map((value: unknown) => {
    const engine = resolveEngineName(value);
    if (engine) return engine;
    throw new Error(`unknown engine: ${value ? asText(value) || JSON.stringify(value) : '(empty)'}. ${VALID}`);
  });
  return [...new Set(engines)];
}

interface Occasion extends SearchKind {
  query: string;
  configured: readonly unknown[];
}

function defaultEngines({ type, topic, query, configured }: Occasion): Engine[] {
  if (configured.length > 0) return configured.flatMap((name) => resolveEngineName(name) ?? []);
  if (type === 'images') return ['bing', 'sogou'];
  if (topic === 'news') return ['baidu', 'sogou', 'bing', 'deepseek'];
  if (topic === 'academic') return ['bing', 'duckduckgo', 'deepseek'];
  return ['bing', 'baidu', 'so360', ...(hasCjk(query) ? [] : ['duckduckgo' as const]), 'deepseek'];
}

/** The engines that the caller named, else those that suit the search. Throws for an unknown name, and for none. */
export function chooseEngines(named: unknown, occasion: Occasion): Engine[] {
  const engines = parseEnginesArg(named) ?? defaultEngines(occasion);
  if (engines.length === 0) throw new Error(`unknown engine. ${VALID}`);
  return engines;
}
