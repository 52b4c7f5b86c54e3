/*
 * Two questions asked around saving: whether to keep unsaved changes, and under which name and
 * type to save. Both turn the index of the pressed button into an answer, so the order of the
 * buttons matters.
 */
import { h } from '../core/dom.ts';
import { t } from '../page/i18n.ts';
import { dialog } from './dialog.ts';
import { field } from './fields.ts';
import { msg } from './message.ts';

/** Asks what becomes of unsaved changes. True when the window may go on without them. */
export async function askToSave(name: string, save: () => Promise<boolean>): Promise<boolean> {
  const buttons = ['&Save', "Do&n't Save", 'Cancel'];
  const pressed = await msg(t('Do you want to save the changes to “{0}”?', name), { icon: 'question', buttons });
  // Save passes on what `save` resolves to, so a save that gives false holds the window back.
  // Index 1 gives true without saving; Cancel and null give false.
  return pressed === 0 ? save() : pressed === 1;
}

export type SaveTypeChoice = readonly [type: string, label: string];

/** Asks for a name and a type. Null when the user gives up. */
export async function askWhereToSave(
  types: readonly SaveTypeChoice[],
  now: { name: string; type: string },
): Promise<{ name: string; type: string } | null> {
  const name = h('input', { type: 'text', class: 'wide' });
  name.value = now.name;
  const type = h(
    'select',
    { class: 'wide' },
    types.map(([value, label]) => h('option', { value }, label)),
  );
  // A current type that is not on offer falls back to the first choice.
  type.value = types.some(([value]) => value === now.type) ? now.type : (types[0]?.[0] ?? '');
  const body = h('div', null, field('File &name:', name), field('Save as &type:', type));
  const buttons = [
    { label: '&Save', primary: true },
    { label: 'Cancel', cancel: true },
  ];
  const pressed = await dialog({ title: 'Save As', body, buttons, focus: name }).done;
  const chosen = name.value.trim();
  // A name of nothing but spaces is trimmed to '' and gives null, just as cancelling does.
  return pressed === 0 && chosen ? { name: chosen, type: type.value } : null;
}
