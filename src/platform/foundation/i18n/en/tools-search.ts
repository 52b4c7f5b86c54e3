/**
 * Wording for a web search tool, with two further texts that name a background search browser and
 * its role. The keys have two prefixes, `builtin.` and `web.proc.`, but lookup uses the whole key,
 * so a prefix selects nothing. No text here has a placeholder. The engine names and the figures of
 * 10 results and 5 further queries are plain prose, to be kept in step by hand.
 */
export default {
  'builtin.webSearchDescription': `Search the web through several engines at once. Use it for current events, for facts you are unsure of and to find sources; when you know the address, use fetch.
- About 10 results come back. Put related phrasings into query_keyword_groups rather than making several calls.
- A snippet is short and may be stale: fetch the page before you rely on it, and give the user the addresses you used.`,
  'builtin.webSearchQueryDescription': 'A few specific keywords, in the language of the sources you want.',
  'builtin.webSearchGroupsDescription': 'Up to 5 further queries: other wordings, languages or sides of the question.',
  'builtin.webSearchTopicDescription':
    "news and academic search those kinds of result; the others prefer their field's sites.",
  'builtin.webSearchTypeDescription': '',
  'builtin.webSearchEnginesDescription':
    'One or a list of bing, baidu, so360, duckduckgo, sogou, google, brave, deepseek. Usually left out.',
  'builtin.webSearchAllowedDescription': 'Hosts, with their subdomains.',
  'builtin.webSearchBlockedDescription': '',

  'web.proc.browserSearch': 'Search browser',
  'web.proc.browserSearchRole': 'Loads search result pages in the background, and closes when idle',
} as const;
