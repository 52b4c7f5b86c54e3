/*
 * Checks how the content blocks of a tool's answer become one text, and which images are kept
 * beside it.
 */
import { expect, test } from 'vitest';
import { flattenMcpContent, MAX_INLINE_MEDIA_CHARS } from './flatten.ts';

const resource = (fields: object) => ({ type: 'resource', resource: fields });

// Every case also carries structuredContent, which shows only in the last, where there are no
// blocks. Blocks without text and null leave no line. 2000 base64 characters stand for 1500 bytes,
// told as ~1KB.
test.each<[string, unknown[]]>([
  ['a\n\n7', [{ type: 'text', text: 'a' }, { type: 'text' }, null, 7]],
  ['[audio application/octet-stream, ~1KB omitted]', [{ type: 'audio', data: 'A'.repeat(2000) }]],
  ['[resource u]\nwords\nalone', [resource({ uri: 'u', text: 'words' }), resource({ text: 'alone' })]],
  ['[binary application/pdf, ~0KB omitted]', [resource({ blob: 'AA', mimeType: 'application/pdf' })]],
  ['[resource u] {"uri":"u"}', [resource({ uri: 'u' })]],
  ['[resource_link] n — u (m: d)', [{ type: 'resource_link', name: 'n', uri: 'u', mimeType: 'm', description: 'd' }]],
  ['[resource_link] resource\n{"type":"new"}', [{ type: 'resource_link' }, { type: 'new' }]],
  ['{"n":1}', []],
])('blocks become %j', (text, content) => {
  expect(flattenMcpContent({ content, structuredContent: { n: 1 } })).toEqual({ content: text, media: [] });
});

test('an image is kept up to the limit, and never as text', () => {
  const image = (length: number) => ({ type: 'image', data: 'A'.repeat(length) });
  // One image exactly at the limit and one a single character over it. Neither names a type, so
  // both are told as image/png.
  const { content, media } = flattenMcpContent({ content: [0, 1].map((more) => image(MAX_INLINE_MEDIA_CHARS + more)) });
  expect(content).toBe('[image image/png]\n[image image/png, ~3840KB omitted: exceeds inline limit]');
  expect(media.map(({ data }) => data.length)).toEqual([MAX_INLINE_MEDIA_CHARS]);
});
