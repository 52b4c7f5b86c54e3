const words = (...lines: string[]): ReadonlySet<string> => new Set(lines.join(' ').split(' '));

/** Never indexed and never searched for. A change here calls for rebuilding every keyword index. */
export const STOPWORDS = words(
  'a an the and or but if then else of to in on at by for with from as is are was were be been being it its this that these those',
  'i you he she we they me him her us them my your his our their not no yes do does did done have has had will would can could should may might',
  '的 了 在 是 我 有 和 就 不 人 都 一 一个 上 也 很 到 说 要 去 你 会 着 没有 看 好 自己 这 那 与 及 或 等 把 被 让 给 对 从 而 并 但 因为 所以 如果 就是',
);

export const DISPLAY_STOP_ZH = [
  '我们 你们 他们 她们 它们 咱们 这个 那个 这些 那些 这样 那样 这种 那种 这是 那是 这一 这里 那里 什么 怎么 怎样 如何 为什么',
  '可以 可能 不是 就是 还是 也是 都是 只是 但是 而且 并且 或者 以及 因此 然后 虽然 已经 现在 时候 一些 一样 一定 一下 一起',
  '不能 不会 不要 应该 能够 对于 关于 其中 之间 之后 之前 同时 非常 很多 比较 当然 那么 这么 起来 出来 知道 认为 觉得',
  '有一 是一 的一 了一 们的 的是 是在 在这 是不 是我 来的 要的 大的 的人 的时 到了 别的 中说 有的 的话 还有 任何 所有 第一 第二 第三',
  'one all so when about which what there more also just than into only some any other such out up over after very',
].join(' ');

const DISPLAY_STOP = words(DISPLAY_STOP_ZH);
const WEB_TERMS = words('http https ftp www html htm shtml xhtml php asp aspx jsp');
const HOST_LIKE = /^www\.|^(?:[a-z0-9-]+\.)+(?:com|cn|net|org|gov|edu|int|io|info|htm|html|shtml|php|asp|aspx|jsp)$/;

/** A pair that begins or ends with 的 is nearly always a piece of two neighbouring words. */
export function isDeFragment(term: string): boolean {
  return term.length === 2 && term.includes('的') && term !== '目的' && term !== '的确';
}

/** Whether a word says enough to stand in a word cloud. It has no bearing on what can be found. */
export function isDisplayTerm(term: string): boolean {
  const word = term.trim().toLowerCase();
  if (/^.?$|\p{N}|^[\p{P}\p{S}]+$/su.test(word)) return false;
  if (WEB_TERMS.has(word) || HOST_LIKE.test(word)) return false;
  return !STOPWORDS.has(word) && !DISPLAY_STOP.has(word) && !isDeFragment(word);
}
