/*
 * Turns the loose names that model ids use for a brand into one key, and that key into a label, a
 * group or an icon. One table feeds three lookups built at load: key to label, alias to key, and
 * the set of known keys. Labels, grouping and icons all pass their input through the alias lookup,
 * so "~Moonshot" and "kimi" end at the same brand.
 */
import { ICONS, icon } from '../icons/icons.ts';
import type { ParsedModelId } from './model-id.ts';

/** Brand key to its label, followed by the other names the brand goes by. */
const BRANDS: Record<string, readonly [label: string, ...aliases: string[]]> = {
  kessam: ['Kessam智算'],
  deepseek: ['DeepSeek'],
  qwen: ['Qwen', 'dashscope', 'alibaba', 'tongyi', '通义'],
  kimi: ['Kimi', 'moonshot', 'moonshotai'],
  zai: ['Z.ai', 'z-ai', 'z.ai', 'glm', 'chatglm', 'zhipu', '智谱'],
  wenxin: ['文心', 'baidu', 'qianfan', 'ernie', '文心'],
  minimax: ['MiniMax', 'abab'],
  doubao: ['豆包', 'volcengine', 'bytedance', 'bytedance-seed', 'volc', 'seedasr'],
  openai: ['OpenAI', 'chatgpt'],
  anthropic: ['Anthropic', 'claude'],
  gemini: ['Gemini', 'google', 'googleai'],
  meta: ['Meta', 'meta-llama', 'metaai'],
  mistral: ['Mistral', 'mistralai', 'mixtral'],
  xai: ['xAI', 'grok', 'x-ai'],
  cohere: ['Cohere', 'command-r'],
  perplexity: ['Perplexity', 'pplx', 'sonar'],
  nvidia: ['NVIDIA', 'nim', 'nvidia-nim'],
  microsoft: ['Microsoft', 'azure', 'phi'],
  bedrock: ['Amazon', 'amazon', 'aws', 'amazon-bedrock'],
  openrouter: ['OpenRouter'],
  yi: ['Yi', '01-ai', '01ai'],
  baichuan: ['百川'],
  stepfun: ['阶跃星辰', 'step'],
  hunyuan: ['混元', 'tencent'],
  ollama: ['Ollama'],
  fireworks: ['Fireworks', 'fireworks-ai'],
  together: ['Together', 'togethercomputer'],
  flux: ['Flux', 'black-forest', 'bfl', 'blackforestlabs'],
};

const LABELS = new Map(Object.entries(BRANDS).map(([key, [label]]) => [key, label]));
/**
 * Labels are skipped here, so 文心 resolves to its key because the table lists it a second time as
 * an alias.
 */
const CANON = new Map(Object.entries(BRANDS).flatMap(([key, [, ...aliases]]) => aliases.map((alias) => [alias, key])));
const KNOWN_BRANDS = new Set([...LABELS.keys(), 'ostrel']);

export const OTHER_LABEL = '其他';

export interface Brand {
  id: string;
  /** An image address, for a brand that has no inline mark. */
  url: string;
  svg: string;
  plate: false;
  letter: string;
}

export function canonicalVendorKey(key?: string | null): string {
  const name = (key ?? '').trim().toLowerCase().replace(/^~+/, '');
  return CANON.get(name) ?? name;
}

export function vendorLabel(key?: string | null, otherLabel = OTHER_LABEL): string {
  // An unknown key keeps its own spelling, trimmed; a blank one gets `otherLabel`.
  return LABELS.get(canonicalVendorKey(key)) ?? (key?.trim() || otherLabel);
}

/** The brand a model is listed under. The gateway is only a way in, so its models go by their vendor. */
export function vendorGroupKey({ vendor, provider }: Pick<ParsedModelId, 'vendor' | 'provider'>): string {
  // The vendor is tried before the provider: "openrouter/newlab/c" has an unknown vendor and goes
  // under openrouter, while "kessam/newlab/b" finds the gateway and falls through to newlab.
  const brand = [vendor, provider].map(canonicalVendorKey).find((key) => KNOWN_BRANDS.has(key));
  return brand && brand !== 'kessam' ? brand : canonicalVendorKey(vendor || provider);
}

export function brandIcon(key?: string | null, kind: 'model' | 'provider' = 'model'): Brand {
  const id = canonicalVendorKey(key);
  const [letter = ''] = vendorLabel(id);
  const brand = { id, url: '', svg: '', plate: false, letter: letter.toUpperCase() } as const;
  if (id === 'ostrel') return { ...brand, url: 'img/ostrel-logo.svg' };
  // The set is checked before `icon` is called, so an id like "constructor" never reaches that
  // lookup and gets the generic mark.
  if (KNOWN_BRANDS.has(id) && icon(id)) return { ...brand, svg: icon(id) };
  return { ...brand, id: kind, svg: kind === 'provider' ? ICONS.server : ICONS.cpu };
}
