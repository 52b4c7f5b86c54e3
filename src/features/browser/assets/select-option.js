/** Called on a select element. Chooses the option of that value, and tells the page as a user's choice would. */
export default function selectOption(value) {
  if (this.localName !== 'select') throw new Error('not a select');
  const options = [...this.options];
  if (!options.some((option) => option.value === value)) {
    const offered = options.slice(0, 50).map((option) => `${JSON.stringify(option.value)} (${option.label})`);
    throw new Error(`no option has the value ${JSON.stringify(value)}; the values are: ${offered.join(', ')}`);
  }
  this.value = value;
  for (const type of ['input', 'change']) this.dispatchEvent(new Event(type, { bubbles: true }));
}
