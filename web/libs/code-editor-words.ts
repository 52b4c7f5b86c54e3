/**
 * Maps phrases of the CodeMirror panels to the wording shown, picked by the page's `lang` at each
 * call. CodeMirror shows a phrase without an entry unchanged.
 */
const ENGLISH = {
  next: 'Next',
  previous: 'Previous',
  all: 'Select all',
  'match case': 'Match case',
  regexp: 'Regular expression',
  'by word': 'Whole words',
  replace: 'Replace',
  'replace all': 'Replace all',
  go: 'Go',
};

/**
 * The type demands each key of the English table and allows more. CodeMirror puts a number in
 * place of `$`.
 */
const CHINESE: typeof ENGLISH & Record<string, string> = {
  Find: '查找',
  Replace: '替换为',
  next: '下一个',
  previous: '上一个',
  all: '全选',
  'match case': '区分大小写',
  regexp: '正则表达式',
  'by word': '全字匹配',
  replace: '替换',
  'replace all': '全部替换',
  close: '关闭',
  'current match': '当前匹配',
  'on line': '位于第',
  'replaced match on line $': '已替换第 $ 行的匹配',
  'replaced $ matches': '已替换 $ 处匹配',
  'Go to line': '转到行',
  go: '转到',
};

/** What the editor's own panels say, in the page's language. */
export const panelWords = (): Record<string, string> =>
  document.documentElement.lang.startsWith('zh') ? CHINESE : ENGLISH;
