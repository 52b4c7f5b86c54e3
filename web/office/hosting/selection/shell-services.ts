/*
 * Turns what the app API offers into the description of a selection bar: which writing actions,
 * which buttons and which labels it gets. `selectionBarSpec` settles the language first, since the
 * labels depend on it, and then reads the writing actions. It keeps no state, so a change of
 * language or services shows with the next call.
 */
import { isEnglish } from '../../markdown/texts.ts';

interface WritingAction {
  name?: string;
  label?: string;
}

/** What the bar uses of the app API that `os` holds; whatever is missing hides its buttons. */
export interface SelectionServices {
  lang?: string | (() => string);
  writing?: {
    actions?: () => readonly WritingAction[];
    run?: (request: { action: string; text: string; policy: string }) => Promise<{ text?: string } | null | undefined>;
  };
  addToChat?: (quote: { kind: 'quote'; text: string; source: string }) => unknown;
}

export interface BarAction {
  name: string;
  label: string;
}

const EDIT_QUICK = [
  ['polish', '润色', 'Polish'],
  ['translate', '翻译', 'Translate'],
] as const;
const PDF_QUICK = [
  ['translate', '翻译', 'Translate'],
  ['explain', '解释', 'Explain'],
] as const;

/** What the bar offers, in the language of the app API. */
export function selectionBarSpec(os: SelectionServices | null | undefined, { pdf = false, write = true } = {}) {
  const language = typeof os?.lang === 'function' ? os.lang() : os?.lang;
  // A language that is given wins over the interface's: 'en-US' and 'EN' give English, 'zh-CN'
  // gives Chinese.
  const english = language === undefined ? isEnglish() : /^en/i.test(language);
  const say = (chinese: string, inEnglish: string) => (english ? inEnglish : chinese);
  // Without `run` an action couldn't be carried out, so the list isn't even asked for, and menu
  // and quick buttons both stay empty. An empty list still brings the quick buttons.
  const actions = os?.writing?.run ? os.writing.actions?.() : undefined;
  const quick = pdf ? PDF_QUICK : EDIT_QUICK;
  return {
    kind: pdf ? ('pdf' as const) : ('edit' as const),
    menu: pdf
      ? []
      : (actions ?? []).flatMap(({ name, label }): BarAction[] => (name && label ? [{ name, label }] : [])),
    quick: actions
      ? quick.map(([name, chinese, inEnglish]): BarAction => ({ name, label: say(chinese, inEnglish) }))
      : [],
    chat: typeof os?.addToChat === 'function',
    write: write && !pdf,
    aiLabel: say('AI 写作', 'Write with AI'),
    chatLabel: say('加入对话', 'Add to chat'),
    copyLabel: say('复制', 'Copy'),
    replaceLabel: say('替换', 'Replace'),
    insertLabel: say('插入', 'Insert'),
    dismissLabel: say('放弃', 'Dismiss'),
    retryLabel: say('重试', 'Retry'),
    failLabel: say('生成失败，请重试。', "Couldn't generate this. Try again."),
    resultLabel: say('生成结果', 'Result'),
    busyLabel: (action: string) => say(`正在${action}…`, `Working on ${action}…`),
  };
}
