/*
 * Checks the planning half of a search without any network: which engines a call goes to, which
 * arguments are refused, and which jobs with which addresses come out. The plans are built by
 * readSearch and handed to planJobs, as in a real call.
 */
import { expect, test } from 'vitest';
import { planJobs, readSearch } from './plan.ts';

const VALID = 'valid: bing, baidu, so360, duckduckgo, sogou, google, brave, deepseek';
const search = (args: object, configured: string[] = []) => readSearch({ query: 'cats', ...args }, configured);

// The Chinese query loses duckduckgo, images override the news topic, and aliases are matched
// despite spaces, capitals or being a number.
test.each([
  [{}, 'bing baidu so360 duckduckgo deepseek'],
  [{ query: '猫咪' }, 'bing baidu so360 deepseek'],
  [{ type: 'images', topic: 'news' }, 'bing sogou'],
  [{ topic: 'news' }, 'baidu sogou bing deepseek'],
  [{ engines: [' DDG ', 'so', 360] }, 'duckduckgo so360'],
])('%j goes to %s', (args, engines) => expect(search(args).engines.join(' ')).toBe(engines));

test.each([
  [{ query: ' a ' }, 'query required (min 2 chars)'],
  [{ topic: 'sports' }, 'unknown topic: sports'],
  [{ engines: 'bing,baidu' }, `unknown engine: bing,baidu. ${VALID}`],
  [{ engines: [''] }, `unknown engine: (empty). ${VALID}`],
  [{ engines: [] }, `unknown engine. ${VALID}`],
])('%j is refused', (args, message) => expect(() => search(args)).toThrow(new Error(message)));

// The unknown name 'none' is passed over here, whereas an unknown engine in the arguments is
// refused.
test('configured engines hold over the topic', () => {
  expect(search({ topic: 'news' }, ['ddg', 'none']).engines).toEqual(['duckduckgo']);
});

test('extra queries fill twelve jobs at most', () => {
  const plan = (args: object) => planJobs(search(args)).map(({ engine, query }) => `${engine}:${query}`);
  // q6 falls to the limit of five groups. Four main jobs and five for bing leave three places,
  // which go to baidu:q1, so360:q1 and baidu:q2.
  expect(plan({ query_keyword_groups: ['q1', 'q2', 'q3', 'q4', 'q5', 'q6'] }).join(' ')).toBe(
    'bing:cats baidu:cats so360:cats duckduckgo:cats bing:q1 bing:q2 bing:q3 bing:q4 bing:q5 baidu:q1 so360:q1 baidu:q2',
  );
  // The list is cut to five before it is cleaned, so q6 is lost although only q1 survives.
  expect(plan({ engines: 'ddg', query_keyword_groups: ['cats', 'x', 'q1', 'q1', '', 'q6'] })).toEqual([
    'duckduckgo:cats',
    'duckduckgo:q1',
  ]);
});

test('each engine gets its own kind of page, and the operators it understands', () => {
  const filter = { allowed_domains: ['a.test', 'b.test'], blocked_domains: ['c.test'] };
  const addresses = (args: object) => planJobs(search(args)).map(({ url }) => decodeURIComponent(url));
  // Baidu's news page gets no site operators, while its ordinary page in the image search below
  // does.
  expect(addresses({ engines: ['bing', 'baidu'], topic: 'news', ...filter })).toEqual([
    'https://www.bing.com/search?q=cats site:a.test OR site:b.test -site:c.test',
    'https://www.baidu.com/s?wd=cats&tn=news&ie=utf-8',
  ]);
  expect(
    addresses({ engines: ['sogou', 'baidu'], type: 'images', topic: 'news', allowed_domains: ['a.test'] }),
  ).toEqual([
    'https://pic.sogou.com/pics?query=cats site:a.test',
    'https://www.baidu.com/s?wd=cats site:a.test&ie=utf-8',
  ]);
});
