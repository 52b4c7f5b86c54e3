import { setTimeout as pause } from 'node:timers/promises';
import { errorMessage } from '../../../common/errors.ts';
import { escapeRegExp } from '../../../common/glob.ts';
import { checkAborted, ignore } from '../cdp/protocol.ts';
import { pageScript } from '../page-script.ts';
import { DEFAULT_TIMEOUT_MS } from '../session/navigation.ts';
import type { Call } from './call.ts';

/** How much longer than the page's own timer the protocol waits for it. */
const PROTOCOL_SLACK_MS = 5000;
const REINJECT_MS = 150;
/** The browser's ways of saying that the document went away under a script. */
const PAGE_REPLACED = /context|destroyed|disconnected|cannot find|navigated/i;

const WILDCARDS = new Map([
  ['**', '.*'],
  ['*', '[^/]*'],
  ['?', '.'],
]);

/** Gives the condition as the call wrote it, and whether it ran out on a page that had loaded all the same. */
export async function doWait(call: Call): Promise<{ label: string; soft: boolean }> {
  const { args, sessions, getSettings, page } = call;
  const { signal } = page;
  const label = args.for || args.wait || 'load';
  const timeoutMs = args.timeoutMs ?? getSettings().defaultTimeoutMs ?? DEFAULT_TIMEOUT_MS;
  const options = { targetId: args.targetId, timeoutMs, signal };

  switch (label) {
    case 'load':
    case 'domcontentloaded':
    case 'networkidle':
      return { label, soft: !!(await sessions.waitForLoad(label === 'networkidle' ? label : 'load', options)) };
    case 'selector':
    case 'text':
      await waitInPage(call, label, timeoutMs);
      break;
    case 'url':
      await sessions.waitForUrl(globToRegExp(args.matches || args.url), options);
      break;
    case 'timeout':
    case 'time':
      await pause(Math.min(args.ms || 1000, timeoutMs), undefined, { signal }).catch(ignore);
      checkAborted(signal);
      break;
    default:
      throw new Error(`unknown wait for: ${label}`);
  }
  return { label, soft: false };
}

/** The page watches itself, so nothing is polled. After a navigation the wait goes on in the new document. */
async function waitInPage({ args, page }: Call, kind: 'selector' | 'text', timeoutMs: number): Promise<void> {
  const { selector, text } = args;
  if (kind === 'selector' && !selector) throw new Error('wait for selector needs selector');
  const deadline = Date.now() + timeoutMs;
  for (let ms = timeoutMs; ms > 0; ms = deadline - Date.now()) {
    try {
      const waiterScript = pageScript('features/browser/assets/wait-for.js', { kind, selector, text, ms });
      await page.evaluate(waiterScript, ms + PROTOCOL_SLACK_MS);
      return;
    } catch (error) {
      if (errorMessage(error).includes('ostrel-wait-timeout')) break;
      if (!PAGE_REPLACED.test(errorMessage(error))) throw error;
      await pause(REINJECT_MS);
    }
  }
  throw new Error(`wait ${kind} timeout${selector && `: ${selector}`}`);
}

/** `/expression/flags`, or a glob over the whole address in which a single `*` stops at a slash. */
export function globToRegExp(pattern: string): RegExp {
  const end = pattern.lastIndexOf('/');
  if (pattern.startsWith('/') && end > 0) return new RegExp(pattern.slice(1, end), pattern.slice(end + 1));
  return new RegExp(`^${pattern.replace(/\*\*|./gs, (piece) => WILDCARDS.get(piece) ?? escapeRegExp(piece))}$`);
}
