/*
 * Draws the signs and effects around the figure, each as fixed SVG markup plus, where it moves, an
 * `update` that works out transforms and opacities from the pose's values. Movement is a pure
 * function of those values: `t` drives what loops, `k` what runs once from 0 to 1, and nothing is
 * carried over from the frame before. Variety among particles comes from `hash01` of their index
 * instead of a random number, so a particle keeps its own course from frame to frame. Markup and
 * update meet through `data-k` names made of a prefix and an index, so their counts must agree.
 */
import { about, move, setAttr } from '../drawing/attributes.ts';
import { outlineColour } from '../figure/palette.ts';
import { clamp, degrees, fmtNum, hash01, type Point, ramp, wave } from '../timing.ts';
import { lineAttrs, rayArt, rayLines, sparkle, strokeAttrs } from './art.ts';
import type { Parts, PropSpec, PropState } from './prop.ts';

const count = (length: number): number[] => Array.from({ length }, (_, i) => i);

/**
 * SVG applies the list from right to left: scale, then turn, then move. The art therefore grows
 * and turns about its own origin, and `x` and `y` are not scaled. `sy` follows `sx` unless it is
 * given.
 */
const placed = (x: number, y: number, turn = 0, sx = 1, sy = sx): string =>
  `${move(x, y)} rotate(${fmtNum(turn)}) scale(${fmtNum(sx)} ${fmtNum(sy)})`;

/**
 * Outline of a burst with eleven spikes: even points lie on an ellipse of 31 by 19, odd ones at
 * 0.74 of that. It has no leading `M` or closing `Z`; the path that uses it adds them.
 */
const BURST = count(22)
  .map((i): Point => {
    const angle = (i / 22) * 2 * Math.PI - 0.1;
    const reach = i % 2 === 0 ? 1 : 0.74;
    return [Math.cos(angle) * 31 * reach, Math.sin(angle) * 19 * reach];
  })
  .map(([x, y]) => `${fmtNum(x)} ${fmtNum(y)}`)
  .join('L');

const CLOUD: readonly (readonly [number, number, number])[] = [
  [-17, 3, 10],
  [-9, -8, 11],
  [6, -10, 12],
  [18, -1, 11],
  [9, 9, 11],
  [-6, 9, 11],
];
/**
 * Drawn twice by the thought cloud, first with an outline and then with fill alone. The second
 * layer covers the outlines inside the cloud, so just the outer rim stays visible.
 */
const cloudLayer = (attributes: string, more = 0) =>
  `<g ${attributes}>${CLOUD.map(([x, y, r]) => `<circle cx="${x}" cy="${y}" r="${r + more}"/>`).join('')}</g>`;

/**
 * The two small bubbles are drawn at their final coordinates, which is why the sign's `at` is 0,
 * 0. The cloud is drawn about its own origin and needs the update to put it in place.
 */
const thoughtArt = `<circle data-k="b1" cx="127" cy="33" r="3.2" fill="#fff" ${strokeAttrs(1.5)}/>
<circle data-k="b2" cx="137" cy="22" r="4.8" fill="#fff" ${strokeAttrs(1.5)}/>
<g data-k="cloud">${cloudLayer(`fill="#fff" ${strokeAttrs(3.2)}`)}${cloudLayer('fill="#fff"')}
<g data-k="dots" fill="${outlineColour}">${[-9, 0, 9].map((x, i) => `<circle data-k="d${i + 1}" cx="${x}" cy="0" r="2.7"/>`).join('')}</g>
<circle data-k="glow" r="17" fill="#ffe27a"/>
<g data-k="bulb"><path d="M-4.5 6C-4.5 2.5 -8.5 .5 -8.5 -4.5A8.5 8.5 0 0 1 8.5 -4.5C8.5 .5 4.5 2.5 4.5 6Z" fill="#ffd84d" ${strokeAttrs(1.6)}/><path d="M-3 -3L-1.5 0L0 -3L1.5 0L3 -3M-1.5 0V5M1.5 0V5" ${lineAttrs('#a8741a', 1.1)}/><path d="M-4 6H4V9.5Q0 12.5 -4 9.5Z" fill="#aab3bd" ${strokeAttrs(1.4)}/></g></g>`;

function updateThought(parts: Parts, state: PropState): void {
  const { t = 0, b1 = 0, b2 = 0, cl = 0, d1 = 0, d2 = 0, d3 = 0, bulb = 0, glow = 0 } = state;
  // The pivot repeats the circle's own centre from the markup. With another pivot the bubble would
  // slide while it grows.
  setAttr(parts.b1, 'transform', about([127, 33], { sx: b1 }));
  setAttr(parts.b2, 'transform', about([137, 22], { sx: b2 }));
  // A scale of 0 would make the matrix impossible to invert, so it stops just above; negative
  // values end there too.
  setAttr(parts.cloud, 'transform', placed(160, 2, 0, Math.max(0.001, cl)));
  for (const [i, opacity] of [d1, d2, d3].entries()) setAttr(parts[`d${i + 1}`], 'opacity', opacity);
  setAttr(parts.bulb, 'transform', `scale(${fmtNum(Math.max(0.001, bulb))})`);
  // Growth does the appearing; opacity is just a switch that removes the speck left at the
  // smallest scale.
  setAttr(parts.bulb, 'opacity', bulb > 0.01 ? 1 : 0);
  setAttr(parts.glow, 'opacity', 0.35 * glow * (0.75 + 0.25 * wave(t, 3)));
}

/**
 * The tip is at the top, which the 90 degrees added in `updateDrops` rely on.
 */
const DROP = 'M0 -5C3 -1 3.5 1 3.5 2.5A3.5 3.5 0 0 1 -3.5 2.5C-3.5 1 -3 -1 0 -5Z';

function updateDrops(parts: Parts, { t = 0 }: PropState): void {
  for (const i of count(14)) {
    // Each drop loops 1.8 times per unit of `t`, with an offset of its own so they don't start
    // together. `%` keeps the sign in JavaScript, so `t` is expected to be 0 or more.
    const p = (1.8 * t + hash01(i, 4)) % 1;
    const angle = (i / 14) * 2 * Math.PI + hash01(i) * 0.5;
    const reach = 46 + 22 * hash01(i, 2);
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    // Turns the tip towards the flight: outwards at first, then more and more downwards as `p`
    // grows. A drop heading right gets 0 + 90 degrees, which swings its upward tip to the right.
    const turn = degrees(Math.atan2(0.6 * sin + p, 1.3 * cos)) + 90;
    setAttr(parts[`d${i}`], 'transform', placed(cos * reach * p * 1.3, sin * reach * p * 0.6 + 40 * p * p, turn));
    setAttr(parts[`d${i}`], 'opacity', 1 - p);
  }
}

const PAPERS = ['#e2574c', '#f4c63c', '#3fa66b', '#3f7fd0', '#a05cc0', '#f08a4b'];

/**
 * One throw, not a loop: `k` from 0 to 1 runs `d` from 0 to 2.4, and the clamp holds the last
 * position. Papers leave within 1.5 radians of straight up.
 */
function updateConfetti(parts: Parts, { k = 0 }: PropState): void {
  const d = clamp(k) * 2.4;
  for (const i of count(34)) {
    const angle = -Math.PI / 2 + (hash01(i, 2) - 0.5) * 3;
    const speed = 80 + hash01(i, 3) * 80;
    const x = Math.cos(angle) * (14 + speed * d * 0.75) + 6 * Math.sin(5 * d + i);
    // The fall grows with the square of `d` and wins in the end: at 2.4 it is 70 * 5.76 = 403,
    // while a paper thrown straight up at speed 160 has risen 10 + 307 = 317.
    const y = Math.sin(angle) * (10 + speed * d * 0.8) + 70 * d * d;
    const turn = d * 400 * (hash01(i, 4) - 0.5);
    // The height scale swings between 1 and -1, so a paper seems to tumble over as it falls.
    setAttr(parts[`c${i}`], 'transform', placed(x, y, turn, 1, Math.cos(9 * d + i)));
  }
}

const gearArt = (key: string, x: number, y: number, size: number, fill: string) => {
  const teeth = count(8).map(
    (i) => `<rect x="-2.6" y="-12" width="5.2" height="6" rx="1.2" transform="rotate(${i * 45})"/>`,
  );
  // Place and size sit on the outer group because the update overwrites the inner group's whole
  // transform with a rotation. The outlined teeth lie under plain ones, which hides the lines
  // where teeth meet the disc.
  return `<g transform="translate(${x} ${y}) scale(${size})"><g data-k="${key}"><g fill="${fill}" ${strokeAttrs(2.4)}>${teeth.join('')}<circle r="8.2"/></g><g fill="${fill}">${teeth.join('')}<circle r="8.2"/></g><circle r="3.1" fill="#fff" ${strokeAttrs(1.3)}/></g></g>`;
};

/** Small things that come out of a place again and again and fade on their way. */
function stream(key: string, length: number, hz: number, at: (p: number, i: number) => string): PropSpec['update'] {
  return (parts, { t = 0 }) => {
    for (const i of count(length)) {
      // Spaces the items evenly over the cycle: three of them start at 0, 1/3 and 2/3.
      const p = (hz * t + i / length) % 1;
      setAttr(parts[`${key}${i}`], 'transform', at(p, i));
      // Full after a fifth of the way and fading from 0.6 on. Opacity is 0 at both ends, so the
      // jump back to the start isn't seen.
      setAttr(parts[`${key}${i}`], 'opacity', Math.min(1, 5 * p) * (1 - ramp(p, 0.6, 1)));
    }
  };
}

const each = (length: number, art: (i: number) => string) => count(length).map(art).join('');
/**
 * Worked out once, since markup and update both need the same puffs. Steps of 2.4 radians send no
 * two of the eleven in the same direction.
 */
const PUFFS = count(11).map((i) => ({ angle: i * 2.4, size: 9 + 6 * hash01(i, 7), reach: 0.35 + 0.65 * hash01(i, 3) }));

/** The outlines lie under the fillings of all puffs, so that they make one cloud. */
const puffLayer = (key: string, attributes: string) =>
  PUFFS.map(({ size }, i) => `<circle data-k="${key}${i}" r="${fmtNum(size)}" fill="#fff" ${attributes}/>`).join('');

export const signs: Record<string, PropSpec> = {
  woof: {
    layer: 'fx',
    at: [38, 44],
    svg: `<path d="M${BURST}Z" fill="#fff" ${strokeAttrs(1.8)}/><text y="4.5" text-anchor="middle" font-family="system-ui, sans-serif" font-size="13" font-weight="800" fill="#cb3a41">Woof!</text>`,
  },
  thought: { layer: 'fx', at: [0, 0], svg: thoughtArt, update: updateThought },
  confetti: {
    layer: 'back',
    at: [100, 60],
    svg: each(
      34,
      (i) => `<rect data-k="c${i}" x="-3" y="-1.9" width="6" height="3.8" rx=".6" fill="${PAPERS[i % 6]}"/>`,
    ),
    update: updateConfetti,
  },
  drops: {
    layer: 'fx',
    at: [100, 105],
    svg: each(14, (i) => `<path data-k="d${i}" d="${DROP}" fill="#8fd0ff" ${strokeAttrs(1.1)}/>`),
    update: updateDrops,
  },
  poof: {
    layer: 'fx',
    at: [100, 160],
    svg: puffLayer('o', strokeAttrs(2.6)) + puffLayer('p', ''),
    update: (parts, { k = 0 }) => {
      for (const [i, { angle, reach: furthest }] of PUFFS.entries()) {
        // Fast at first and slowing to a stop: halfway through `k`, the puff has covered 0.5 * 1.5
        // = 75% of its way.
        const reach = 36 * furthest * k * (2 - k);
        // Grows until 0.55, then shrinks away by 1.
        const size = Math.max(0.001, (0.5 + 0.8 * k) * (1 - ramp(k, 0.55, 1)));
        const place = placed(Math.cos(angle) * reach * 1.25, Math.sin(angle) * reach * 0.75, 0, size);
        // Outline and filling are separate circles and must get the same place, or the rim would
        // drift off the cloud.
        for (const layer of ['o', 'p']) {
          setAttr(parts[`${layer}${i}`], 'transform', place);
          setAttr(parts[`${layer}${i}`], 'opacity', k > 0 && k < 1 ? 1 : 0);
        }
      }
    },
  },
  ripple: {
    layer: 'fx',
    at: [40, 96],
    svg: each(
      3,
      (i) =>
        `<ellipse data-k="r${i}" rx="10" ry="15" fill="none" stroke="#3f7fd0" stroke-width="2" vector-effect="non-scaling-stroke"/>`,
    ),
    // `hits` holds times on the same clock as `t`, and ring `i` answers hit `i`, so hits after the
    // third show nothing. The test is for `undefined` because a hit at time 0 counts.
    update: (parts, { t = 0, hits = [] }) => {
      for (const i of count(3)) {
        const p = hits[i] === undefined ? 0 : ramp(t, hits[i], hits[i] + 0.55);
        setAttr(parts[`r${i}`], 'transform', `scale(${fmtNum(0.3 + 1.3 * p)})`);
        setAttr(parts[`r${i}`], 'opacity', p > 0 && p < 1 ? 1 - p : 0);
      }
    },
  },
  gears: {
    layer: 'fx',
    at: [46, 66],
    svg: gearArt('g1', 0, 0, 1.25, '#8fb4df') + gearArt('g2', -18, -19, 0.95, '#f4c63c'),
    // `a` is in degrees. Eight teeth stand 45 degrees apart, so the half step of 22.5 puts the
    // teeth of one gear into the gaps of the other; equal and opposite turns keep them there.
    update: (parts, { a = 0 }) => {
      setAttr(parts.g1, 'transform', `rotate(${fmtNum(a)})`);
      setAttr(parts.g2, 'transform', `rotate(${fmtNum(22.5 - a)})`);
    },
  },
  sniff: {
    layer: 'fx',
    at: [60, 130],
    svg: each(3, (i) => `<path data-k="s${i}" d="M-4 0Q-2 -4 0 0T4 0" ${lineAttrs('#7aa7c9', 2.2)}/>`),
    update: stream('s', 3, 0.9, (p, i) => placed((i - 1) * 9 - 5 * p, -16 * p, -70 + (i - 1) * 18)),
  },
  exclaim: {
    layer: 'fx',
    at: [152, 30],
    pivot: [0, 14],
    svg: `<path d="M-4.5 -16Q0 -19 4.5 -16L2.5 4H-2.5Z" fill="#e2574c" ${strokeAttrs(1.6)}/><circle cy="11" r="3.6" fill="#e2574c" ${strokeAttrs(1.6)}/>`,
  },
  saved: {
    layer: 'fx',
    at: [150, 34],
    svg: `<circle r="15" fill="#3fa66b" ${strokeAttrs(1.8)}/><circle r="11.5" fill="none" stroke="#fff" stroke-width="1" opacity=".45"/><path d="M-6.5 .5L-2 5.5L7 -5" ${lineAttrs('#fff', 3.6)}/>`,
  },
  dirt: {
    layer: 'front',
    at: [92, 174],
    svg: each(
      8,
      (i) => `<circle data-k="d${i}" r="${fmtNum(1.8 + 1.6 * hash01(i, 1))}" fill="${i % 2 ? '#8a5a36' : '#6f4527'}"/>`,
    ),
    update: stream('d', 8, 1.7, (p, i) => {
      const side = i % 2 ? 1 : -1;
      // Thrown up, then pulled back: a clod with the weakest throw ends at -52 + 70 = 18 below its
      // start.
      return placed(side * (12 + (26 + 22 * hash01(i, 2)) * p), -(52 + 24 * hash01(i, 3)) * p + 70 * p * p);
    }),
  },
  hole: {
    layer: 'back',
    at: [92, 180],
    svg: `<ellipse rx="27" ry="7" fill="#8a5a36" ${strokeAttrs(1.4)}/><ellipse cy=".8" rx="21" ry="4.6" fill="#3c2416"/>`,
  },
  trashGlow: {
    layer: 'back',
    svg: `<ellipse data-k="g" rx="27" ry="31" cy="-16" fill="#8fd0ff"/>${each(3, (i) => sparkle(`s${i}`))}`,
    update: (parts, { t = 0 }) => {
      setAttr(parts.g, 'opacity', 0.3 + 0.1 * Math.sin(3 * t));
      for (const i of count(3)) {
        // 2.1 radians is about a third of a circle, so the three sparkles stay evenly spread
        // around the glow's rim.
        const angle = 1.5 * t + 2.1 * i;
        setAttr(parts[`s${i}`], 'transform', placed(Math.cos(angle) * 28, -16 + Math.sin(angle) * 31, 0, 0.9));
      }
    },
  },
  binary: {
    layer: 'fx',
    at: [42, 112],
    svg: each(
      6,
      (i) =>
        `<text data-k="n${i}" text-anchor="middle" font-family="ui-monospace, monospace" font-size="12" font-weight="700" fill="#2f8f5b">${i % 3 === 1 ? 1 : 0}</text>`,
    ),
    update: stream('n', 6, 0.55, (p, i) => placed((hash01(i, 6) - 0.5) * 46, -46 * p, 8 * Math.sin(6 * p + i))),
  },
  stars: {
    layer: 'fx',
    svg: each(9, (i) => sparkle(`s${i}`, i % 3 === 2 ? '#8fb4df' : '#f7c93f')),
    update: (parts, { k = 0 }) => {
      for (const i of count(9)) {
        // Each star starts a little after the one before. The factor 1.5 leaves room for that: the
        // last reaches 1.5 * k - 0.4 = 1 at about `k` = 0.93.
        const p = clamp(1.5 * k - 0.05 * i);
        const angle = (i / 9) * 2 * Math.PI + hash01(i, 8);
        const reach = (18 + 24 * hash01(i, 5)) * p * (2 - p);
        // Zero at both ends and largest halfway, so the stars come and go without any change of
        // opacity.
        const size = 1.5 * Math.sin(Math.PI * p);
        setAttr(
          parts[`s${i}`],
          'transform',
          placed(Math.cos(angle) * reach, Math.sin(angle) * reach + 14 * p * p, 200 * p, Math.max(0.001, size)),
        );
      }
    },
  },
  twinkle: {
    layer: 'fx',
    at: [100, 70],
    svg: each(7, (i) => sparkle(`s${i}`, i % 2 ? '#f7c93f' : '#a8d4ff')),
    update: (parts, { t = 0 }) => {
      for (const i of count(7)) {
        // Spreads the seven over the upper half, from 0.05 to 0.95 of a half circle; negative
        // angles point up in SVG.
        const angle = -Math.PI * (0.05 + (0.9 * i) / 6);
        const size = 0.5 + 1.1 * Math.abs(Math.sin(2.4 * t + 1.7 * i));
        setAttr(parts[`s${i}`], 'transform', placed(Math.cos(angle) * 62, Math.sin(angle) * 66, 0, size));
      }
    },
  },
  dust: {
    layer: 'front',
    svg: each(4, (i) => `<circle data-k="d${i}" r="2.6" fill="#e9dfd0" ${strokeAttrs(0.9)}/>`),
    update: stream('d', 4, 1.6, (p, i) =>
      placed((i % 2 ? 1 : -1) * (6 + 12 * p), -4 * Math.sin(Math.PI * p), 0, 0.6 + p),
    ),
  },
  zzz: {
    layer: 'fx',
    at: [142, 52],
    svg: each(3, (i) => `<path data-k="z${i}" d="M-4 -4.5H4L-4 4.5H4" ${lineAttrs('#5a83b8', 2.6)}/>`),
    update: stream('z', 3, 0.32, (p, i) =>
      placed(30 * p + 4 * Math.sin(5 * p + i), -46 * p, 10 * Math.sin(4 * p), 0.55 + 0.9 * p),
    ),
  },
  bubble: {
    layer: 'head',
    at: [106, 83],
    svg: `<g data-k="b"><circle cx="9" cy="5" r="9" fill="#cfeaff" fill-opacity=".75" ${strokeAttrs(1.2)}/><path d="M5 1.5Q6.5 -.5 9 -.5" ${lineAttrs('#fff', 1.8)}/></g><path data-k="p" d="M15 -6L18 -9M19 4H23M14 14L17 17M1 13L-1 16" ${lineAttrs('#5a83b8', 1.8)}/>`,
    // `k` blows the bubble up. Any `pop` above 0 hides it at once and shows the burst lines, which
    // fade as `pop` nears 1.
    update: (parts, { k = 0, pop = 0 }) => {
      setAttr(parts.b, 'transform', `scale(${fmtNum(Math.max(0.001, 1.25 * k))})`);
      setAttr(parts.b, 'opacity', pop > 0 ? 0 : 1);
      setAttr(parts.p, 'opacity', pop > 0 && pop < 1 ? 1 - pop : 0);
    },
  },
  howl: {
    layer: 'fx',
    at: [46, 70],
    svg:
      rayArt('#3f7fd0') +
      each(
        2,
        (i) =>
          `<g data-k="n${i}"><path d="M0 0V-11L7 -13V-2" ${lineAttrs(outlineColour, 1.7)}/><ellipse cx="-2" rx="2.9" ry="2.2" fill="${outlineColour}"/><ellipse cx="5" cy="-2" rx="2.9" ry="2.2" fill="${outlineColour}"/></g>`,
      ),
    update: (parts, state) => {
      const { t = 0, k = 1 } = state;
      rayLines(parts, state, -150);
      for (const i of count(2)) {
        const p = (0.7 * t + i / 2) % 1;
        setAttr(
          parts[`n${i}`],
          'transform',
          placed(-26 - 34 * p, -12 - 32 * p + 5 * Math.sin(7 * p), 12 * Math.sin(6 * p), 0.7 + 0.3 * p),
        );
        // Zero where `p` wraps round, so a note doesn't visibly jump back. `k` fades both notes
        // together.
        setAttr(parts[`n${i}`], 'opacity', k * Math.sin(Math.PI * p));
      }
    },
  },
  dizzy: {
    layer: 'head',
    at: [100, 33],
    svg: each(4, (i) => sparkle(`s${i}`)),
    update: (parts, { t = 0 }) => {
      for (const i of count(4)) {
        const angle = 5 * t + (i * Math.PI) / 2;
        // The same sine sets height and size: a star low on the ring is nearest and has size 1.5,
        // one at the top 0.8. This makes the flat ellipse look like a ring around the head.
        const size = 1.15 + 0.35 * Math.sin(angle);
        setAttr(parts[`s${i}`], 'transform', placed(Math.cos(angle) * 34, Math.sin(angle) * 8, 60 * t, size));
      }
    },
  },
};
