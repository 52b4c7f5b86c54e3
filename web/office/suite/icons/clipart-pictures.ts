/**
 * Builds small pictures as strings of SVG elements on a grid of 64 units. The helpers each return
 * markup, and an entry of PICTURES joins their results with +. SVG paints in document order, so a
 * later part covers an earlier one and the order of the terms matters: a shine comes after the
 * surface it lies on. gear and person combine shape and disc into larger parts. All strings are
 * made when the module loads, and they have no svg element around them.
 */
const EDGE = 'stroke="#222" stroke-width="2" stroke-linejoin="round"';

/**
 * The arguments go into the markup unescaped, so a path or a color must not hold a double quote.
 */
const shape = (d: string, fill: string) => `<path d="${d}" fill="${fill}" ${EDGE}/>`;
/**
 * Has no outline, for patches that lie within an outlined surface, such as the windows of the
 * house.
 */
const plain = (d: string, fill: string) => `<path d="${d}" fill="${fill}"/>`;
/**
 * x and y are the top left corner, and r rounds the corners. The outline lies half outside the
 * edge, so a box of width 14 at x 25 paints from 24 to 40.
 */
const box = (x: number, y: number, w: number, h: number, fill: string, r = 0) =>
  `<rect x="${x}" y="${y}" width="${w}" height="${h}" rx="${r}" fill="${fill}" ${EDGE}/>`;
/**
 * x and y are the center. A radius of 25 around 32 reaches from 7 to 57, and with the outline from
 * 6 to 58, which stays inside the grid.
 */
const disc = (x: number, y: number, r: number, fill: string) =>
  `<circle cx="${x}" cy="${y}" r="${r}" fill="${fill}" ${EDGE}/>`;
/**
 * Needs fill="none", since SVG would otherwise fill even an open path with black.
 */
const line = (d: string, color: string, width: number) =>
  `<path d="${d}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;
const shine = (d: string, width = 3) => line(d, '#fff', width);

/**
 * Draws a toothed wheel around x and y with a white hub. Each tooth takes four points: two at the
 * full radius for its top, then two at 0.76 of it for the gap. With 9 teeth there are 36 points,
 * 10 degrees apart.
 */
function gear(x: number, y: number, r: number, teeth: number, fill: string): string {
  const points = Array.from({ length: teeth * 4 }, (_, i) => {
    // The half step turns the wheel a little, so that no point lies at angle 0. For 9 teeth the
    // first top runs from 5 to 15 degrees, the gap from 25 to 35, and the next top begins at 45.
    const angle = ((i + 0.5) / (teeth * 4)) * Math.PI * 2;
    const far = i % 4 < 2 ? r : r * 0.76;
    // One decimal keeps the path short. For gear(25, 26, 19, 9) the first point is 25 + 19 · cos
    // 5° and 26 + 19 · sin 5°, written as “43.9 27.7”.
    return `${(x + far * Math.cos(angle)).toFixed(1)} ${(y + far * Math.sin(angle)).toFixed(1)}`;
  });
  return shape(`M${points.join('L')}z`, fill) + disc(x, y, r * 0.32, '#fff');
}

/**
 * Draws a head centered on x and y, above rounded shoulders. The size scales the measures but not
 * the outline, which stays 2 units wide.
 */
function person(x: number, y: number, size: number, coat: string, skin: string): string {
  const w = 11 * size;
  // The minus signs are part of the text and also separate the numbers, so size must be positive.
  // For size 1.2 at 32, 24 the curve runs from 18.8 to 45.2 along y 55.2 and rises to 37.2, while
  // the head ends at 32.4.
  const shoulders = `M${x - w} ${y + 26 * size}c0-${20 * size} ${2 * w}-${20 * size} ${2 * w} 0z`;
  return shape(shoulders, coat) + disc(x, y, 7 * size, skin);
}

/**
 * Begins at the top point, and the leading m counts as absolute. The right side goes in relative
 * steps, and from L on the points are absolute until the last step. The two sides mirror each
 * other around x 32, as 59.2 and 4.8 do, so a change to one needs the same on the other.
 */
const STAR = 'm32 5 8.2 17.3 19 2.5-13.9 13.2 3.5 18.8L32 47.7 15.2 56.8 18.7 38 4.8 24.8l19-2.5z';

/** Name, keywords and drawing on a grid of 64 units. */
export const PICTURES: readonly (readonly [name: string, keys: string, drawing: string])[] = [
  [
    'Light bulb',
    'idea light bulb think innovation creative',
    shape('M32 5a18 18 0 0 0-10 33c2 2 3 4 3 7h14c0-3 1-5 3-7A18 18 0 0 0 32 5z', '#ffd93b') +
      box(25, 45, 14, 6, '#b8bec9', 2) +
      box(27, 51, 10, 6, '#8f97a5', 3) +
      shine('M21 22c1-5 4-8 8-9'),
  ],
  [
    'Globe',
    'globe world international earth global',
    disc(32, 32, 25, '#4aa3ee') +
      plain(
        'M14 20c8-8 15-5 17 0s-5 6-7 11-9 2-11-2-1-7 1-9zM36 33c6-4 14-1 14 5s-8 13-13 14c-3-4-7-14-1-19zM38 11c6 1 11 5 13 9-5 2-10 1-12-2z',
        '#56b85a',
      ) +
      `<circle cx="32" cy="32" r="25" fill="none" ${EDGE}/>` +
      shine('M13 27c1-5 4-9 8-12', 2.5),
  ],
  [
    'Rocket',
    'rocket launch start growth space',
    shape('M22 40c-6 1-11 6-12 14 8-1 13-5 14-11z', '#ff9a2e') +
      shape('M24 28 12 31l-5 9 13-1zM36 40l-3 12-9 5 1-13z', '#d33a2c') +
      shape('M57 7C41 7 27 17 20 36l8 8c19-7 29-21 29-37z', '#eef2f8') +
      disc(41, 23, 6, '#4aa3ee'),
  ],
  [
    'Trophy',
    'trophy award win success prize achievement',
    line('M17 14H8c0 12 5 17 13 18M47 14h9c0 12-5 17-13 18', '#c98a12', 4) +
      shape('M16 7h32c0 20-5 32-16 32S16 27 16 7z', '#ffcf33') +
      box(28, 38, 8, 10, '#e0a91c') +
      box(19, 48, 26, 9, '#8a5a2b', 2) +
      shine('M22 13c0 8 1 13 4 17'),
  ],
  [
    'Gears',
    'gears process settings engineering machine work',
    gear(25, 26, 19, 9, '#5d8fd8') + gear(46, 46, 13, 8, '#f0a830'),
  ],
  [
    'Growth chart',
    'chart graph growth results increase sales profit',
    box(9, 40, 10, 16, '#5d8fd8') +
      box(25, 31, 10, 25, '#56b85a') +
      box(41, 21, 10, 35, '#ffcf33') +
      line('M8 29 23 18l9 5L52 7M43 7h9v9', '#d33a2c', 4) +
      line('M5 57h53', '#222', 3),
  ],
  [
    'Calendar',
    'calendar schedule date plan time deadline',
    box(8, 11, 48, 45, '#fff', 4) +
      shape('M8 25V15a4 4 0 0 1 4-4h40a4 4 0 0 1 4 4v10z', '#d33a2c') +
      line('M20 6v10M44 6v10', '#444', 4) +
      plain('M15 31h7v6h-7zM28 31h7v6h-7zM41 31h7v6h-7zM15 43h7v6h-7zM41 43h7v6h-7z', '#b8c2d2') +
      plain('M28 43h7v6h-7z', '#3a74d6'),
  ],
  [
    'Magnifier',
    'search magnifier research find investigate',
    line('m40 40 15 15', '#8a5a2b', 10) + disc(27, 27, 19, '#cfe8fb') + shine('M15 25c1-6 5-9 10-10'),
  ],
  [
    'Team',
    'people team group staff meeting users',
    person(15, 25, 0.9, '#56b85a', '#f3c9a2') +
      person(49, 25, 0.9, '#d9663d', '#c98f62') +
      person(32, 24, 1.2, '#3a74d6', '#f7d7b5'),
  ],
  [
    'House',
    'house home real estate property building',
    box(44, 10, 7, 14, '#a8553a') +
      shape('M12 29h40v27H12z', '#ffe9b8') +
      shape('M32 7 5 32h54z', '#d33a2c') +
      box(27, 39, 10, 17, '#8a5a2b') +
      plain('M17 37h6v7h-6zM41 37h6v7h-6z', '#4aa3ee'),
  ],
  [
    'Computer',
    'computer monitor technology pc screen it',
    shape('M25 44h14l3 11H22z', '#b8bec9') +
      box(6, 9, 52, 36, '#4a5568', 4) +
      plain('M11 14h42v26H11z', '#7cc4ff') +
      shine('M16 33 28 19M24 33l7-8', 2.5) +
      line('M17 56h30', '#222', 4),
  ],
  [
    'Telephone',
    'telephone phone call contact support',
    shape(
      'M16 8c-5 2-8 6-7 13 3 18 16 31 34 34 7 1 11-2 13-7 1-2 0-4-2-5l-10-6c-2-1-4-1-5 1l-4 4c-6-3-10-7-13-13l4-4c2-1 2-3 1-5L21 10c-1-2-3-3-5-2z',
      '#56b85a',
    ) + line('M38 12c7 2 12 7 14 14M38 21c3 1 4 2 5 5', '#3a74d6', 3.5),
  ],
  [
    'Envelope',
    'envelope mail email message letter',
    box(6, 14, 52, 37, '#fff4d6', 3) +
      shape('m7 16 25 21 25-21z', '#ffdf8a') +
      line('m8 49 16-16M56 49 40 33', '#222', 1.8),
  ],
  ['Star', 'star rating favorite quality excellent', shape(STAR, '#ffcf33') + shine('m27 21 4-8', 3)],
  [
    'Check mark',
    'check done complete approved yes ok',
    disc(32, 32, 25, '#56b85a') + line('m19 33 9 9 17-19', '#fff', 7),
  ],
  [
    'Clock',
    'clock time hour deadline schedule',
    disc(32, 32, 25, '#fff') +
      line('M32 10v4M32 50v4M10 32h4M50 32h4', '#667', 3) +
      line('M32 32V18', '#222', 4) +
      line('m32 32 11 6', '#d33a2c', 3) +
      plain('M32 29a3 3 0 1 1 0 6 3 3 0 0 1 0-6z', '#222'),
  ],
  [
    'Puzzle',
    'puzzle solution fit strategy problem piece',
    shape(
      'M9 20h14c-4-7 0-12 5-12s9 5 5 12h14v13c7-4 12 0 12 5s-5 9-12 5v14H34c3-7 0-10-6-10s-8 3-5 10H9V44c7 3 10 0 10-6s-3-8-10-5z',
      '#9b6bd6',
    ),
  ],
  [
    'Target',
    'target goal objective aim focus',
    disc(29, 35, 23, '#d33a2c') +
      disc(29, 35, 15.5, '#fff') +
      disc(29, 35, 8, '#d33a2c') +
      line('M29 35 54 10', '#8a5a2b', 3) +
      shape('m46 18 1-8 7-6 1 5 5 1-6 7z', '#3a74d6'),
  ],
  [
    'Money',
    'money finance budget dollar coins cost revenue',
    box(5, 12, 50, 27, '#6cc070', 2) +
      disc(30, 25.5, 9, '#3d9a48') +
      '<text x="30" y="31" text-anchor="middle" font-family="Arial,Helvetica,sans-serif" font-size="15" font-weight="bold" fill="#fff">$</text>' +
      [52, 47, 42].map((y) => shape(`M37 ${y}c0-5 20-5 20 0v3c0 5-20 5-20 0z`, '#ffcf33')).join(''),
  ],
  [
    'Flag',
    'flag milestone goal finish achievement',
    shape('M17 9c10-6 17 5 34-1v26c-17 6-24-5-34 1z', '#d33a2c') +
      line('M15 7v50', '#6b4a2b', 5) +
      shine('M23 14c6-2 9 0 13 1', 2.5),
  ],
  [
    'Book',
    'book education learning training study read',
    shape('M32 17c-8-6-17-7-26-5v38c9-2 18-1 26 5 8-6 17-7 26-5V12c-9-2-18-1-26 5z', '#fff') +
      shape('M32 17v38M32 17c-8-6-17-7-26-5v5c9-1 18 0 26 5 8-5 17-6 26-5v-5c-9-2-18-1-26 5z', '#3a74d6') +
      line('M13 28c5 0 9 1 13 3M13 36c5 0 9 1 13 3M51 28c-5 0-9 1-13 3M51 36c-5 0-9 1-13 3', '#9aa7bd', 2.2),
  ],
  [
    'Leaf',
    'leaf environment green nature sustainability eco',
    shape('M56 7C30 7 10 17 10 37c0 9 6 15 15 15 21 0 31-20 31-45z', '#56b85a') +
      line('M7 58c7-14 18-26 35-37M20 41l-1-11M30 32V21M26 36l13 1', '#2d7a35', 3),
  ],
  [
    'Cloud',
    'cloud weather computing storage online',
    shape('M18 49a12 12 0 0 1-2-24 16 16 0 0 1 31-3 13.5 13.5 0 0 1 0 27z', '#dcecfb') + shine('M21 27c1-5 4-8 9-9'),
  ],
  [
    'Warning',
    'warning caution risk alert attention danger',
    shape('M32 6 60 56H4z', '#ffcf33') +
      line('M32 24v14', '#222', 6) +
      plain('M32 44a3.5 3.5 0 1 1 0 7 3.5 3.5 0 0 1 0-7z', '#222'),
  ],
];
