/**
 * Draws the small icons that stand beside values, as shapes rather than images, so they stay sharp
 * at any size. Small builders take colours, points or a share and return functions that draw on a
 * context in a square of 16 units. A table built once on loading lists these functions by set, and
 * paintIcon picks one by set and index, then moves and scales the context to the wanted place. It
 * also saves and restores the context, so a drawing may leave colours, rotation or a clip behind.
 */
const [GREEN, YELLOW, RED, GRAY, BLACK, PINK, BLUE] = [
  '#3F9E5A',
  '#E8B03A',
  '#D4483B',
  '#8A8F98',
  '#3B3F46',
  '#E9A59E',
  '#3F78C4',
];

/**
 * Expects a context already moved and scaled to the square, and may change its state without
 * putting it back.
 */
type Draw = (context: CanvasRenderingContext2D) => void;

/** All icons are drawn in a square of 16. */
const polygon =
  (color: string, ...points: number[]): Draw =>
  (context) => {
    context.fillStyle = color;
    context.beginPath();
    // Points come as a flat list of x and y in turn. On an empty path the first lineTo only sets
    // the starting point, and filling closes the shape.
    for (let i = 0; i < points.length; i += 2) context.lineTo(points[i] ?? 0, points[i + 1] ?? 0);
    context.fill();
  };

/**
 * The usual radius of 7 leaves a margin of one unit around the circle.
 */
const circle =
  (color: string, radius = 7): Draw =>
  (context) => {
    context.fillStyle = color;
    context.beginPath();
    context.arc(8, 8, radius, 0, 2 * Math.PI);
    context.fill();
  };

/**
 * Later drawings cover earlier ones. They share one context without a restore in between, so a
 * drawing that clips or rotates would affect those after it.
 */
const both =
  (...drawings: Draw[]): Draw =>
  (context) =>
    drawings.forEach((draw) => draw(context));

/**
 * Takes several lines, with a path for each, so that separate strokes are not joined.
 */
const strokes =
  (color: string, width: number, ...lines: number[][]): Draw =>
  (context) => {
    context.strokeStyle = color;
    context.lineWidth = width;
    context.lineCap = 'round';
    for (const line of lines) {
      context.beginPath();
      for (let i = 0; i < line.length; i += 2) context.lineTo(line[i] ?? 0, line[i + 1] ?? 0);
      context.stroke();
    }
  };

/** An arrow that points up, turned clockwise. */
const arrow =
  (color: string, degrees: number): Draw =>
  (context) => {
    // Turns about the middle of the square instead of its corner. As y runs downwards, 90 degrees
    // point right and 180 down.
    context.translate(8, 8);
    context.rotate((degrees * Math.PI) / 180);
    context.translate(-8, -8);
    polygon(color, 8, 1, 14, 8, 10.5, 8, 10.5, 15, 5.5, 15, 5.5, 8, 2, 8)(context);
  };

/**
 * The pole comes first, so the cloth covers its edge.
 */
const flag = (color: string): Draw => both(strokes(BLACK, 1.2, [3.5, 2, 3.5, 15]), polygon(color, 4, 2, 14, 5.5, 4, 9));
/**
 * A single line, unlike the lists of lines below, and therefore handed to strokes without
 * spreading.
 */
const TICK = [4.5, 8.5, 7, 11, 11.5, 5.5];
const CROSS = [
  [5, 5, 11, 11],
  [11, 5, 5, 11],
];
const BANG = [
  [8, 4, 8, 9],
  [8, 12, 8, 12],
];
const star =
  (share: number): Draw =>
  (context) => {
    // Ten corners, 36 degrees apart from the top onwards, lie in turn at 7.5 and 3 units from the
    // middle, which makes five points.
    const points = Array.from({ length: 10 }, (_, i) => {
      const [angle, radius] = [(i * Math.PI) / 5 - Math.PI / 2, i % 2 ? 3 : 7.5];
      return [8 + radius * Math.cos(angle), 8 + radius * Math.sin(angle)];
    }).flat();
    polygon('#D5D8DD', ...points)(context);
    context.beginPath();
    // The grey star is covered by a yellow one that shows only in the left part: a share of 0.5
    // cuts at x = 8, and 0 leaves the star grey.
    context.rect(0, 0, 16 * share, 16);
    context.clip();
    polygon(YELLOW, ...points)(context);
  };

const bars =
  (count: number, color = BLUE): Draw =>
  (context) => {
    for (let i = 0; i < 4; i++) {
      context.fillStyle = i < count ? color : '#D5D8DD';
      // Height and top change together, so the bars stand on one line: the first goes from 11 to
      // 15, the last from 2 to 15.
      context.fillRect(1 + i * 3.7, 11 - i * 3, 3, 4 + i * 3);
    }
  };

const quarter =
  (share: number): Draw =>
  (context) => {
    circle('#FFFFFF')(context);
    context.fillStyle = BLACK;
    context.beginPath();
    context.moveTo(8, 8);
    // Begins at the top and goes clockwise, so 0.25 fills the upper right quarter. A share of 0
    // leaves the disc white.
    context.arc(8, 8, 7, -Math.PI / 2, -Math.PI / 2 + 2 * Math.PI * share);
    context.fill();
    context.strokeStyle = BLACK;
    context.lineWidth = 1;
    // The outline is drawn after the filling, so its inner half is not covered.
    context.beginPath();
    context.arc(8, 8, 7, 0, 2 * Math.PI);
    context.stroke();
  };

const boxes =
  (count: number): Draw =>
  (context) => {
    for (let i = 0; i < 4; i++) {
      context.fillStyle = i < count ? BLUE : '#D5D8DD';
      // The lower two boxes are filled before the upper two, from left to right.
      context.fillRect(i % 2 ? 8.5 : 1.5, i < 2 ? 8.5 : 1.5, 6, 6);
    }
  };

/**
 * In degrees, from the lowest value, pointing down, to the highest, pointing up. With four arrows
 * the middle ones slant and none is level.
 */
const TURNS = { 3: [180, 90, 0], 4: [180, 135, 45, 0], 5: [180, 135, 90, 45, 0] };
const arrows = (count: 3 | 4 | 5, gray = false): Draw[] => {
  // The colours run parallel to the turns, so both lists need the same length for a count.
  const colors = { 3: [RED, YELLOW, GREEN], 4: [RED, YELLOW, YELLOW, GREEN], 5: [RED, YELLOW, YELLOW, YELLOW, GREEN] }[
    count
  ];
  return TURNS[count].map((turn, i) => arrow(gray ? GRAY : (colors[i] ?? GRAY), turn));
};

/** By the file format's names, the icon of the lowest values first. */
const SETS: Readonly<Record<string, readonly Draw[]>> = {
  '3Arrows': arrows(3),
  '3ArrowsGray': arrows(3, true),
  '4Arrows': arrows(4),
  '4ArrowsGray': arrows(4, true),
  '5Arrows': arrows(5),
  '5ArrowsGray': arrows(5, true),
  '3Flags': [flag(RED), flag(YELLOW), flag(GREEN)],
  '3TrafficLights1': [circle(RED), circle(YELLOW), circle(GREEN)],
  '3TrafficLights2': [RED, YELLOW, GREEN].map((color) =>
    both(polygon(BLACK, 0.5, 0.5, 15.5, 0.5, 15.5, 15.5, 0.5, 15.5), circle(color, 6)),
  ),
  '4TrafficLights': [circle(BLACK), circle(RED), circle(YELLOW), circle(GREEN)],
  '4RedToBlack': [circle(BLACK), circle(GRAY), circle(PINK), circle(RED)],
  '3Signs': [polygon(RED, 8, 1, 15, 8, 8, 15, 1, 8), polygon(YELLOW, 8, 1.5, 15, 14.5, 1, 14.5), circle(GREEN)],
  '3Symbols': [
    both(circle(RED), strokes('#FFFFFF', 1.8, ...CROSS)),
    both(circle(YELLOW), strokes('#FFFFFF', 1.8, ...BANG)),
    both(circle(GREEN), strokes('#FFFFFF', 1.8, TICK)),
  ],
  '3Symbols2': [strokes(RED, 2.6, ...CROSS), strokes(YELLOW, 2.6, ...BANG), strokes(GREEN, 2.6, TICK)],
  '3Stars': [star(0), star(0.5), star(1)],
  '3Triangles': [
    polygon(RED, 1.5, 4, 14.5, 4, 8, 12.5),
    polygon(YELLOW, 1.5, 6, 14.5, 6, 14.5, 10, 1.5, 10),
    polygon(GREEN, 1.5, 12, 14.5, 12, 8, 3.5),
  ],
  '4Rating': [bars(1), bars(2), bars(3), bars(4)],
  '5Rating': [bars(0), bars(1), bars(2), bars(3), bars(4)],
  '5Quarters': [quarter(0), quarter(0.25), quarter(0.5), quarter(0.75), quarter(1)],
  '5Boxes': [boxes(0), boxes(1), boxes(2), boxes(3), boxes(4)],
};

export function paintIcon(
  context: CanvasRenderingContext2D,
  set: string,
  index: number,
  x: number,
  y: number,
  size: number,
): void {
  // An unknown set is drawn as plain traffic lights. An index beyond the set, such as 3 in a set
  // of three, draws nothing.
  const draw = (SETS[set] ?? SETS['3TrafficLights1'])?.[index];
  if (!draw) return;
  // Since the drawings do not clean up after themselves, the next icon or cell would inherit their
  // state without this pair of save and restore.
  context.save();
  context.translate(x, y);
  context.scale(size / 16, size / 16);
  draw(context);
  context.restore();
}
