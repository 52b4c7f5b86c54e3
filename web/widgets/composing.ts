const COMPOSING_KEY_CODE = 229;

/** The key belongs to an input method. Safari reports the Enter that ends a composition only by its key code. */
export function isComposing(event: KeyboardEvent): boolean {
  return event.isComposing || event.keyCode === COMPOSING_KEY_CODE;
}
