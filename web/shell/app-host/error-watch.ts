// The failures that an app does not report itself: those it leaves uncaught, and those it only shows.

import { setAppError } from '../../core/apps/app-error.ts';
import { t } from '../../core/i18n/translate.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { focusedWindow } from '../../core/windows/focus.ts';

const ERROR_TEXT_MAX = 4000;
const SHOWN_ERRORS = ['.panel[style*="danger"]', '.error, .err, [role="alert"]'];

/** Nothing says whose an uncaught error is, so it goes to the window in use. Calling this again adds nothing. */
export function ensureAppRuntimeErrorHooks(): void {
  addEventListener('unhandledrejection', onRejection);
  addEventListener('error', onError);
}

function onRejection({ reason }: PromiseRejectionEvent): void {
  setAppError(focusedWindow(), reason);
}

function onError({ error }: ErrorEvent): void {
  if (error) setAppError(focusedWindow(), error);
}

/** The text of the error that an app is showing, or the empty text. */
export function extractAppErrorMessage(root: Element): string {
  for (const selector of SHOWN_ERRORS) {
    for (const element of root.querySelectorAll(selector)) {
      const text = element.textContent.trim();
      if (text) return text.slice(0, ERROR_TEXT_MAX);
    }
  }
  return '';
}

/** An app that streams changes its tree many times a second, and a scan reads all of it. */
function touchesShownError({ target, addedNodes, removedNodes }: MutationRecord): boolean {
  const selector = SHOWN_ERRORS.join();
  const holdsError = (node: Node) =>
    node instanceof Element && (node.matches(selector) || node.querySelector(selector));
  const changed = target instanceof Element ? target : target.parentElement;
  return !!changed?.closest(selector) || [...addedNodes, ...removedNodes].some(holdsError);
}

/** Marks the window whenever its app shows another error text. Returns the function that stops the watch. */
export function startAppErrorObserver(win: WindowRecord, root: Element): () => void {
  let reported = '';
  function scan(): void {
    const message = root.isConnected ? extractAppErrorMessage(root) : '';
    if (!message || message === reported) return;
    reported = message;
    if (!message.includes(t('appCallDenied'))) setAppError(win, message);
  }
  const observer = new MutationObserver((changes) => changes.some(touchesShownError) && scan());
  observer.observe(root, { subtree: true, childList: true, characterData: true, attributeFilter: ['style', 'class'] });
  scan();
  return () => observer.disconnect();
}
