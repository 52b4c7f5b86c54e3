/*
 * Checks how loose records become entries and how the official elements inside them are read,
 * written back and printed. Entries pass through `normalizeEntry`, which hands its input to
 * `parseOfficialDoc`; the later tests call the official-document functions directly.
 */
import { expect, test } from 'vitest';
import { normalizeEntry } from './entry.ts';
import {
  formatHalvornWrittenAt,
  formatWrittenAt,
  officialToFrontmatter,
  parseOfficialDoc,
  resolveOfficial,
  secrecyLine,
} from './official-doc.ts';

test('an entry is made of whatever comes, with defaults for what does not fit', () => {
  const entry = normalizeEntry({
    title: 7,
    tags: [' ', 'a', ' a '],
    links: ['k_1', { to: '' }, { to: 'k_2', rel: '', note: '' }],
    pinned: 'true',
    modality: 'smell',
    previewStyle: 'fancy',
    密级: '秘密',
    stray: 1,
  });
  // Tags are trimmed before duplicates go, so `' a '` and `'a'` become one. The strict comparison
  // also fails on a member set to undefined, so the rejected preview style must leave no key
  // behind.
  expect(entry).toStrictEqual({
    ...normalizeEntry(),
    title: '7',
    tags: ['a'],
    links: [
      { to: 'k_1', rel: 'related' },
      { to: 'k_2', rel: 'related' },
    ],
    official: { secrecy: '秘密' },
  });
  expect(entry).toMatchObject({ modality: 'text', pinned: false });
});

test.each([
  [{ official: { docNo: 'nested' }, 发文字号: 'top' }, { docNumber: 'nested' }],
  [
    { 主送: ['甲', ' ', '乙'], 份号: 12 },
    { recipients: '甲、乙', copies: '000012' },
  ],
  [{ 附件: ['a.pdf'] }, {}],
  [{ 附件: '见附表' }, { attachmentNote: '见附表' }],
  [{ 附件: '见附表', 附件说明: '说明' }, { attachmentNote: '说明' }],
])('%j holds the official elements %j, which read back from front matter', (meta, official) => {
  // A list under `附件` yields nothing, while a sentence there serves only when `附件说明` is absent.
  expect(parseOfficialDoc(meta)).toEqual(official);
  expect(parseOfficialDoc(officialToFrontmatter(official))).toEqual(official);
});

test('official elements are printed in their standard form', () => {
  expect(['2026-09-07T10:00', '2026年9月7日', 'soon'].map(formatWrittenAt)).toEqual([
    '2026年9月7日',
    '2026年9月7日',
    'soon',
  ]);
  expect(formatHalvornWrittenAt('2022.01.28')).toBe('2022年1月28日\u3000\u3000\u3000\u3000');
  expect(secrecyLine({ secrecy: '秘密', secrecyTerm: '10年' })).toBe('秘密★10年');
  // The copy number is padded to six digits, and an unset element comes back as empty text.
  expect(resolveOfficial({ copies: '1' }, ' 市政府 ')).toMatchObject({ issuer: '市政府', copies: '000001', cc: '' });
});
