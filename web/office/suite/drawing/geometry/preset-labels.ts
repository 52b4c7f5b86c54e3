/** English names where the shape's own does not read well. Their order is that of the galleries. */
const LABELS: Record<string, string> = {
  rect: 'Rectangle',
  roundRect: 'Rounded Rectangle',
  ellipse: 'Oval',
  triangle: 'Isosceles Triangle',
  rtTriangle: 'Right Triangle',
  pentagon: 'Regular Pentagon',
  plus: 'Cross',
  leftBracket: 'Left Bracket',
  bracketPair: 'Double Bracket',
  bracePair: 'Double Brace',
  noSmoking: '"No" Symbol',
  homePlate: 'Pentagon Arrow',
  uturnArrow: 'U-Turn Arrow',
  irregularSeal1: 'Explosion 1',
  irregularSeal2: 'Explosion 2',
  ribbon: 'Down Ribbon',
  ribbon2: 'Up Ribbon',
  ellipseRibbon: 'Curved Down Ribbon',
  ellipseRibbon2: 'Curved Up Ribbon',
  wedgeRectCallout: 'Rectangular Callout',
  wedgeRoundRectCallout: 'Rounded Rectangular Callout',
  wedgeEllipseCallout: 'Oval Callout',
  cloudCallout: 'Cloud Callout',
  mathMultiply: 'Multiply',
  mathDivide: 'Division',
  mathPlus: 'Plus',
  mathMinus: 'Minus',
  mathEqual: 'Equal',
  mathNotEqual: 'Not Equal',
  round1Rect: 'Round Single Corner Rectangle',
  round2SameRect: 'Round Same Side Corner Rectangle',
  round2DiagRect: 'Round Diagonal Corner Rectangle',
  snipRoundRect: 'Snip and Round Single Corner Rectangle',
  snip1Rect: 'Snip Single Corner Rectangle',
  snip2SameRect: 'Snip Same Side Corner Rectangle',
  snip2DiagRect: 'Snip Diagonal Corner Rectangle',
  straightConnector1: 'Straight Connector',
  lineInv: 'Inverse Line',
  gear6: 'Gear',
  gear9: 'Gear with Nine Teeth',
};

/** Words that say where a shape belongs stand after its name. */
const GROUPS: [prefix: RegExp, label: (rest: string) => string][] = [
  [/^flowChart/, (rest) => `Flowchart: ${rest}`],
  [/^actionButton/, (rest) => `Action Button: ${rest}`],
  [/^star(?=\d)/, (rest) => `${rest}-Point Star`],
];

/**
 * Splits only where a small letter meets a capital or a digit, so leftRightArrow becomes "Left
 * Right Arrow" and curvedConnector3 "Curved Connector 3". A run of capitals stays together, and an
 * empty name stays empty.
 */
const words = (name: string) =>
  name
    .replace(/([a-z])([A-Z\d])/g, '$1 $2')
    .replace(/^./, (first) => first.toUpperCase())
    .trim();

/**
 * Looks for a fixed label first, then for the first group whose prefix fits, and otherwise splits
 * the name itself. A fixed label therefore wins over a group.
 */
export function labelOf(name: string): string {
  const known = LABELS[name];
  if (known) return known;
  // The prefix is cut off before the rest is split: flowChartManualInput leaves ManualInput and
  // gives "Flowchart: Manual Input". The star prefix only looks ahead at its digit, so star5 keeps
  // the 5 for "5-Point Star".
  for (const [prefix, label] of GROUPS) if (prefix.test(name)) return label(words(name.replace(prefix, '')));
  return words(name);
}
