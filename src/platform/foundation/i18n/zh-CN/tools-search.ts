/*
 * Holds the Chinese description and parameter hints for web search, plus the name and role of the
 * background browser that loads result pages. Engine and topic names stay in English because they
 * are argument values.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/tools-search.ts';

/**
 * The description sets the follow-up order: snippets may be out of date, so the model reads the
 * source with fetch before relying on it.
 */
export default {
  'builtin.webSearchDescription': `同时通过多个搜索引擎联网搜索。适合查时事、核实没有把握的事实、寻找来源；已知网址用 fetch。
- 一般返回约 10 条结果。相关的不同说法放进 query_keyword_groups，不必多次调用。
- 摘要很短且可能过时：采信之前先用 fetch 读原文，并把用到的网址告诉用户。`,
  'builtin.webSearchQueryDescription': '几个具体的关键词，使用目标来源的语言。',
  'builtin.webSearchGroupsDescription': '最多 5 个附加查询：其他措辞、语言或角度。',
  'builtin.webSearchTopicDescription': 'news 和 academic 只搜该类结果；其他优先该领域的网站。',
  'builtin.webSearchTypeDescription': '',
  'builtin.webSearchEnginesDescription':
    'bing、baidu、so360、duckduckgo、sogou、google、brave、deepseek 之一或列表，通常不填。',
  'builtin.webSearchAllowedDescription': '域名，含子域名。',
  'builtin.webSearchBlockedDescription': '',

  'web.proc.browserSearch': '搜索浏览器',
  'web.proc.browserSearchRole': '在后台加载搜索结果页，空闲时自动关闭',
} satisfies Translation<typeof en>;
