/** The first `max` characters and an ellipsis, when the text is longer; white space stays as it is. */
export function clip(text: string | null | undefined, max = 1000): string {
  const whole = text ?? '';
  return whole.length > max ? `${whole.slice(0, max)}…` : whole;
}

/** The text on one line, clipped to `max` characters. */
export function preview(text: string | null | undefined, max = 240): string {
  return clip(text?.replace(/\s+/g, ' ').trim(), max);
}
