/**
 * Called on a form field. Sets those in which a user picks a value, and tells the page as a user's choice would. Answers
 * false for a field that is typed into.
 */
export default function setValue(value) {
  // A snapshot shows the parts of a date, which the browser has put into the field.
  const { host } = this.getRootNode();
  const field = host?.localName === 'input' ? host : this;
  const EXAMPLES = {
    date: '2026-03-05',
    time: '14:30',
    'datetime-local': '2026-03-05T14:30',
    month: '2026-03',
    week: '2026-W10',
    color: '#3366ff',
    range: `a number from ${field.min || 0} to ${field.max || 100} in steps of ${field.step || 1}`,
  };
  /** What to use for those that take no text at all. */
  const ACTIONS = {
    'select-one': 'select',
    'select-multiple': 'select',
    checkbox: 'check',
    radio: 'check',
    file: 'upload',
  };
  const isField = ['input', 'textarea', 'select'].includes(field.localName);
  if (isField && Object.hasOwn(ACTIONS, field.type)) {
    throw new Error(`nothing can be typed into this ${field.type} field; use the action "${ACTIONS[field.type]}"`);
  }
  if (isField && (field.disabled || field.readOnly)) throw new Error('the field is read-only or disabled');
  if (isField && field.maxLength >= 0 && value.length > field.maxLength) {
    throw new Error(`the field takes at most ${field.maxLength} characters, not ${value.length}`);
  }
  if (field.type === 'number' && isField && Number.isNaN(Number(value))) {
    throw new Error(`the number field does not take ${JSON.stringify(value)}; it takes a plain number such as 12.5`);
  }
  if (field.localName !== 'input' || !Object.hasOwn(EXAMPLES, field.type)) return false;

  const before = field.value;
  // Frameworks that follow a field by a property of its own only notice a change that passes them by.
  const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value');
  set.call(field, value);
  const taken = field.type === 'range' ? Number(field.value) === Number(value) : field.value !== '' || value === '';
  if (!taken || (field.type === 'color' && value !== '' && field.value.toLowerCase() !== value.toLowerCase())) {
    set.call(field, before);
    throw new Error(`the ${field.type} field does not take ${JSON.stringify(value)}; it takes ${EXAMPLES[field.type]}`);
  }
  field.focus();
  if (field.value !== before) {
    for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
  }
  return true;
}
