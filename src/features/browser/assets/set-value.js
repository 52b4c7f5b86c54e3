/**
 * Called on a form field. Sets those in which a user picks a value, and tells the page as a user's choice would. Answers
 * false for a field that is typed into.
 */
export default function setValue(value) {
  const EXAMPLES = {
    date: '2026-03-05',
    time: '14:30',
    'datetime-local': '2026-03-05T14:30',
    month: '2026-03',
    week: '2026-W10',
    color: '#3366ff',
    range: `a number from ${this.min || 0} to ${this.max || 100}`,
  };
  /** What to use for those that take no text at all. */
  const ACTIONS = {
    'select-one': 'select',
    'select-multiple': 'select',
    checkbox: 'check',
    radio: 'check',
    file: 'upload',
  };
  const isField = ['input', 'textarea', 'select'].includes(this.localName);
  if (isField && Object.hasOwn(ACTIONS, this.type)) {
    throw new Error(`nothing can be typed into this ${this.type} field; use the action "${ACTIONS[this.type]}"`);
  }
  if (isField && (this.disabled || this.readOnly)) throw new Error('the field is read-only or disabled');
  if (this.type === 'number' && isField && Number.isNaN(Number(value))) {
    throw new Error(`the number field does not take ${JSON.stringify(value)}; it takes a plain number such as 12.5`);
  }
  if (this.localName !== 'input' || !Object.hasOwn(EXAMPLES, this.type)) return false;

  const before = this.value;
  // Frameworks that follow a field by a property of its own only notice a change that passes them by.
  const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value');
  set.call(this, value);
  const taken = this.type === 'range' ? Number(this.value) === Number(value) : this.value !== '' || value === '';
  if (!taken || (this.type === 'color' && value !== '' && this.value.toLowerCase() !== value.toLowerCase())) {
    set.call(this, before);
    throw new Error(`the ${this.type} field does not take ${JSON.stringify(value)}; it takes ${EXAMPLES[this.type]}`);
  }
  this.focus();
  if (this.value !== before) {
    for (const type of ['input', 'change']) this.dispatchEvent(new Event(type, { bubbles: true }));
  }
  return true;
}
