// @vitest-environment happy-dom
import { readdirSync } from 'node:fs';
import { expect, test } from 'vitest';
import { store } from '../store.ts';
import { appDisplayTitle, appTitleById } from '../titles.ts';
import { MESSAGES, t } from './translate.ts';

test('both languages have the same keys with the same placeholders', () => {
  // Sorted, because languages order their words differently: `{count}` before `{name}` equals the
  // reverse. A placeholder used twice is listed twice.
  const placeholders = (messages: Readonly<Record<string, string>>) =>
    Object.fromEntries(Object.entries(messages).map(([key, text]) => [key, text.match(/\{\w+\}/g)?.sort()]));
  expect(placeholders(MESSAGES['zh-CN'])).toEqual(placeholders(MESSAGES.en));
});

test('no area overrides a key of another', async () => {
  // Read from the directory, so a new area is covered without being listed here.
  const names = readdirSync(`${import.meta.dirname}/en`).map((file) => file.replace('.ts', ''));
  const areas: { default: object }[] = await Promise.all(names.map((name) => import(`./en/${name}.ts`)));
  const keys = areas.flatMap((area) => Object.keys(area.default));
  // `indexOf` finds the first position, so what remains is a repeated key, whose later text would
  // silently win when the areas are spread together.
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([]);
});

test('values go in literally, and an unknown key is its own text', () => {
  expect(t('appReloaded', { title: 'a $& b' })).toContain('“a $& b”');
  // Ordinary objects inherit `constructor`, so a lookup that did not insist on own keys would find
  // a function.
  expect(appTitleById('constructor')).toBe('constructor');
});

test('"auto" follows the browser, whatever language the store holds', () => {
  const app = { title: '笔记', titleEn: 'Notes' };
  // The two settings disagree on purpose: `auto` has to win over the stored Chinese.
  Object.assign(store, { language: 'zh-CN', languageConfigured: 'auto' });
  expect([t('error'), appDisplayTitle(app)]).toEqual(['Error', 'Notes']);
  store.languageConfigured = 'zh-CN';
  // The last app has no Chinese title, so its English one is shown.
  expect([t('error'), appDisplayTitle(app), appDisplayTitle({ titleEn: 'Notes' })]).toEqual([
    '出错了',
    '笔记',
    'Notes',
  ]);
});
