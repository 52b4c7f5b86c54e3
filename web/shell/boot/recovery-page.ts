// Built by hand and with texts of its own, because it has to work when the desktop did not.

import { normalizeAppError } from '../../core/apps/app-error.ts';
import { browserLanguage } from '../../core/platform.ts';
import { WINDOW_LAYOUT_KEY } from '../../desktop/prefs/window-layout.ts';
import { osStorage } from '../../services/storage.ts';

/**
 * The reset button removes these keys, and its text promises that apps and data stay, so a key
 * added here must hold layout only.
 */
const LAYOUT_KEYS = ['folders', 'iconOrder', 'iconPos', 'dockPins', WINDOW_LAYOUT_KEY];
const DETAILS_MAX = 1200;

const TEXTS = {
  en: {
    heading: 'Desktop failed to start',
    explanation:
      'The desktop failed to initialize; a common cause is corrupted desktop layout data (folders/icon order/Dock). "Reset desktop layout" only clears layout preferences — apps and data are untouched.',
    refresh: 'Refresh',
    reset: 'Reset desktop layout',
  },
  'zh-CN': {
    heading: '桌面启动失败',
    explanation:
      '桌面界面初始化出错，常见原因是桌面布局数据（文件夹/图标排序/Dock）损坏。「重置桌面布局」只清除布局偏好，不影响应用与数据。',
    refresh: '刷新',
    reset: '重置桌面布局',
  },
};

/**
 * Returns the page detached; the caller puts it into the document.
 */
export function recoveryPage(error: unknown): HTMLElement {
  // Each language that `browserLanguage` can return needs an entry in `TEXTS`, or the headings
  // below fail.
  const texts = TEXTS[browserLanguage()];
  const { stack, message } = normalizeAppError(error);

  const refresh = element('button', texts.refresh);
  refresh.addEventListener('click', () => location.reload());
  const reset = Object.assign(element('button', texts.reset), { className: 'primary' });
  reset.addEventListener('click', async () => {
    // Blocks a second click while the removals run.
    reset.disabled = true;
    // `allSettled` lets the reload follow even when a key cannot be removed, and one failure does
    // not stop the others.
    await Promise.allSettled(LAYOUT_KEYS.map((key) => osStorage.remove(key)));
    location.reload();
  });

  const card = element(
    'main',
    element('h1', texts.heading),
    element('p', texts.explanation),
    element('pre', (stack || message).slice(0, DETAILS_MAX)),
    element('footer', refresh, reset),
  );
  return Object.assign(element('div', card), { className: 'boot-failure' });
}

/**
 * `append` turns strings into text nodes, so markup in an error message is shown as written and
 * not parsed.
 */
function element<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, ...children: (Node | string)[]) {
  const created = document.createElement(tag);
  created.append(...children);
  return created;
}
