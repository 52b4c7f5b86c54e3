import { at, bool, descAll, kid, num, rid } from '../../suite/drawing/read/elements.ts';
import { attributesEnd, parseWhole, patch, placed } from '../../suite/package/source-text.ts';
import { attributes } from '../../suite/package/merge.ts';
import { NS } from '../../suite/package/namespaces.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import type { KeptXml } from '../model/deck.ts';
import { revealed } from './reveal.ts';

/** How a slide takes the place of the one before it. */
export interface Transition {
  /** As the file calls it; absent when the slide is simply there. */
  kind?: string;
  /** Directions, as "l" or "horz in". */
  way: string;
  throughBlack: boolean;
  spokes: number;
  /** Milliseconds. */
  length: number;
  waitsForClick: boolean;
  /** Milliseconds after which the next slide comes by itself. */
  after?: number;
  /** What sounds with it, by a relationship of the slide's part, or the end of the sound before. */
  sound?: { id: string; loops: boolean } | 'none';
}

const SPEEDS: Readonly<Record<string, number>> = { slow: 1000, med: 750, fast: 500 };
/** Each way of moving, as a share of the slide's width and height. */
const MOVES: Readonly<Record<string, readonly [x: number, y: number]>> = {
  l: [-1, 0],
  r: [1, 0],
  u: [0, -1],
  d: [0, 1],
  lu: [-1, -1],
  ru: [1, -1],
  ld: [-1, 1],
  rd: [1, 1],
};

function soundOf(transition: XmlElement): Transition['sound'] {
  const action = kid(transition, 'sndAc');
  const start = kid(action, 'stSnd');
  const id = rid(kid(start, 'snd'), 'embed');
  if (id !== null) return { id, loops: bool(at(start, 'loop'), false) };
  return kid(action, 'endSnd') ? 'none' : undefined;
}

/** Newer programs give a transition that older ones can't play, and beside it one that they can. */
export function readTransition(kept: KeptXml | undefined): Transition | null {
  if (!kept) return null;
  const root = parseWhole(kept.xml);
  const all = root.localName === 'transition' ? [root] : descAll(root, 'transition');
  const kindOf = (element: (typeof all)[number]) =>
    element.children.find(({ localName }) => localName !== 'sndAc' && localName !== 'extLst');
  const known = all.find((element) => Object.hasOwn(LOOKS, kindOf(element)?.localName ?? ''));
  const [chosen = known] = known ? [known] : all;
  if (!chosen) return null;
  const kind = kindOf(chosen);
  const after = num(chosen, 'advTm');
  const sound = soundOf(chosen);
  const way = [at(kind, 'orient'), at(kind, 'dir')].filter((part) => part !== null).join(' ');
  return {
    ...(kind && { kind: kind.localName }),
    way,
    throughBlack: bool(at(kind, 'thruBlk'), false),
    spokes: num(kind, 'spokes', 4),
    length: num(all[0], 'dur') ?? SPEEDS[at(chosen, 'spd') ?? 'fast'] ?? 500,
    waitsForClick: bool(at(chosen, 'advClick'), true),
    ...(after !== undefined && { after }),
    ...(sound && { sound }),
  };
}

/** The transition with another time after which the next slide comes; null for none. */
export function withTime(kept: KeptXml | undefined, after: number | null): KeptXml | undefined {
  if (!kept) return after === null ? undefined : { xml: `<p:transition xmlns:p="${NS.p}" advTm="${after}"/>` };
  const root = parseWhole(kept.xml);
  if (root.localName === 'transition') return { xml: attributes(kept.xml, { advTm: after }) };
  const edits = descAll(root, 'transition').map((element) => {
    const { start, openEnd, text } = placed(element);
    const old = / advTm=(?:"[^"]*"|'[^']*')/.exec(text.slice(start, openEnd));
    const value = after === null ? '' : ` advTm="${after}"`;
    const from = old ? start + old.index : attributesEnd({ text, openEnd });
    return { start: from, end: from + (old?.[0].length ?? 0), value };
  });
  return { xml: patch(kept.xml, edits) };
}

/** A time as it shows, in hours, minutes and seconds. */
export function clockText(ms: number): string {
  const seconds = Math.floor(ms / 1000);
  return [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
    .map((part) => String(part).padStart(2, '0'))
    .join(':');
}

type Style = Partial<CSSStyleDeclaration>;

export interface TransitionLook {
  before: Style;
  after: Style;
  /** The old slide lies over the new one. */
  isBeforeOnTop?: boolean;
}

const moved = (way: string, share: number): Style => {
  const [x, y] = MOVES[way] ?? [-1, 0];
  return { translate: `${x * share * 100}% ${y * share * 100}%` };
};

type Draw = (share: number, transition: Transition) => TransitionLook;

const reveals =
  (filter: (transition: Transition) => string): Draw =>
  (share, transition) => ({ before: {}, after: revealed(filter(transition), share) });

const ORIGINS: Readonly<Record<string, string>> = { l: 'right', r: 'left', u: 'down', d: 'up' };
const DIAGONALS: Readonly<Record<string, string>> = { lu: 'upLeft', ru: 'upRight', ld: 'downLeft', rd: 'downRight' };
const isUpright = ({ way }: Transition) => way.includes('vert');
const lines = (transition: Transition) => (isUpright(transition) ? 'vertical' : 'horizontal');
const flow = ({ way }: Transition) => (way.includes('in') ? 'in' : 'out');

const fade: Draw = (share, { throughBlack }) => {
  if (!throughBlack) return { before: {}, after: { opacity: String(share) } };
  return {
    before: { opacity: String(Math.max(0, 1 - 2 * share)) },
    after: { opacity: String(Math.max(0, 2 * share - 1)) },
  };
};
const push: Draw = (share, { way }) => ({ before: moved(way, share), after: moved(way, share - 1) });

const LOOKS: Readonly<Record<string, Draw>> = {
  fade,
  push,
  pan: push,
  conveyor: push,
  ferris: push,
  gallery: push,
  cover: (share, { way }) => ({ before: {}, after: moved(way, share - 1) }),
  pull: (share, { way }) => ({ before: moved(way, share), after: {}, isBeforeOnTop: true }),
  wipe: reveals(({ way }) => `wipe(${ORIGINS[way] ?? 'right'})`),
  split: reveals((transition) => `barn(${flow(transition)}${isUpright(transition) ? 'Vertical' : 'Horizontal'})`),
  blinds: reveals((transition) => `blinds(${lines(transition)})`),
  comb: reveals((transition) => `comb(${lines(transition)})`),
  checker: reveals((transition) => `checkerboard(${isUpright(transition) ? 'down' : 'across'})`),
  randomBar: reveals((transition) => `randombar(${lines(transition)})`),
  strips: reveals(({ way }) => `strips(${DIAGONALS[way] ?? 'upLeft'})`),
  circle: reveals(() => 'circle(out)'),
  diamond: reveals(() => 'diamond(out)'),
  plus: reveals(() => 'plus(out)'),
  dissolve: reveals(() => 'dissolve'),
  wedge: reveals(() => 'wedge'),
  wheel: reveals(({ spokes }) => `wheel(${spokes})`),
  zoom: reveals((transition) => `box(${flow(transition)})`),
  newsflash: (share) => ({
    before: {},
    after: { scale: String(Math.max(0.01, share)), rotate: `${(1 - share) * 720}deg` },
  }),
  cut: (share, { throughBlack }) => ({
    before: { opacity: throughBlack ? '0' : '1' },
    after: { opacity: throughBlack && share < 1 ? '0' : '1' },
  }),
};

/** Both slides after a share of the time. Kinds that nobody knows here fade. */
export const transitionLook = (transition: Transition, share: number): TransitionLook =>
  (LOOKS[transition.kind ?? ''] ?? fade)(share, transition);
