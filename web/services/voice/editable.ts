const TEXT_INPUT_TYPES = ['text', 'search', 'url', 'tel', 'email'];

/** Whether the user can write running text into an element. It may belong to a frame, so its tag is what counts. */
export function isEditableElement(element: Element | null | undefined): boolean {
  if (!element) return false;
  const { tagName, disabled, readOnly, type, isContentEditable } = element as HTMLInputElement;
  if (tagName !== 'TEXTAREA' && tagName !== 'INPUT') return isContentEditable;
  return !disabled && !readOnly && (tagName === 'TEXTAREA' || TEXT_INPUT_TYPES.includes(type));
}

/** Whether the element is the target, holds it or lies in it. */
export function elementIsVoiceTarget(element: Node | null | undefined, target: Node | null | undefined): boolean {
  return !!element && !!target && (element.contains(target) || target.contains(element));
}

/** Writes at the caret of an editable element, in place of what is selected there. */
export function insertDictation(element: Element, text: string): void {
  if (!text) return;
  if (element.tagName === 'TEXTAREA' || element.tagName === 'INPUT') return insertIntoField(element as Field, text);
  (element as HTMLElement).focus();
  // The editing command is the only insertion that editors notice and that can be undone.
  if (!element.ownerDocument.execCommand('insertText', false, text)) element.append(text);
}

type Field = HTMLInputElement | HTMLTextAreaElement;

function insertIntoField(field: Field, text: string): void {
  const { selectionStart, selectionEnd } = field;
  // A field for an e-mail address keeps its selection to itself.
  if (selectionStart === null) field.value += text;
  else field.setRangeText(text, selectionStart, selectionEnd ?? selectionStart, 'end');
  field.dispatchEvent(new Event('input', { bubbles: true, composed: true }));
}
