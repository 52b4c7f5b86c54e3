export default {
  'builtin.webSearchDescription':
    'Search the web through several engines at once and get one merged list of titles, addresses and snippets. Use it for current events, for facts you are unsure of and to find sources; when you know the address, use fetch.\n- About 10 results come back, up to 20 with extra queries. Put related phrasings into query_keyword_groups rather than making several calls.\n- A snippet is short and may be stale: fetch the page before you rely on it, and give the user the addresses you used.\n- The second line says which engines answered. Some failing is normal; if all do, reword the query or name other engines.',
  'builtin.webSearchQueryDescription':
    'What to search for: a few specific keywords, in the language of the sources you want. 2 to 200 characters.',
  'builtin.webSearchGroupsDescription':
    'Up to 5 further queries, searched at the same time: other wordings, languages or sides of the question.',
  'builtin.webSearchTopicDescription':
    '"news" and "academic" search those kinds of result; the other topics put their field\'s well-known sites first. Default "general".',
  'builtin.webSearchTypeDescription': '"web" (default), or "images" for the addresses of pictures.',
  'builtin.webSearchEnginesDescription':
    'One engine or a list: bing, baidu, so360, duckduckgo, sogou, google, brave, deepseek. Usually leave it out, and they are chosen for the query. google and brave need a browser and are slower.',
  'builtin.webSearchAllowedDescription':
    'Keep only results on these hosts and their subdomains, such as "example.org". At most 20; one to three work best.',
  'builtin.webSearchBlockedDescription': 'Drop results on these hosts and their subdomains. At most 20.',

  'web.proc.browserSearch': 'Search browser',
  'web.proc.browserSearchRole': 'Loads search result pages in the background, and closes when idle',
} as const;
