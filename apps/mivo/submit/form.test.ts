import { expect, test } from 'vitest';
import { draftFrom, enNameOf, type Form, formErrors, withDraft } from './form.ts';

test.each([
  ['note-pad', '记事本', '', 'Note Pad'],
  ['note-pad', '记事本', '记事本', 'Note Pad'],
  ['ppt-maker', 'PPT 助手', '', 'PPT Maker'],
  ['3d-viewer', '看图', '', '3D Viewer'],
  ['x', 'Notes', '', 'Notes'],
])('%s, called "%s" and "%s", is "%s" in English', (name, title, titleEn, expected) => {
  expect(enNameOf({ name, title, titleEn })).toBe(expected);
});

const form: Form = { nameZh: '甲', nameEn: 'A', id: 'a', version: '1.0.0', category: 'tools', changelog: 'New' };

test('a draft holds what was changed, and never an older version', () => {
  expect(draftFrom({ ...form, nameEn: 'B' }, form)).toEqual({ nameEn: 'B' });
  expect(withDraft(form, { version: '0.9.0', nameEn: 'B', other: 1 })).toEqual({ ...form, nameEn: 'B' });
  expect(withDraft(form, { version: '1.1.0' }).version).toBe('1.1.0');
});

test('a form tells what is missing', () => {
  expect(formErrors({ ...form, version: '1.0.0-beta.1' })).toEqual([]);
  const wrong = { nameZh: ' ', nameEn: '', id: 'My-App', version: '1.0', category: '', changelog: '' };
  expect(formErrors(wrong)).toHaveLength(6);
});
