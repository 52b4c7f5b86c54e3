/** Shapes by the number that they have in RTF files, and by their name elsewhere. Of two names, the first is written. */
export const SHAPE_TYPES: readonly (readonly [number: number, geom: string])[] = [
  [1, 'rect'],
  [2, 'roundRect'],
  [3, 'ellipse'],
  [4, 'diamond'],
  [5, 'triangle'],
  [6, 'rtTriangle'],
  [7, 'parallelogram'],
  [8, 'trapezoid'],
  [9, 'hexagon'],
  [10, 'octagon'],
  [11, 'plus'],
  [12, 'star5'],
  [13, 'rightArrow'],
  [15, 'homePlate'],
  [16, 'cube'],
  [20, 'line'],
  [22, 'can'],
  [23, 'donut'],
  [55, 'chevron'],
  [56, 'pentagon'],
  [61, 'wedgeRectCallout'],
  [62, 'wedgeRoundRectCallout'],
  [63, 'wedgeEllipseCallout'],
  [66, 'leftArrow'],
  [67, 'downArrow'],
  [68, 'upArrow'],
  [69, 'leftRightArrow'],
  [70, 'upDownArrow'],
  [74, 'heart'],
  [96, 'smileyFace'],
  [183, 'sun'],
  [184, 'moon'],
  [202, 'rect'],
];

/** What a shape is placed by and aligned to, across and down, by the numbers that RTF files have for it. */
export const RELATIVE = { h: ['margin', 'page', 'column'], v: ['margin', 'page', 'paragraph'] } as const;
export const ALIGNED = {
  h: ['', 'left', 'center', 'right', 'inside', 'outside'],
  v: ['', 'top', 'center', 'bottom', 'inside', 'outside'],
} as const;
