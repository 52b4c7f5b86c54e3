/*
 * Assembles the whole figure as one SVG string, with resting art for the fixed parts and empty
 * paths for those that are shaped later. Names in `data-p` are the contract with the drawing code,
 * which looks its elements up by them. The order of the strings is the painting order, so moving a
 * piece changes what covers what. References to definitions carry a placeholder that the last step
 * replaces with the figure's uid.
 */
import { outlineAttrs, outlineColour, scoutPalette as c } from './palette.ts';
import { skullPath } from './outlines.ts';
import { pawPrint } from '../props/art.ts';
import type { Side } from './rig.ts';

/**
 * Names must be unique within a figure: `partsOf` builds an object from them, in which a later
 * element replaces an earlier one of the same name. The content is inserted as markup without
 * escaping.
 */
const part = (name: string, content = '', attributes = ''): string =>
  `<g data-p="${name}"${attributes && ` ${attributes}`}>${content}</g>`;

/**
 * Hides by opacity, so the element keeps its place in the painting order.
 */
const HIDDEN = 'opacity="0"';

function definitions(uid: number): string {
  // Writes the uid straight into the id, while the art refers to `#scout@-` names; both must end
  // up the same, for example `scout3-crown`.
  const id = (name: string) => `id="scout${uid}-${name}"`;
  const eye = (side: Side, x: number) =>
    `<clipPath ${id(`clip${side}`)}><ellipse cx="${x}" cy="66" rx="8.2" ry="8.1"/></clipPath>`;
  // The paths for the mouth and the tag start empty, and an empty clip path lets nothing through,
  // so what they clip stays unseen until they get a shape. The floor's rectangle ends at -200 +
  // 382 = 182, just below the middle of the rug.
  return `<defs>
<linearGradient ${id('crown')} x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="${c.tanD}"/><stop offset=".26" stop-color="${c.tan}"/><stop offset="1" stop-color="#d8935a"/></linearGradient>
${eye('L', 88)}${eye('R', 112)}
<clipPath ${id('mouth')}><path data-p="mclip" d=""/></clipPath>
<clipPath ${id('tagC')}><path data-p="tagClip" clip-rule="evenodd" d=""/></clipPath>
<clipPath ${id('floor')}><rect x="-100" y="-200" width="400" height="382"/></clipPath>
</defs>`;
}

const ring = (rx: number, ry: number, attributes: string, cy = 181) =>
  `<ellipse cx="100" cy="${cy}" rx="${rx}" ry="${ry}" ${attributes}/>`;

/**
 * The first ring lies 2.6 units lower than the second and shows beneath it as the rug's thickness.
 * The later, smaller rings cover the middle of the earlier ones, and the dashed ones are
 * stitching.
 */
const RUG = [
  ring(66, 14.5, `fill="#22365e" ${outlineAttrs(1.8)}`, 183.6),
  ring(66, 14.5, `fill="#33507f" ${outlineAttrs(1.8)}`),
  ring(57, 11.8, 'fill="#f3e6c8"'),
  ring(49, 9.9, 'fill="#b4513f"'),
  ring(31, 6, 'fill="#f3e6c8"'),
  ring(61.5, 13.2, 'fill="none" stroke="#f3e6c8" stroke-width="1.1" stroke-dasharray="2.4 3.4"'),
  ring(40, 7.9, 'fill="none" stroke="#f3e6c8" stroke-width="1.1" stroke-dasharray="2 3"'),
].join('');

const TORSO =
  'M85 84C85 90 83 93 80 97C72 110 67 128 66.5 146C66 165 76 177 97 177.5L110 177.5C131 177 140.5 164 138.5 145C136.5 126 129 109 120 97C117 93 115 90 115 84Z';

/**
 * The torso is drawn twice, first as a fill and last as an outline, so that the line covers the
 * edges of the patches between them.
 */
const BODY = `<path d="${TORSO}" fill="${c.tan}"/>
<path d="M113 98C116 112 126 122 127 140C128 156 124 168 131 171C138 166 140 156 138.5 145C136.5 126 129 109 120 96Z" fill="${c.black}"/>
<path d="M87 84C87 92 84 94 82 98C76 112 76 132 83 150C88 162 92 170 100 170C108 170 113 160 116 149C121 131 122 113 116 98C114 94 113 92 113 84Z" fill="${c.white}"/>
<path d="M99 134C97.5 142 97.5 150 99 158" fill="none" stroke="${c.whiteD}" stroke-width="2" stroke-linecap="round"/>
<path d="${TORSO}" fill="none" ${outlineAttrs()}/>`;

const COLLAR = `<path d="M79.5 97C86 108.5 112 108.5 119.5 97L122.5 103.5C114 117 85 117 76.5 103.5Z" fill="${c.collar}" ${outlineAttrs(2)}/>
<path d="M79.5 102.5C87 113 112 113 119.5 102.5" fill="none" stroke="${c.collarL}" stroke-width="1.1" stroke-dasharray="2.6 2.4" stroke-linecap="round"/>`;

/**
 * The clip path sits on the group, so it cuts the loop, the disc and the paw print together.
 */
const TAG = `<g clip-path="url(#scout@-tagC)"><circle cx="100" cy="114" r="2.6" fill="none" ${outlineAttrs(1.6)}/>
<circle data-p="tag" cx="100" cy="120" r="6.2" fill="${c.tag}" ${outlineAttrs(1.8)}/>${pawPrint(100, 120.7, 0.36, c.tagD)}</g>`;

function eye(side: Side, x: number): string {
  // The white is a little larger than the clip, 8.6 against 8.2, so it fills the opening right up
  // to the rim. The rim itself stands outside the clipped group, or half of its stroke would be
  // cut off. Both lids start with no height and are wider than the eye, 20 against 16.4, so they
  // reach across it as they grow.
  const shown = `<g clip-path="url(#scout@-clip${side})"><ellipse cx="${x}" cy="66" rx="8.6" ry="8.5" fill="#fff"/>
${part(
  `iris${side}`,
  `<circle cx="${x}" cy="66.8" r="6.7" fill="${c.iris}"/><circle cx="${x}" cy="66.8" r="4.7" fill="${c.pupil}"/><circle cx="${x - 2.2}" cy="63.8" r="2.2" fill="#fff"/><circle cx="${x + 2.3}" cy="69.3" r="1.1" fill="#fff" opacity=".85"/>`,
)}
<rect data-p="lid${side}" x="${x - 10}" y="56.5" width="20" height="0" fill="${c.tan}"/>
<rect data-p="low${side}" x="${x - 10}" y="74.6" width="20" height="0" fill="${c.tan}"/>
<path data-p="lidLine${side}" fill="none" ${outlineAttrs(1.7)} ${HIDDEN} d=""/></g>
<ellipse data-p="rim${side}" cx="${x}" cy="66" rx="8.2" ry="8.1" fill="none" ${outlineAttrs(1.9)}/>`;
  // Three drawings of the eye lie on top of each other, with only the open one visible at first.
  // The shut line bows downwards, the joyful one upwards.
  return part(
    `eye${side}`,
    `${part(`open${side}`, shown)}
<path data-p="shut${side}" d="M${x - 8.2} 66.5Q${x} 73.5 ${x + 8.2} 66.5" fill="none" ${outlineAttrs(2.5)} ${HIDDEN}/>
<path data-p="joy${side}" d="M${x - 8.2} 69.5Q${x} 57.5 ${x + 8.2} 69.5" fill="none" ${outlineAttrs(2.7)} ${HIDDEN}/>`,
  );
}

/**
 * Mirrors three offsets about the middle line x = 100: 10.5 becomes 89.5 and 110.5, which makes
 * six dots.
 */
const WHISKERS = [-1, 1]
  .flatMap((side) =>
    [
      [10.5, 87],
      [14, 89.8],
      [10.8, 91.5],
    ].map(([x = 0, y = 0]) => `<circle cx="${100 + side * x}" cy="${y}" r=".85" fill="${c.whiteD}"/>`),
  )
  .join('');

/**
 * The nose comes last so that it covers the top of the line down to the mouth. The inner tongue is
 * clipped to the mouth's shape, unlike the one hanging out, which is a separate piece.
 */
const FACE = `<path data-p="blaze" d="M100 41C96.5 48 96 58 93.5 68C92 74 91 78 90 82L110 82C109 78 108 74 106.5 68C104 58 103.5 48 100 41Z" fill="${c.white}"/>
<path data-p="muzzle" d="M78.5 88.5C78.5 79 90 74.5 100 74.5C110 74.5 121.5 79 121.5 88.5C121.5 97 111 102.6 100 102.6C89 102.6 78.5 97 78.5 88.5Z" fill="${c.white}"/>
<path d="M85 97.5Q100 104.5 115 97.5" fill="none" stroke="${c.whiteD}" stroke-width="1.6" stroke-linecap="round"/>
${WHISKERS}
<g fill="#e8796a" opacity=".28"><ellipse cx="78" cy="80" rx="5.5" ry="3.6"/><ellipse cx="122" cy="80" rx="5.5" ry="3.6"/></g>
<ellipse data-p="browL" cx="87" cy="52" rx="5.2" ry="2.2" fill="${c.pip}"/>
<ellipse data-p="browR" cx="113" cy="52" rx="5.2" ry="2.2" fill="${c.pip}"/>
${eye('L', 88)}${eye('R', 112)}
<path data-p="mopen" d="" fill="${c.mouth}" ${outlineAttrs(1.9)} ${HIDDEN}/>
<g clip-path="url(#scout@-mouth)"><ellipse data-p="tongueIn" cx="100" cy="100" rx="6.5" ry="3" fill="${c.tongue}" ${HIDDEN}/></g>
<path data-p="mline" d="" fill="none" ${outlineAttrs(2)}/>
<path d="M100 86V93" fill="none" ${outlineAttrs(1.8)}/>
<g data-p="nose"><path d="M92.8 79.2C92.8 75.6 96 74.8 100 74.8C104 74.8 107.2 75.6 107.2 79.2C107.2 83.6 103 87 100 87C97 87 92.8 83.6 92.8 79.2Z" fill="${c.nose}" ${outlineAttrs(1.4)}/><ellipse cx="97.6" cy="77.6" rx="2.7" ry="1.3" fill="#fff" opacity=".6" transform="rotate(-12 97.6 77.6)"/></g>`;

const TONGUE = `<g data-p="tongueOut" ${HIDDEN}><path data-p="tongueP" d="" fill="${c.tongue}" ${outlineAttrs(1.8)}/><path data-p="tongueL" d="" fill="none" stroke="${c.tongueD}" stroke-width="1.3" stroke-linecap="round"/></g>`;

/**
 * Drawn once for the left side; the head reuses it for the right.
 */
const EAR = `<path d="M81 42.5C73 36.5 63.5 41 59 53C54 66 50.5 83 56.5 92.5C61 99.5 69.5 96 72 87C74 79 73 72 76.5 62C78.5 55.5 84 49 81 42.5Z" fill="${c.ear}" ${outlineAttrs()}/>
<path d="M58.5 84C60 91 66 92 69 85" fill="none" stroke="${c.earD}" stroke-width="2" stroke-linecap="round"/>
<path d="M65 50C61.5 56 59.8 62 58.8 68" fill="none" stroke="${c.earL}" stroke-width="2.2" stroke-linecap="round"/>`;

function head(): string {
  const skull = skullPath(0, 0, 0);
  // The skull's outline comes after the face to cover its edges, and the hanging tongue after the
  // outline to pass over it. The right ear sits in a group that maps x to 200 - x, so 81 becomes
  // 119, and a movement given to `earR` is mirrored as well. `headL` stays empty for props worn on
  // the head.
  return part(
    'head',
    `<path data-p="skull" d="${skull}" fill="url(#scout@-crown)"/>
${part('face', FACE)}
<path data-p="skullO" d="${skull}" fill="none" ${outlineAttrs()}/>
${part('faceF', TONGUE)}
${part('earL', EAR)}
<g transform="translate(200 0) scale(-1 1)">${part('earR', EAR)}</g>
${part('headL')}`,
  );
}

/** One hind leg; each frame gives its parts their shapes. */
export function hindLegGroup(side: Side, far: boolean): string {
  // The far leg gets duller colours and a fainter highlight, which sets it back from the near one.
  const [coat, paw] = far ? ['#cf9055', '#ebe2d4'] : [c.tan, c.white];
  const name = `leg${side}`;
  // The suffixes are those that `drawHindLeg` looks up. The calf has no outline and covers part of
  // the lower leg's line, so the two join without a seam; the thigh then goes over both.
  return part(
    name,
    `<path data-p="${name}Low" d="" fill="${coat}" ${outlineAttrs()}/>
<ellipse data-p="${name}Gas" fill="${coat}"/>
<ellipse data-p="${name}Th" fill="${coat}" ${outlineAttrs()}/>
<path data-p="${name}Hi" d="" fill="none" stroke="${c.tanL}" stroke-width="2.4" stroke-linecap="round" stroke-linejoin="round" opacity="${far ? 0.35 : 0.9}"/>
<ellipse data-p="${name}Paw" fill="${paw}" ${outlineAttrs()}/>
<path data-p="${name}Toes" d="" fill="none" ${outlineAttrs(1.6)}/>`,
  );
}

function arm(side: Side): string {
  const name = `arm${side}`;
  const fill = side === 'L' ? '#faf4e9' : c.white;
  // The outer two pads sit higher, at 1.4, than the inner two at 4.2, which forms an arc.
  const beans = [-5.4, -1.9, 1.9, 5.4]
    .map((x) => `<ellipse cx="${x}" cy="${Math.abs(x) > 3 ? 1.4 : 4.2}" rx="1.5" ry="1.9"/>`)
    .join('');
  // Fill and outline are separate paths because the outline leaves the shoulder open. The paw is
  // drawn around (0, 0) and needs a transform to reach the arm's end.
  return part(
    name,
    `<path data-p="${name}F" d="" fill="${fill}"/>
<path data-p="${name}S" d="" fill="none" stroke="${c.whiteD}" stroke-width="1.8" stroke-linecap="round"/>
<path data-p="${name}O" d="" fill="none" ${outlineAttrs()}/>
<g data-p="paw${side}"><path d="M-7 -5.5C-10.2 -3 -10.2 3.5 -7.6 6C-4 8.8 4 8.8 7.6 6C10.2 3.5 10.2 -3 7 -5.5C4 -7.5 -4 -7.5 -7 -5.5Z" fill="${fill}" ${outlineAttrs()}/>
<path data-p="toes${side}" d="M-3 3.2V7M3 3.2V7" fill="none" ${outlineAttrs(1.6)}/>
<g data-p="pads${side}" fill="${c.pad}" ${HIDDEN}><path d="M-3.6 -1.6C-3.6 -5 3.6 -5 3.6 -1.6C3.6 .6 -3.6 .6 -3.6 -1.6Z"/>${beans}</g></g>`,
  );
}

const line = (name: string, colour: string, width: number) =>
  `<path data-p="${name}" d="" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;

/** The whole figure. `uid` tells its definitions from those of another one in the page. */
export function buildScoutSvg(uid: number): string {
  // Held things have a layer on either side of the arms, `heldB` before them and `heldF` after, so
  // an item can pass behind or in front of the paws.
  const front = [
    part('slotFront', hindLegGroup('R', false)),
    part('handL'),
    part('handR'),
    part('heldB'),
    arm('L'),
    arm('R'),
    TAG,
    part('heldF'),
    part('handLF'),
    part('handRF'),
  ];
  const body = [part('slotBack', hindLegGroup('L', true)), BODY, COLLAR, head(), ...front];
  // The wide line under the two narrower ones leaves (13.6 - 9) / 2 = 2.3 units of outline on each
  // side.
  const tail = line('tailO', outlineColour, 13.6) + line('tailF', c.black, 9) + line('tailT', c.white, 9);
  const layers = [
    part('mat', RUG),
    `<ellipse data-p="shadow" cx="102" cy="178.5" rx="46" ry="7.5" fill="#1d120c" opacity=".25"/>`,
    part('back'),
    part('root', part('tail', tail) + part('body', body.join(''))),
    part('front'),
    part('fx'),
  ];
  // Must run on the joined string, so that every reference in the art gets the uid and two figures
  // in one page do not share clips or gradients.
  return (definitions(uid) + layers.join('')).replaceAll('#scout@-', `#scout${uid}-`);
}
