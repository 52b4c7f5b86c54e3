// Which of the encodings from before Unicode the bytes of a text are in, by what each would make of them.

/** The pairs of bytes from `from` to `to`, each end given by its lead byte, in which nearly all of a text lies. */
type Zone = readonly (readonly [from: number, to: number])[];

interface Paired {
  encoding: string;
  zone: Zone;
  /** Trail bytes below this one belong to rare characters. */
  trail: number;
  /** Of the characters in which such texts abound; they tell apart what shares its zone. */
  common: Set<string>;
}

const HANZI =
  '的一是不在人有我他中大上到和你地出道也就下以生自去之家可心多天而能好都日起成事作想看文手用主行方又如前所本公同分但身高意把法此理二月明其全工者向情部正名定女力等最位因重第相次政海口市目通告合限司年今期件完及价格';

const PAIRED: Paired[] = [
  {
    encoding: 'gb18030',
    zone: [
      [0xa1, 0xa3],
      [0xb0, 0xd7],
    ],
    trail: 0xa1,
    common: new Set(
      `${HANZI}这来个国说们为时过学对里后么还发当无开经头见长样现将与进实点种问机给几业间电关场师书员报应车计务请让认论`,
    ),
  },
  {
    encoding: 'big5',
    zone: [[0xa1, 0xc6]],
    trail: 0x40,
    common: new Set(
      `${HANZI}這來個國說們為時過學對裡後麼還發當無開經頭見長樣現將與進實點種問機給幾業間電關場師書員報應車計務請讓認論`,
    ),
  },
  {
    encoding: 'shift_jis',
    zone: [
      [0x81, 0x83],
      [0x88, 0x97],
    ],
    trail: 0x40,
    common: new Set('のにはをたがでてとしれさいるなりもこんーすっらきくまアイスントル会社年日'),
  },
  {
    encoding: 'euc-kr',
    zone: [
      [0xa1, 0xa1],
      [0xb0, 0xc8],
    ],
    trail: 0xa1,
    common: new Set('이다는을의에고가하지한로은를어기사도리자나서시아인해일대정부있그스수제장전주보게라과여상조세요안'),
  },
  {
    encoding: 'euc-jp',
    zone: [
      [0xa1, 0xa1],
      [0xa4, 0xa5],
      [0xb0, 0xcf],
    ],
    trail: 0xa1,
    common: new Set('のにはをたがでてとしれさいるなりもこんーすっらきくまアイスントル会社年日'),
  },
];

/** About a third of what anybody writes. */
const USUAL_SHARE = 1 / 3;

function likePairs({ encoding, zone, trail, common }: Paired, bytes: Uint8Array): number {
  let [pairs, inZone] = [0, 0];
  for (let at = 0; at < bytes.length; at++) {
    const lead = bytes[at] ?? 0;
    if (lead < 0x80) continue;
    pairs++;
    const next = bytes[++at] ?? 0;
    if (next >= trail && zone.some(([from, to]) => lead >= from && lead <= to)) inZone++;
  }
  const characters = new TextDecoder(encoding).decode(bytes).match(/[^\0-\x7f]/gu) ?? [];
  const usual = characters.filter((character) => common.has(character)).length / characters.length;
  return (0.6 * inZone) / pairs + 0.4 * Math.min(1, usual / USUAL_SHARE);
}

/** The part of the characters beyond ASCII that stand in words, or at places, that look right. */
function likeWords(encoding: string, bytes: Uint8Array, right: RegExp): number {
  const text = new TextDecoder(encoding).decode(bytes);
  const beyond = (part: string) => part.match(/[^\0-\x7f]/g)?.length ?? 0;
  return beyond((text.match(right) ?? []).join('')) / beyond(text);
}

/** A word that holds plain letters too, or a mark that has a blank or the text's end beside it. */
const LATIN =
  /(?<!\p{L})(?=\p{L}*[A-Za-z])(?:[A-Za-z]|[^\P{L}A-Za-z]{1,2}(?![^\P{L}A-Za-z]))+(?!\p{L})|(?<=[A-Za-z])’(?=[A-Za-z])|(?<![^\s(])[^\p{L}\0-\x7f](?=[\s\w])|(?<=[\w.,!?])[^\p{L}\0-\x7f](?![^\s.,;)])/gu;
/** A word in small letters, with or without a capital, or one in capitals with a vowel. */
const CYRILLIC = /(?<!\p{L})(?:[А-ЯЁІЇЄҐ]?[а-яёіїєґ]+|(?=[А-Я]*[АЕИОУЫЮЯІ])[А-ЯЁІЇЄҐ]{2,})(?!\p{L})|[«»“”—–№]/gu;

export function guessLegacyEncoding(bytes: Uint8Array): string {
  // In short texts, what has fewer and rarer readers must look clearly better.
  const scores: [encoding: string, score: number][] = [
    ['windows-1252', likeWords('windows-1252', bytes, LATIN)],
    ['windows-1251', 0.95 * likeWords('windows-1251', bytes, CYRILLIC)],
    ['koi8-r', 0.7 * likeWords('koi8-r', bytes, CYRILLIC)],
    ...PAIRED.map((one): [string, number] => [one.encoding, likePairs(one, bytes)]),
  ];
  return scores.reduce((best, one) => (one[1] > best[1] ? one : best))[0];
}
