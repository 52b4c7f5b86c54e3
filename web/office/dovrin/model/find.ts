import type { DrawingObject, Paragraph } from '../../suite/drawing/model.ts';
import { replaceText, type TextSelection } from '../../suite/drawing/text/changes.ts';
import { changeSheet } from './changes.ts';
import type { Deck } from './deck.ts';
import { changeTexts, isSamePlace, type TextPlace, textsOf } from './text-places.ts';

export interface Query {
  what: string;
  matchCase?: boolean;
  /** Only where no letter, digit or underscore stands beside it. */
  whole?: boolean;
}

export interface Match extends TextPlace {
  slide: number;
  selection: TextSelection;
}

const WORD = /[\p{L}\p{N}_]/u;
/** In Chinese and Japanese, words follow each other without a gap. */
const GAPLESS = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u;

const isPartOfWord = (letter: string | undefined, beside: string): boolean =>
  letter !== undefined && WORD.test(letter) && !(GAPLESS.test(letter) || GAPLESS.test(beside));

/** Where a text holds what is sought, from the left to the right. */
export function matchesIn(text: string, { what, matchCase = false, whole = false }: Query): number[] {
  if (!what) return [];
  const pattern = new RegExp(what.replace(/[\\^$.*+?()[\]{}|]/g, String.raw`\$&`), matchCase ? 'gu' : 'giu');
  return Array.from(text.matchAll(pattern), ({ index }) => index).filter((at) => {
    if (!whole) return true;
    const end = at + what.length;
    return !isPartOfWord(text[at - 1], text[at] ?? '') && !isPartOfWord(text[end], text[end - 1] ?? '');
  });
}

/** What the user can search in: fields write themselves. */
const searchable = ({ runs }: Paragraph): string =>
  runs.map(({ text, field, kept }) => (field !== undefined || kept ? '\0'.repeat(text.length) : text)).join('');

function* matchesOn(objects: readonly DrawingObject[], slide: number, query: Query): Generator<Match> {
  for (const { text, ...place } of textsOf(objects)) {
    for (const [p, paragraph] of text.paragraphs.entries()) {
      for (const o of matchesIn(searchable(paragraph), query)) {
        yield { ...place, slide, selection: { p0: p, o0: o, p1: p, o1: o + query.what.length } };
      }
    }
  }
}

const isBehind = ({ selection: { p0, o0 } }: Match, { p1, o1 }: TextSelection): boolean =>
  p0 > p1 || (p0 === p1 && o0 >= o1);

/** The next match behind a place, going on from the first slide after the last. */
export function nextMatch(
  deck: Deck,
  query: Query,
  from: { slide: number; at?: TextPlace & { selection: TextSelection } },
): Match | null {
  const { slides } = deck;
  const start = Math.max(0, from.slide);
  for (let step = 0; step <= slides.length; step++) {
    const i = (start + step) % slides.length;
    const matches = [...matchesOn(slides[i]?.content().objects ?? [], i, query)];
    const { at } = from;
    if (step > 0 || !at) {
      if (matches[0]) return matches[0];
      continue;
    }
    const places = [...textsOf(slides[i]?.content().objects ?? [])];
    const orderOf = (place: TextPlace) => places.findIndex((other) => isSamePlace(other, place));
    const found = matches.find((match) =>
      isSamePlace(match, at) ? isBehind(match, at.selection) : orderOf(match) > orderOf(at),
    );
    if (found) return found;
  }
  return null;
}

/** Replaces every match, whatever runs it is split over. */
export function replaceEverywhere(deck: Deck, query: Query, by: string): { deck: Deck; count: number } {
  let count = 0;
  let changed = deck;
  for (const { key, content } of deck.slides) {
    const { objects } = content();
    if ([...matchesOn(objects, 0, query)].length === 0) continue;
    const replaced = objects.map((object) =>
      changeTexts(object, (text) => {
        let { paragraphs } = text;
        for (const [p, paragraph] of paragraphs.entries()) {
          // From the end, so that the places before stay where they are.
          for (const o of matchesIn(searchable(paragraph), query).reverse()) {
            ({ paragraphs } = replaceText(paragraphs, { p0: p, o0: o, p1: p, o1: o + query.what.length }, by));
            count++;
          }
        }
        return paragraphs === text.paragraphs ? text : { ...text, paragraphs };
      }),
    );
    changed = changeSheet(changed, key, (sheet) => ({ ...sheet, objects: replaced }));
  }
  return { deck: changed, count };
}
