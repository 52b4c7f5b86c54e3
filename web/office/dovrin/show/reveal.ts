/** How a picture comes in bit by bit: the part of it that shows after a share of the time, as styles. */

type Box = readonly [left: number, top: number, right: number, bottom: number];

/** Lines and shadows reach beyond an object's own box. */
const MARGIN = 0.1;
const WHOLE: Box = [0, 0, 1, 1];

/**
 * Stretches 0 to 1 over the box and its margin: 0 becomes -10%, 0.5 stays 50% and 1 becomes 110%.
 */
const outer = (share: number): string => `${Math.round((share * (1 + 2 * MARGIN) - MARGIN) * 10_000) / 100}%`;

/** One outline for many boxes: it goes back to the corner after each of them, which takes no area. */
function boxes(list: readonly Box[]): Partial<CSSStyleDeclaration> {
  // Under `evenodd` a box inside another cuts a hole, which the kinds that close inwards rely on;
  // boxes meant to show together must not overlap. An empty list leaves a single point, so nothing
  // shows.
  const corner = `${outer(0)} ${outer(0)}`;
  const points = list.flatMap(([l, t, r, b]) => [
    corner,
    ...[
      [l, t],
      [r, t],
      [r, b],
      [l, b],
      [l, t],
    ].map(([x, y]) => `${outer(x ?? 0)} ${outer(y ?? 0)}`),
  ]);
  return { clipPath: `polygon(evenodd, ${[...points, corner].join(', ')})` };
}

const masked = (maskImage: string): Partial<CSSStyleDeclaration> => ({ maskImage, maskSize: '100% 100%' });

/** Numbers from 0 to 1 that look thrown together, and are the same each time. */
const scattered = (i: number): number => {
  // Having no randomness matters: a piece that shows at one share must still show at each greater
  // one, or the picture would flicker.
  const value = Math.sin(i * 127.1 + 11.7) * 43_758.5453;
  return value - Math.floor(value);
};

/**
 * Swaps the axes, so lists made of rows serve for columns as well.
 */
const flipped = ([l, t, r, b]: Box): Box => [t, l, b, r];

function bars(count: number, share: number, isUpright: boolean): Box[] {
  // Each bar grows inside its own band. With 6 bars at half time, the first goes from 0 to 1/12.
  const list = Array.from({ length: count }, (_, i): Box => [0, i / count, 1, (i + share) / count]);
  return isUpright ? list.map(flipped) : list;
}

function strips(share: number, toRight: boolean, down: boolean): Box[] {
  const count = 12;
  const shown = Array.from({ length: count }, (_, i): Box => {
    // Rows set out one after another, each 1/12 later, at double speed. At half time the first row
    // is full and the last has come 1/12 of its way; at the end all are full.
    const reach = Math.min(1, Math.max(0, share * 2 - (down ? i : count - 1 - i) / count));
    return toRight ? [0, i / count, reach, (i + 1) / count] : [1 - reach, i / count, 1, (i + 1) / count];
  });
  return shown.filter(([l, , r]) => r > l);
}

/**
 * `from` names the edge where the picture begins to show, with the left one for whatever isn't
 * listed.
 */
function wipe(share: number, from: string): Box {
  if (from === 'right') return [1 - share, 0, 1, 1];
  if (from === 'up') return [0, 0, 1, share];
  return from === 'down' ? [0, 1 - share, 1, 1] : [0, 0, share, 1];
}

const around = (half: number): Box => [0.5 - half, 0.5 - half, 0.5 + half, 0.5 + half];

const KINDS: Readonly<Record<string, (share: number, way: string) => Partial<CSSStyleDeclaration>>> = {
  fade: (share) => ({ opacity: String(share) }),
  wipe: (share, way) => boxes([wipe(share, way)]),
  blinds: (share, way) => boxes(bars(6, share, way === 'vertical')),
  comb: (share, way) => {
    const list = Array.from({ length: 10 }, (_, i): Box => {
      const [start, end] = [i / 10, (i + 1) / 10];
      // Even teeth grow from the left and odd ones from the right.
      return i % 2 ? [1 - share, start, 1, end] : [0, start, share, end];
    });
    return boxes(way === 'vertical' ? list.map(flipped) : list);
  },
  barn: (share, way) => {
    const half = share / 2;
    // Outwards one box widens from the middle; otherwise two doors grow from the edges and meet
    // there.
    const across: Box[] = way.startsWith('out')
      ? [[0.5 - half, 0, 0.5 + half, 1]]
      : [
          [0, 0, half, 1],
          [1 - half, 0, 1, 1],
        ];
    return boxes(way.endsWith('Horizontal') ? across.map(flipped) : across);
  },
  // Inwards the whole box has a hole that shrinks: at half time it reaches from 0.25 to 0.75 on
  // both axes.
  box: (share, way) => boxes(way === 'out' ? [around(share / 2)] : [WHOLE, around((1 - share) / 2)]),
  plus: (share, way) => {
    // The upright bar and two side pieces, rather than two crossing bars, whose overlap `evenodd`
    // would cut out.
    const arm = (half: number): Box[] => [
      [0.5 - half, 0, 0.5 + half, 1],
      [0, 0.5 - half, 0.5 - half, 0.5 + half],
      [0.5 + half, 0.5 - half, 1, 0.5 + half],
    ];
    return boxes(way === 'out' ? arm(share / 2) : [WHOLE, ...arm((1 - share) / 2)]);
  },
  circle: (share, way) => {
    const edge = `${(way === 'out' ? share : 1 - share) * 100}%`;
    const [inside, outside] = way === 'out' ? ['black', 'transparent'] : ['transparent', 'black'];
    // Both colours stop at the same place, which makes a hard edge. Measured to the farthest
    // corner, 100% covers the whole box.
    return masked(`radial-gradient(farthest-corner, ${inside} ${edge}, ${outside} ${edge})`);
  },
  diamond: (share, way) => {
    // A reach of 1 is just enough: the sloping sides then pass through the corners of the box.
    const reach = way === 'out' ? share : 1 - share;
    const diamond = [
      [0.5, 0.5 - reach],
      [0.5 + reach, 0.5],
      [0.5, 0.5 + reach],
      [0.5 - reach, 0.5],
      [0.5, 0.5 - reach],
    ];
    const whole = [
      [0, 0],
      [1, 0],
      [1, 1],
      [0, 1],
      [0, 0],
    ];
    // The last [0, 0] leads back to the corner along the line that led to the diamond, so the link
    // between the outlines takes no area.
    const points = (way === 'out' ? diamond : [...whole, ...diamond, [0, 0]]).map(
      ([x, y]) => `${outer(x ?? 0)} ${outer(y ?? 0)}`,
    );
    return { clipPath: `polygon(evenodd, ${points.join(', ')})` };
  },
  wheel: (share, way) => {
    // `way` holds the number of spokes, 1 if it gives none. With 4, each spoke has 90 degrees, of
    // which 45 show at half time.
    const part = 360 / (Number.parseInt(way, 10) || 1);
    const edge = `${part * share}deg`;
    return masked(`repeating-conic-gradient(black 0deg ${edge}, transparent ${edge} ${part}deg)`);
  },
  // Opens from the top to both sides: at half time it begins at -90 degrees and spans 180.
  wedge: (share) => masked(`conic-gradient(from ${-180 * share}deg, black ${360 * share}deg, transparent 0deg)`),
  checkerboard: (share, way) => {
    const [rows, columns] = [6, 8];
    // Odd rows are shifted left by half a cell, so they need a ninth cell to fill the right end.
    // Cells beyond the box are cut at its edges, and those left without width are dropped.
    const list = Array.from({ length: rows * (columns + 1) }, (_, i): Box => {
      const [r, c] = [Math.floor(i / (columns + 1)), i % (columns + 1)];
      const left = (c - (r % 2) / 2) / columns;
      return [Math.max(0, left), r / rows, Math.min(1, left + share / columns), (r + 1) / rows];
    }).filter(([l, , r]) => r > l);
    return boxes(way === 'down' ? list.map(flipped) : list);
  },
  randombar: (share, way) => {
    const count = 48;
    const list = Array.from({ length: count }, (_, i): Box => [0, i / count, 1, (i + 1) / count]);
    const shown = list.filter((_, i) => scattered(i) <= share);
    return boxes(way === 'vertical' ? shown.map(flipped) : shown);
  },
  dissolve: (share) => {
    const [rows, columns] = [18, 32];
    const list = Array.from({ length: rows * columns }, (_, i): Box => {
      const [r, c] = [Math.floor(i / columns), i % columns];
      return [c / columns, r / rows, (c + 1) / columns, (r + 1) / rows];
    });
    return boxes(list.filter((_, i) => scattered(i) <= share));
  },
  strips: (share, way) => boxes(strips(share, /right/i.test(way), /^down/i.test(way))),
  slide: (share, way) => {
    // Gives where the picture starts, in parts of its own size; the left is the default.
    const from = { fromtop: '0 -100%', frombottom: '0 100%', fromright: '100% 0' }[way.toLowerCase()] ?? '-100% 0';
    const [x, y] = from.split(' ').map((part) => Number.parseFloat(part) * (1 - share));
    return {
      translate: `${x}% ${y}%`,
      clipPath: `inset(${[-(y ?? 0), x ?? 0, y ?? 0, -(x ?? 0)].map((edge) => `${Math.max(0, edge)}%`).join(' ')})`,
    };
  },
};

/** Kinds that nobody knows here fade: what they end in is the same. */
export function revealed(filter: string, share: number): Partial<CSSStyleDeclaration> {
  // A finished picture gets no styles, so no clip is left to cut what reaches beyond the margin.
  if (share >= 1) return {};
  // "wipe(up)" splits into kind "wipe" and way "up"; without brackets the way is empty.
  const [, kind = '', way = ''] = /^\s*(\w+)(?:\((.*?)\))?/.exec(filter) ?? [];
  return (KINDS[kind.toLowerCase()] ?? KINDS.fade)?.(Math.max(0, share), way) ?? {};
}
