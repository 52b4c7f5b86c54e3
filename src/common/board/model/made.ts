/** Records and lists that were made here. They never change, so they are in order for good. */
const made = new WeakSet<object>();

/** Marks a record or list whose contents are all in order, so that nobody looks through them again. */
export function asMade<Made extends object>(record: Made): Made {
  made.add(record);
  return record;
}

/** `make` for what comes from outside. What it made itself comes back as it is, at no cost and the same object. */
export function makeOnce<Raw extends object, Made extends object>(make: (raw: Raw) => Made): (raw: Raw) => Made {
  return (raw) => {
    if (made.has(raw)) return raw as unknown as Made;
    return asMade(make(raw));
  };
}
