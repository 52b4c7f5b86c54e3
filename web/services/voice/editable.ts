const TEXT_INPUT_TYPES = ['text', 'search', 'url', 'tel', 'email'];

/** Whether the user can write running text into an element. It may belong to a frame, so its tag is what counts. */
export function isEditableElement(element: Element | null | undefined): boolean {
  if (!element) return false;
  const { tagName, disabled, readOnly, type, isContentEditable } = element as HTMLInputElement;
  if (tagName !== 'TEXTAREA' && tagName !== 'INPUT') return isContentEditable;
  return !disabled && !readOnly && (tagName === 'TEXTAREA' || TEXT_INPUT_TYPES.includes(type));
}
