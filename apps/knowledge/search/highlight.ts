import { matchSpans, queryTokens } from '../../../src/common/knowledge/name-match.ts';

/** A piece of a text, and whether the query has found it. */
export interface Segment {
  t: string;
  m: boolean;
}

/** The text in pieces that give it back when joined. Han characters are also found by their pinyin. */
export function highlightSegments(given = '', query = ''): Segment[] {
  // The words of the query are composed, which the names of some file systems are not.
  const text = given.normalize();
  const spans = matchSpans(text, queryTokens(query));
  if (spans.length === 0) return [{ t: text, m: false }];
  const borders = [0, ...spans.flatMap(({ at, len }) => [at, at + len]), text.length];
  return borders
    .slice(1)
    .map((end, place) => ({ t: text.slice(borders[place], end), m: place % 2 === 1 }))
    .filter(({ t }) => t !== '');
}
