/*
 * Checks the vector retriever with a loopback endpoint that stands in for a model, and then the
 * embedder that runs a program. The endpoint's vectors are plain topic counts, so scores can be
 * worked out by hand. `setUp` shares one directory between all retrievers it opens, which lets a
 * case change the model or the worker over the same stored data. Through the `endpoint` object a
 * case reads what was sent, makes requests fail, or acts while one is under way.
 */
import { json } from 'node:stream/consumers';
import { describe, expect, onTestFinished, test } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { sendJson, serve } from '../../../../test/support/loopback.ts';
import { asRecord, asTexts } from '../../../common/json.ts';
import { createDbBridge } from '../index/bridge.ts';
import { createCommandEmbedder, createHttpEmbedder } from './embedders.ts';
import { createVectorRetriever } from './vector.ts';

/**
 * One dimension for each topic, so vectors have five numbers: `ship ship dog` becomes [0, 1, 2, 0,
 * 0].
 */
const TOPICS = ['cat', 'dog', 'ship', 'moon', 'tree'];

/** A base whose embedding endpoint counts the topics in each text. */
async function setUp() {
  const endpoint = { texts: [] as string[], down: false, before: async () => {}, request: '' };
  const { url } = await serve(async (req, res) => {
    const input = asTexts(asRecord(await json(req)).input);
    // Runs after the texts have been received and before the answer, so an edit made here comes
    // too late for the request.
    await endpoint.before();
    if (endpoint.down) return sendJson(res, {}, 503);
    // Failed requests are not recorded, because the 503 returns earlier.
    endpoint.texts.push(...input);
    endpoint.request = [req.url, req.headers.authorization].join(' ');
    const data = input.map((text, index) => ({
      index,
      embedding: TOPICS.map((topic) => text.split(topic).length - 1),
    }));
    sendJson(res, { data });
  });
  const dir = tempDir();
  function open(model = 'small') {
    const db = createDbBridge();
    onTestFinished(db.close);
    const embedder = createHttpEmbedder({
      url: `${url}/v1/embeddings/`,
      model,
      apiKey: 'k',
      headers: { authorization: 'Own' },
    });
    return createVectorRetriever({ dir, db, embedder });
  }
  return { endpoint, open };
}

/**
 * One chunk for each heading, and each chunk names a single topic. The title is put in front of
 * every chunk but holds no topic, so it does not change the counts.
 */
const PETS = { id: 'pets', title: 'Pets', body: '# One\ncat\n# Two\ndog\n# Three\ntree' };

test('an edit embeds only its chunk, and the chunks after it are cited at their new place', async () => {
  const { endpoint, open } = await setUp();
  const retriever = open();
  await retriever.indexBatch([PETS, { id: 'sea', body: 'ship ship dog' }, { id: 'sky', title: 'moon' }]);
  // The chunk `Two` points exactly along `dog` and scores 1; `sea` gets 1/√5, about 0.45.
  expect(await retriever.search({ query: 'dog', topK: 2 })).toMatchObject([
    { id: 'pets', chunkIdx: 1, score: 1 },
    { id: 'sea' },
  ]);
  // The best pair of chunks decides, here `dog` against `ship ship dog`. `sky` shares no topic
  // with `pets` and is left out.
  expect(await retriever.similar({ id: 'pets' })).toEqual([{ id: 'sea', score: expect.closeTo(5 ** -0.5) }]);
  expect(endpoint.request).toBe('/v1/embeddings Own');

  // Emptied so that the check below sees only what is sent after the edit.
  endpoint.texts.length = 0;
  const body = '# One\na much longer cat\n# Two\ndog\n';
  expect(await retriever.index({ ...PETS, body })).toBe(1);
  const [hit] = await retriever.search({ query: 'dog', allow: new Set(['pets']) });
  // The second search for `dog` sends nothing either, so the vector of a repeated query is reused.
  expect(endpoint.texts).toEqual(['Pets\n# One\na much longer cat\n']);
  // The chunk starts at 24 now and not at 10, though its vector was kept.
  expect(body.slice(hit?.offset).slice(0, hit?.length)).toBe('# Two\ndog\n');
  expect(await retriever.remove('pets')).toBe(2);
});

test('after a change of model a rebuild embeds everything again, and only then', async () => {
  const { open } = await setUp();
  await open('small').reindex([PETS]);
  const large = open('large');
  // The three stored vectors belong to `http:small`. They are not compared with a query of the
  // other model, and count as stale until the rebuild.
  expect(await large.search({ query: 'cat' })).toEqual([]);
  expect(await large.stats()).toMatchObject({ chunks: 0, staleSegments: 3 });
  expect(await large.reindex([PETS])).toEqual({ entries: 1, chunks: 3, pending: 0, embedded: 3, failed: 0 });
  expect(await large.stats()).toMatchObject({ model: 'http:large', dims: 5, entries: 1, staleSegments: 0 });
  // With model and text unchanged, the stored vectors are used again.
  expect(await large.reindex([PETS])).toMatchObject({ chunks: 3, embedded: 0 });
  expect((await large.compact()).fileBytes).toBeGreaterThan(0);
});

test('the queue outlives a failure and its worker, and a vector of outdated text is not stored', async () => {
  const { endpoint, open } = await setUp();
  const first = open();
  await first.index(PETS);
  endpoint.down = true;
  // The failed chunks stay queued in the index file, where the second retriever finds them.
  expect(await first.flush()).toMatchObject({ done: 0, failed: 3 });

  endpoint.down = false;
  endpoint.before = async () => {
    // Changes the third chunk while its old text is being embedded. Repeating this on later
    // requests changes nothing, as the text is then the same.
    await first.index({ ...PETS, body: PETS.body.replace('tree', 'moon') });
  };
  const second = open();
  // The answer for `tree` is dropped because the chunk now says `moon`, so one chunk remains to be
  // done.
  expect(await second.flush()).toEqual({ done: 2, failed: 0, remaining: 1 });
  expect(await second.search({ query: 'moon', topK: 1 })).toMatchObject([{ chunkIdx: 2, score: 1 }]);
});

test('a scan of several batches finds the best rows wherever they lie', async () => {
  const retriever = (await setUp()).open();
  // `repeat` rounds its count down, so entries 50, 1050 and 2050 get zero, one and two `cat`.
  // Against `ship` they score 1, 0.71 and 0.45, and the rest 0.32. The best rows thus lie far
  // apart.
  const body = (n: number) => (n % 1000 === 50 ? `ship ${'cat '.repeat(n / 1000)}` : 'ship dog dog dog');
  await retriever.reindex(Array.from({ length: 2100 }, (_, n) => ({ id: `n${n}`, body: body(n) })));
  expect((await retriever.search({ query: 'ship', topK: 3 })).map(({ id }) => id)).toEqual(['n50', 'n1050', 'n2050']);
});

describe('an embedding program', () => {
  const embed = async (script: string, args: string[] = [], timeoutMs?: number) => {
    const embedder = createCommandEmbedder({ argv: [process.execPath, '-e', script, ...args], timeoutMs });
    // The texts are 6 and 2 characters long, which is what the scripts report. `$&` has a meaning
    // in a replacement string and must arrive unchanged as an argument.
    return (await embedder.embed(['$& `x`', 'ab'])).map((vector) => [...vector]);
  };

  // The accepted forms are a list of vectors, one vector on each line, and an endpoint's answer
  // with wrapped or bare items. In the last row only the first `{text}` is filled in, so the 6
  // characters of the second are subtracted.
  test.each([
    ['JSON.stringify(JSON.parse(fs.readFileSync(0)).map((text) => [text.length]))', []],
    ['"[6]\\n[2]"', []],
    ['JSON.stringify({ data: [{ embedding: [6] }, [2]] })', []],
    ['`[${process.argv[1].length - 6}]`', ['{text}{text}']],
  ])('may print %s', async (output, args) => {
    expect(await embed(`console.log(${output})`, args)).toEqual([[6], [2]]);
  });

  // `[1, 2]` has two items but counts as one bare vector, so it does not pass for two. `null` is
  // reported as `object`, its `typeof`.
  test.each([
    ['console.log("[1, 2]")', 'expected 2 vectors, got 1', undefined],
    ['console.log("null")', 'expected 2 vectors, got object', undefined],
    ['console.error("no model"); process.exit(3)', 'exit 3: no model', undefined],
    ['setInterval(() => {}, 1000)', 'timeout after 50ms', 50],
  ])('that runs %s fails', async (script, message, timeoutMs) => {
    await expect(embed(script, [], timeoutMs)).rejects.toThrow(`embedder.command: ${message}`);
  });
});
