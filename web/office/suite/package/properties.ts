import { clarkNameOf, type Markup, mergeBag } from './merge.ts';
import { parse } from './source-text.ts';
import { raw, serialize } from './standalone.ts';

/** File properties are updated one by one, so that those which nobody changed stay as they were written. */

const differ = (one: unknown, other: unknown): boolean => JSON.stringify(one ?? null) !== JSON.stringify(other ?? null);

export type PropertyModel = Readonly<Record<string, unknown>>;

/** Takes from `newText` what differs between the two models. `fields` maps a model's fields to element names. */
export function properties(
  oldText: string,
  newText: string,
  oldModel: PropertyModel,
  newModel: PropertyModel,
  fields: Readonly<Record<string, string>>,
): string {
  const [old, fresh] = [parse(oldText).children, parse(newText).children];
  const bag = new Map<string, Markup>();
  for (const [field, localName] of Object.entries(fields)) {
    if (!differ(oldModel[field], newModel[field])) continue;
    const written = fresh.find((child) => child.localName === localName);
    const known = old.find((child) => child.localName === localName) ?? written;
    if (known) bag.set(clarkNameOf(known), written ? raw(written) : []);
  }
  return mergeBag(oldText, bag);
}

/** The same for the properties that users name. `model` is what is saved, `readModel` what was read. */
export function customProperties(
  oldText: string,
  newText: string,
  model: PropertyModel = {},
  readModel: PropertyModel = {},
): string {
  const [old, fresh] = [parse(oldText).children, parse(newText).children];
  const written = new Map(fresh.map((child) => [child.getAttribute('name') ?? '', child]));
  const valueOf = (values: PropertyModel, name: string) => (Object.hasOwn(values, name) ? values[name] : undefined);
  const bag = new Map<string, Markup>();
  let highest = 1;
  for (const child of old) highest = Math.max(highest, Number(child.getAttribute('pid')) || 0);
  for (const child of old) {
    const name = child.getAttribute('name') ?? '';
    const replacement = written.get(name);
    if (!Object.hasOwn(model, name)) {
      bag.set(name, []);
    } else if (replacement && differ(valueOf(model, name), valueOf(readModel, name))) {
      replacement.setAttribute('pid', child.getAttribute('pid') ?? ++highest);
      bag.set(name, serialize(replacement));
    }
  }
  const known = new Set(old.map((child) => child.getAttribute('name') ?? ''));
  for (const [name, child] of written) {
    if (known.has(name)) continue;
    child.setAttribute('pid', ++highest);
    bag.set(name, serialize(child));
  }
  return mergeBag(oldText, bag, (child) => child.getAttribute('name') ?? '');
}
