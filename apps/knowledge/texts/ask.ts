/*
 * Holds the texts for asking questions about the knowledge bases, in English and Chinese.
 * `languages` pairs the two tables, and `dictionary.ts` spreads each into the table of its
 * language. There `translate` finds a text by its key and puts values in for its placeholders.
 */
import { languages } from './languages.ts';

/**
 * The compiler checks the second table against the first, so a key or placeholder has to change in
 * both. With the title `Plan`, `askSuggPin` reads: Sum up “Plan”.
 */
export const ask = languages(
  {
    error: 'Something went wrong',
    kbNotFound: 'There is no knowledge base “{kb}”.',

    // The model reads these two ahead of a question.
    askEmpty: 'The user asks a question about one of their knowledge bases',
    askEmptyAll: 'The user asks a question about everything in their knowledge bases',

    askPh: 'Ask anything, @ for a document',
    askPhAll: 'Ask about all knowledge bases',
    askPhEmpty: 'Import first, or ask anything',
    askPhScopeEntry: 'Ask about “{title}”',
    askSuggTopics: 'What are these documents about?',
    askSuggRecent: 'What has changed lately?',
    askSuggPin: 'Sum up “{title}”',

    importPaper: 'Import to paper',
    importPaperNeedDoc: 'Open a knowledge base that you can write in first.',
    importPaperEmpty: 'This answer has no text.',
    gongwenAddSelEmpty: 'Select some text first',
    gongwenSelAttached: 'Goes with your next question',
  },
  {
    error: '出错了',
    kbNotFound: '知识库“{kb}”不存在。',

    askEmpty: '用户就自己的一个知识库提问',
    askEmptyAll: '用户就自己全部知识库中的内容提问',

    askPh: '输入问题，@ 可提及文档',
    askPhAll: '就全部知识库提问',
    askPhEmpty: '先导入文档，也可直接提问',
    askPhScopeEntry: '就“{title}”提问',
    askSuggTopics: '这些文档主要讲什么？',
    askSuggRecent: '最近有哪些变化？',
    askSuggPin: '总结“{title}”',

    importPaper: '导入纸张',
    importPaperNeedDoc: '请先打开一个可以写入的知识库。',
    importPaperEmpty: '这条回答没有文字。',
    gongwenAddSelEmpty: '请先选择一段文字',
    gongwenSelAttached: '将随下一个问题发送',
  },
);
