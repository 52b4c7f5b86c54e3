import { hostMatches } from '../hits/domains.ts';
import type { RawSerpHit } from '../hits/sanitizing.ts';

const BAIDU_VERIFICATION_HOST = 'wappass.baidu.com';
const VERIFICATION_TITLE =
  /安全验证|验证码|访问异常|antispider|unusual traffic|Before you continue|Just a moment|Firewall/i;

/** A page with fewer links or characters than these leaves its results to scripts. */
const FEWEST_ANCHORS = 8;
const SHORTEST_PAGE = 15_000;

/** The query string is left out, since it repeats whatever was searched for. */
function isVerificationLocation(address: string): boolean {
  const url = URL.parse(address);
  const location = url ? url.host + url.pathname : address.replace(/[#?].*/s, '');
  return /antispider|captcha|verifycode/i.test(location) || hostMatches(location, BAIDU_VERIFICATION_HOST);
}

function titleOf(html: string): string {
  const tag = html.search(/<title/i);
  const start = tag < 0 ? 0 : html.indexOf('>', tag) + 1;
  return start > 0 ? html.slice(start, start + 80).replace(/<.*/s, '') : '';
}

/** Why a page that arrived is of no use, if it is not. */
export function diagnoseFetchFailure(
  html: string,
  hits: readonly RawSerpHit[],
  finalUrl: string,
): 'captcha' | 'js_shell' | 'empty' | undefined {
  if (isVerificationLocation(finalUrl) || VERIFICATION_TITLE.test(titleOf(html))) return 'captcha';
  if (hits.length > 0) return undefined;
  const anchors = html.matchAll(/<a\s/gi).take(FEWEST_ANCHORS).toArray().length;
  return anchors < FEWEST_ANCHORS || html.length < SHORTEST_PAGE ? 'js_shell' : 'empty';
}
