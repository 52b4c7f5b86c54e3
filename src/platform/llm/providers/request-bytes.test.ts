/*
 * Compares jsonBytes with JSON.stringify on random values, together with a lone surrogate,
 * undefined members and a record prepared by encodeOnce.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { encodeOnce, jsonBytes } from './request-bytes.ts';

const long = (character: string) => character.repeat(500);

test('a request is the JSON that it would be in one piece, also when its texts were sent before', async () => {
  const text = fc.string({ unit: 'binary' });
  const data = fc.jsonValue({ stringUnit: 'binary' });
  await fc.assert(
    fc.property(data, text, (value, filler) => {
      const tool = encodeOnce({ type: 'object', properties: { filler } });
      const body = { value, left: undefined, list: [long(`"\n\ud800é${filler}`), undefined, tool, {}, []], tool };
      const json = JSON.stringify(body);
      expect(jsonBytes(body).toString()).toBe(json);
      // The second call takes the long text from the bytes that the first one kept.
      expect(jsonBytes(body).toString()).toBe(json);
    }),
  );
});
