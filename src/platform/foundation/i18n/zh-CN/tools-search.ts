import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/tools-search.ts';

export default {
  'builtin.webSearchDescription':
    '同时通过多个搜索引擎联网搜索，返回合并后的标题、网址和摘要列表。适合查时事、核实没有把握的事实、寻找来源；已知网址时请用 fetch。\n- 一般返回约 10 条结果，带附加查询时最多 20 条。相关的不同说法请放进 query_keyword_groups，不必多次调用。\n- 摘要很短且可能过时：采信之前先用 fetch 读原文，并把用到的网址告诉用户。\n- 结果第二行说明哪些引擎有响应。个别引擎失败很正常；全部失败时请改写查询或指定其他引擎。',
  'builtin.webSearchQueryDescription': '搜索内容：几个具体的关键词，使用目标资料的语言。2 到 200 个字符。',
  'builtin.webSearchGroupsDescription': '最多 5 个同时搜索的附加查询：换一种说法、语言或角度。',
  'builtin.webSearchTopicDescription':
    '"news" 和 "academic" 分别搜索新闻和学术结果；其他主题会把该领域的知名网站排在前面。默认 "general"。',
  'builtin.webSearchTypeDescription': '"web"（默认）搜索网页，"images" 返回图片地址。',
  'builtin.webSearchEnginesDescription':
    '一个引擎或引擎列表：bing、baidu、so360、duckduckgo、sogou、google、brave、deepseek。通常不必填写，会按查询自动选择。google 和 brave 需要浏览器，速度较慢。',
  'builtin.webSearchAllowedDescription':
    '只保留这些域名及其子域名的结果，例如 "example.org"。最多 20 个，一到三个效果最好。',
  'builtin.webSearchBlockedDescription': '排除这些域名及其子域名的结果，最多 20 个。',

  'web.proc.browserSearch': '搜索浏览器',
  'web.proc.browserSearchRole': '在后台加载搜索结果页，空闲时自动关闭',
} satisfies Translation<typeof en>;
