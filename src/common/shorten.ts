/** The first `max` characters and an ellipsis, when the text is longer; white space stays as it is. */
export function clip(text: string | null | undefined, max = 1000): string {
  const whole = text ?? '';
  return whole.length > max ? `${whole.slice(0, max)}…` : whole;
}

/** Each run of white space as one blank, and none at the ends. */
export function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

/** The text on one line, clipped to `max` characters. */
export function preview(text: string | null | undefined, max = 240): string {
  return clip(oneLine(text ?? ''), max);
}
