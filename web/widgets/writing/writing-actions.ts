/**
 * Holds the wording of the writing assistant in Chinese and English and builds its menu from it.
 * Labels, tasks and policies are looked up by name and then by language, which writingLanguage
 * first reduces to one of the two. An unknown action yields undefined, so that the caller can
 * refuse it, while an unknown policy falls back to the general one. The menu's order comes from
 * two lists beside the table, so an action shows up there only once it is listed too.
 */
export type WritingLanguage = 'zh' | 'en';

/**
 * `name` is the key that writingTask takes; `label` and `title` are for display. Only the polish
 * entry carries a `menu`, and that goes one level deep.
 */
export interface WritingAction {
  name: string;
  label: string;
  title: string;
  menu?: WritingAction[];
}

/** Tasks and policies have no closing full stop: the prompt adds the one of its language. */
const WRITING_ACTIONS = {
  polish: {
    zh: ['润色', '润色原文，改正错别字、语病和标点，使表达通顺准确；保持原意、原有语言和格式，不增删信息'],
    en: [
      'Polish',
      'Polish the text: correct spelling, grammar and punctuation and make it read smoothly, keeping its meaning, language and formatting and neither adding nor dropping information',
    ],
  },
  'polish-formal': {
    zh: ['更正式', '把原文润色为正式、得体的书面语，去掉口语和随意的说法；保持原意、原有语言和格式'],
    en: [
      'More formal',
      'Polish the text into formal, courteous prose without colloquialisms, keeping its meaning, language and formatting',
    ],
  },
  'polish-party': {
    zh: [
      '党政风',
      '把原文润色为党政机关文风，用语庄重规范、条理分明；保持原意、原有语言和格式，不添加原文没有的政策表述、引语和数据',
    ],
    en: [
      'Party and government',
      'Polish the text into the solemn, orderly style of party and government documents, keeping its meaning, language and formatting and adding no policy statements, quotations or figures',
    ],
  },
  'polish-lively': {
    zh: ['更活泼', '把原文润色得生动活泼、节奏明快，但不夸大事实；保持原意、原有语言和格式'],
    en: [
      'Livelier',
      'Polish the text to be vivid and brisk without exaggerating, keeping its meaning, language and formatting',
    ],
  },
  'polish-spoken': {
    zh: ['口语化', '把原文改成自然的口语，多用短句和常用词，读出来顺口；保持原意、原有语言和格式'],
    en: [
      'Conversational',
      'Polish the text to sound natural when spoken, with short sentences and everyday words, keeping its meaning, language and formatting',
    ],
  },
  'polish-academic': {
    zh: ['更学术', '把原文润色为严谨客观的学术语言，术语准确一致；保持原意、原有语言、引文和格式，不编造文献'],
    en: [
      'More academic',
      'Polish the text into rigorous, objective academic prose with consistent terminology, keeping its meaning, language, citations and formatting and inventing no sources',
    ],
  },
  expand: {
    zh: ['扩写', '把原文扩写到约两倍篇幅，补充必要的解释、细节和过渡；保持观点、原有语言和格式，不编造事实和数据'],
    en: [
      'Expand',
      'Expand the text to about twice its length with explanation, detail and transitions, keeping its point of view, language and formatting and inventing no facts or figures',
    ],
  },
  shorten: {
    zh: ['缩写', '把原文精简到约一半篇幅，删去重复和次要内容；保留核心观点、关键事实和数据，保持原有语言和格式'],
    en: [
      'Shorten',
      'Shorten the text to about half its length by removing repetition and minor detail, keeping its main points, key facts, language and formatting',
    ],
  },
  rewrite: {
    zh: ['重写', '换用不同的措辞和句式重写原文，篇幅相近；保持原意、全部事实、原有语言和格式'],
    en: [
      'Rewrite',
      'Rewrite the text with different wording and sentence structure at about the same length, keeping its meaning, facts, language and formatting',
    ],
  },
  synonym: {
    zh: [
      '同义词',
      '原文是词或短语时，列出三到五个贴合语境的同义表达，用顿号分隔，最贴切的排在最前；原文是句段时，把其中的关键词换成贴切的同义词；保持原有语言',
    ],
    en: [
      'Synonyms',
      'If the text is a word or phrase, list three to five synonyms that fit the context, best first and separated by commas; if it is longer, replace its key words with fitting synonyms; keep its language',
    ],
  },
  translate: {
    zh: ['翻译', '翻译原文：中文译成英文，其他语言译成简体中文；译文准确地道，格式、数字、代码和链接保持不变'],
    en: [
      'Translate',
      'Translate the text accurately and idiomatically, into Simplified Chinese if it is English and into English otherwise, leaving formatting, numbers, code and links as they are',
    ],
  },
  // For documents that are only read, so it stays out of the menu of rewriting.
  explain: {
    zh: ['解释', '用简体中文解释原文：先说清意思，再解释其中的术语和必要的背景；简明扼要，原文没有把握的地方直说'],
    en: [
      'Explain',
      'Explain the text in English: first what it says, then its terms and whatever background it takes; be brief, and say so where the text leaves something open',
    ],
  },
} satisfies Record<string, Record<WritingLanguage, [label: string, task: string]>>;

/**
 * Taken from the table's literal keys, which `satisfies` preserves, so the lists below cannot name
 * an action that has no wording.
 */
type ActionName = keyof typeof WRITING_ACTIONS;

/**
 * The order here is the order in the submenu. The compiler does not notice a style that is in the
 * table but not in this list.
 */
const POLISH_STYLES: ActionName[] = [
  'polish-formal',
  'polish-party',
  'polish-lively',
  'polish-spoken',
  'polish-academic',
];
/**
 * The entries after polish, in display order. An action left out, such as explain, can still be
 * run by name.
 */
const ACTION_ORDER: ActionName[] = ['expand', 'shorten', 'rewrite', 'synonym', 'translate'];

/** Named after the document styles of the knowledge base. */
const POLICIES = {
  general: { zh: '按通用专业写作要求处理', en: 'Use clear, professional general-purpose writing' },
  note: {
    zh: '保持自然、简洁，适合笔记和一般文章',
    en: 'Keep the tone natural and concise for notes and general articles',
  },
  official: {
    zh: '采用准确、庄重、规范的公文语体，不虚构政策依据和事实',
    en: 'Use precise, formal official-document language without inventing policies or facts',
  },
  halvorn: {
    zh: '采用halvorn领域信息简报语体，突出事实、数据和政策口径',
    en: 'Use a halvorn briefing style focused on facts, data, and policy wording',
  },
  journal: {
    zh: '采用严谨、客观的学术表达，保持术语和引文含义',
    en: 'Use rigorous academic language while preserving terminology and citation meaning',
  },
};

/**
 * Looks at own keys only. A name such as 'constructor' would otherwise be found on the prototype,
 * and reading its wording would throw instead of counting as unknown. The type guard is what lets
 * callers index the table with a plain string.
 */
function has<Table extends object>(table: Table, key: PropertyKey): key is keyof Table {
  return Object.hasOwn(table, key);
}

/**
 * Anything that does not start with "en" is Chinese: 'en-US' and 'EN' give 'en', while 'fr', an
 * empty string and null give 'zh'. A result passed in again comes back unchanged, so callers may
 * normalise twice.
 */
export function writingLanguage(lang?: string | null): WritingLanguage {
  return lang?.toLowerCase().startsWith('en') ? 'en' : 'zh';
}

/** The actions as a menu: polishing, with its styles below it, and then the others. */
export function listWritingActions(lang?: string | null): WritingAction[] {
  const language = writingLanguage(lang);
  const entry = (name: ActionName): WritingAction => {
    const [label] = WRITING_ACTIONS[name][language];
    return { name, label, title: label };
  };
  // Shares the name 'polish' with its parent, so both run the same task and names are not unique
  // across the menu. Only the label differs; the title remains that of polishing.
  const plainPolish = { ...entry('polish'), label: language === 'en' ? 'Default' : '默认' };
  return [{ ...entry('polish'), menu: [plainPolish, ...POLISH_STYLES.map(entry)] }, ...ACTION_ORDER.map(entry)];
}

/**
 * Expects the bare name, without the "ai-" prefix, and returns the second item of the pair, the
 * first being the label.
 */
export function writingTask(action: string, language: WritingLanguage): string | undefined {
  return has(WRITING_ACTIONS, action) ? WRITING_ACTIONS[action][language][1] : undefined;
}

/**
 * A missing, empty or unknown name gets the general policy: 'typo' with 'en-US' gives the general
 * sentence in English.
 */
export function writingPolicy(name: string | undefined, lang?: string | null): string {
  return (name && has(POLICIES, name) ? POLICIES[name] : POLICIES.general)[writingLanguage(lang)];
}
