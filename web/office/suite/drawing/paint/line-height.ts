export interface LineMetrics {
  /** The height of a line in multiples of the font's size: what a document means by single spacing. */
  line: number;
  /** How much of it the letters take, from the highest to the lowest. */
  letters: number;
}

const metrics = new Map<string, LineMetrics>();

export function lineMetrics(fontFamily: string): LineMetrics {
  const known = metrics.get(fontFamily);
  if (known) return known;
  const [line, letters] = [document.createElement('div'), document.createElement('span')];
  line.style.cssText = 'position:absolute;visibility:hidden;left:0;top:0;white-space:pre';
  line.style.font = `100px/normal ${fontFamily}`;
  letters.textContent = 'x';
  line.append(letters);
  document.body.append(line);
  const heightOf = (element: Element) => element.getBoundingClientRect().height / 100 || 1.2;
  const measured = { line: heightOf(line), letters: heightOf(letters) };
  line.remove();
  metrics.set(fontFamily, measured);
  return measured;
}

/** A font that arrives late takes the place of the one that was measured. */
export function forgetLines(): void {
  metrics.clear();
}
