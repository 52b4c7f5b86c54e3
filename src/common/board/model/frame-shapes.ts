/** The shapes that have a frame, a fill and a text, in toolbar order, with the size at which each is placed. */
export const GEO_SHAPES = [
  { id: 'roundRect', w: 160, h: 100 },
  { id: 'ellipse', w: 160, h: 100 },
  { id: 'diamond', w: 150, h: 150 },
  { id: 'rectangle', w: 160, h: 100 },
  { id: 'circle', w: 130, h: 130 },
  { id: 'cylinder', w: 130, h: 150 },
  { id: 'chevron', w: 150, h: 130 },
  { id: 'parallelogram', w: 160, h: 100 },
  { id: 'trapezoid', w: 160, h: 110 },
  { id: 'bubble', w: 160, h: 140 },
  { id: 'bubbleRect', w: 160, h: 140 },
  { id: 'rightTriangle', w: 150, h: 130 },
  { id: 'triangle', w: 150, h: 130 },
  { id: 'star', w: 140, h: 140 },
  { id: 'hexagon', w: 150, h: 140 },
  { id: 'pentagon', w: 140, h: 140 },
  { id: 'octagon', w: 140, h: 140 },
  { id: 'arrowLeft', w: 160, h: 100 },
  { id: 'arrowRight', w: 160, h: 100 },
  { id: 'arrowBoth', w: 180, h: 100 },
  { id: 'cloud', w: 170, h: 120 },
  { id: 'braceLeft', w: 70, h: 150 },
  { id: 'braceRight', w: 70, h: 150 },
  { id: 'plus', w: 120, h: 120 },
] as const;

/**
 * Derived from the table, so a shape added there also extends this type and the ids that
 * `isFrameShape` accepts.
 */
export type GeoStamp = (typeof GEO_SHAPES)[number];

/**
 * Keyed by unknown so that a stored value of any type can be looked up without a cast.
 */
const BY_ID = new Map<unknown, GeoStamp>(GEO_SHAPES.map((stamp) => [stamp.id, stamp]));

/**
 * Frame shapes are the types that, beside 'text', have text fields read for them in a drawing.
 */
export const isFrameShape = (type: unknown): type is GeoStamp['id'] => BY_ID.has(type);

export const geoStamp = (id: string): GeoStamp | null => BY_ID.get(id) ?? null;

/**
 * Freehand strokes do not count, so they are given no route or heads.
 */
export const isLineType = (type: string): boolean => type === 'line' || type === 'arrow';
