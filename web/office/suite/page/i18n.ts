import { isRecord } from '../../../../src/common/json.ts';
import { chinese } from '../chinese/chinese.ts';
import type { Translation } from '../contract.ts';
import { normalizeLanguage } from './language.ts';
import { pseudoLocalized } from './pseudo-locale.ts';

const TRANSLATED_ATTRIBUTES = ['title', 'placeholder', 'aria-label', 'data-tip', 'alt'];

/** A text without the suffix that tells it from an equal one, as "Open|menu" does. */
export function plainText(text: string): string {
  return text.replace(/(\S)\|[A-Za-z][A-Za-z -]*$/, '$1');
}

/** A translation is used only when it takes the same arguments as its source. */
function placeholders(text: string): string {
  return (text.match(/\{\d+\}/g) ?? []).sort().join(',');
}

function fill(text: string, args: unknown[]): string {
  return args.length === 0 ? text : text.replace(/\{(\d+)\}/g, (mark, n) => String(args[Number(n)] ?? mark));
}

export interface TranslationOptions {
  lang: string;
  /** The dictionary's own text, or null when there is none. */
  loadDictionary: (lang: string) => Promise<unknown>;
}

export function createTranslation({ lang: tag, loadDictionary }: TranslationOptions): Translation {
  const lang = normalizeLanguage(tag) ?? 'en';
  const missed = new Set<string>();
  let dictionary: Map<string, string> | null = null;
  let override: ((text: string, plain: string) => string) | null = null;
  let isReady = lang === 'en';

  const ready = isReady ? Promise.resolve() : load();

  async function load(): Promise<void> {
    try {
      const entries = await loadDictionary(lang === 'qps' ? 'en' : lang);
      if (isRecord(entries)) dictionary = new Map(Object.entries(entries).filter(isTranslated));
    } catch {
      // Without a dictionary the suite speaks English, which is better than not starting.
    }
    isReady = true;
  }

  function translated(text: string, plain: string): string {
    const fits = (candidate: unknown): candidate is string =>
      typeof candidate === 'string' && candidate !== '' && placeholders(candidate) === placeholders(plain);
    if (lang === 'qps') {
      if (!dictionary || dictionary.has(text)) return pseudoLocalized(plain);
      if (/[A-Za-z]{2}/.test(text) && !text.startsWith('[')) missed.add(text);
      return plain;
    }
    return [override?.(text, plain), dictionary?.get(text), dictionary?.get(plain)].find(fits) ?? plain;
  }

  function t(text: string, ...args: unknown[]): string {
    // Callers hand over what they show, and not all of that is text.
    if (typeof text !== 'string' || text === '') return text;
    return fill(translated(text, plainText(text)), args);
  }

  function translateTree(root: Node | null): void {
    if (lang === 'en' || !root) return;
    if (root instanceof Element) {
      if (root.getAttribute('translate') === 'no') return;
      translateAttributes(root, t);
    }
    if (root instanceof Text) translateTextNode(root, t);
    else for (const child of root.childNodes) translateTree(child);
  }

  return {
    lang,
    dates: lang === 'en' || lang === 'qps' ? [] : lang,
    ready,
    whenReady: (fn) => (isReady ? fn() : ready.then(fn)),
    t,
    plain: plainText,
    missed,
    setOverride: (fn) => {
      override = typeof fn === 'function' ? fn : null;
    },
    translateTree,
  };
}

function isTranslated(entry: [string, unknown]): entry is [string, string] {
  return typeof entry[1] === 'string' && entry[1] !== '';
}

function translateAttributes(element: Element, t: Translation['t']): void {
  for (const name of TRANSLATED_ATTRIBUTES) {
    const text = element.getAttribute(name);
    const next = text && t(text);
    if (next && next !== text) element.setAttribute(name, next);
  }
}

function translateTextNode(node: Text, t: Translation['t']): void {
  if (node.parentElement && ['SCRIPT', 'STYLE'].includes(node.parentElement.tagName)) return;
  const text = node.data.replace(/\s+/g, ' ').trim();
  if (!/[A-Za-z]/.test(text)) return;
  const next = t(text);
  if (next === text) return;
  const [before = ''] = /^\s*/.exec(node.data) ?? [];
  const [after = ''] = /\s*$/.exec(node.data) ?? [];
  node.data = `${before}${next}${after}`;
}

/** The page's language, and the dictionary that lies beside the pages. */
export const i18n: Translation = createTranslation({
  lang: typeof document === 'undefined' ? 'en' : document.documentElement.lang,
  loadDictionary: async (lang) => {
    const response = await fetch(new URL(`../common/i18n/${lang}.json`, document.baseURI));
    return response.ok ? response.json() : null;
  },
});

if (i18n.lang === 'zh-CN') i18n.setOverride(chinese.override);

export const t = i18n.t;

/** Marks a text as translatable where it is defined; it is translated where it shows. */
export function N(text: string): string {
  return text;
}
