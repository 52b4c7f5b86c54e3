// What the page says and fetches while a verification runs. It is the whole page's, since an app's cannot be told apart.

import type { ConsoleEntry } from '../../../src/common/app-verify.ts';
import { errorMessage } from '../../../src/common/errors.ts';

const MAX_ENTRIES = 20;
const MAX_ENTRY_CHARS = 500;
const MAX_URLS = 10;
const MAX_URL_CHARS = 300;
const SHELL_TAG = '[ostrelos]';

/** One list for each run under way. They share one tap, so runs may end in any order. */
const captures = new Set<ConsoleEntry[]>();
let untap: (() => void) | undefined;

/** The returned function ends the capture and gives its entries. */
export function startVerifyConsoleCapture(): () => ConsoleEntry[] {
  const entries: ConsoleEntry[] = [];
  captures.add(entries);
  untap ??= tapConsole();
  return () => {
    if (captures.delete(entries) && captures.size === 0) {
      untap?.();
      untap = undefined;
    }
    return entries;
  };
}

function tapConsole(): () => void {
  const original = { error: console.error, warn: console.warn };
  for (const level of ['error', 'warn'] as const) {
    console[level] = (...args: unknown[]) => {
      note(level, args.map(argumentText).join(' '));
      original[level].apply(console, args);
    };
  }
  const onError = ({ message, error }: ErrorEvent) => note('error', message || error?.message || 'window error');
  const onRejection = ({ reason }: PromiseRejectionEvent) =>
    note('error', `unhandledrejection: ${errorMessage(reason)}`);
  window.addEventListener('error', onError);
  window.addEventListener('unhandledrejection', onRejection);

  return () => {
    Object.assign(console, original);
    window.removeEventListener('error', onError);
    window.removeEventListener('unhandledrejection', onRejection);
  };
}

function note(level: ConsoleEntry['level'], said: string): void {
  const text = said.trim().slice(0, MAX_ENTRY_CHARS);
  if (!text || text.startsWith(SHELL_TAG)) return;
  for (const entries of captures) if (entries.length < MAX_ENTRIES) entries.push({ level, text });
}

function argumentText(value: unknown): string {
  if (value instanceof Error) return value.message;
  if (typeof value === 'string') return value;
  try {
    return JSON.stringify(value) ?? '';
  } catch {
    return typeof value === 'bigint' ? String(value) : Object.prototype.toString.call(value);
  }
}

/**
 * The returned function ends the watch and gives the outside addresses that were fetched. It takes an observer,
 * because the page's own list of requests stops at a few hundred, and a page that has been open a while is past that.
 */
export function watchExternalRequests(): () => string[] {
  const since = performance.now();
  const seen: PerformanceEntry[] = [];
  const observer = new PerformanceObserver((list) => seen.push(...list.getEntries()));
  observer.observe({ type: 'resource' });

  return () => {
    seen.push(...observer.takeRecords());
    observer.disconnect();
    return seen
      .filter(({ name, startTime }) => startTime >= since && isExternal(name))
      .slice(0, MAX_URLS)
      .map(({ name }) => name.slice(0, MAX_URL_CHARS));
  };
}

const isExternal = (url: string) => /^https?:/i.test(url) && !url.startsWith(`${location.origin}/`);
