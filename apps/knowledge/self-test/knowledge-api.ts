/*
 * Checks the thin layer that turns method calls into calls of the 'knowledge' tool. createTool
 * stands in for the tool: it notes the name, arguments and options of a call and answers by action
 * and target. The case then mostly looks at the latest call, to see which arguments were sent and
 * which were left out, and at how the answers are unpacked. Steps must stay in order, as each one
 * reads the last call noted.
 */
import { SEARCH_MAX_TOP_N } from '../../../src/common/knowledge/search.ts';
import { createKbApi } from '../data/knowledge-api.ts';
import type { Suite } from './suite.ts';

interface Sent {
  tool: string;
  args: Record<string, unknown>;
  options: unknown;
}

const node = (id: unknown, children: object[] = []) => ({ id, title: '', children });

/** A tool that notes each call, and knows one base with one entry. */
function createTool() {
  const sent: Sent[] = [];
  const stats = { indexQueue: { pending: 1 } };
  const boom = new Error('boom');

  function answer({ action, target, ids }: Record<string, unknown>): object {
    if (action === 'boom') throw boom;
    if (action === 'stats') return stats;
    if (action === 'search') return { hits: [] };
    if (action === 'related') return { nodes: [] };
    if (target === 'kb') return { kbs: [{ id: 'a' }] };
    if (target !== 'entry') return {};
    // The wanted entries hang below one that nobody asked for.
    const found = (Array.isArray(ids) ? ids : []).filter((id) => id !== 'gone').map((id) => node(id));
    // The total is text on purpose; the page read below must turn it into the number 2.
    return { items: ['e'], total: '2', tree: node('', [node('parent', found)]) };
  }

  async function invoke(tool: string, args: Record<string, unknown>, options: unknown) {
    sent.push({ tool, args, options });
    return { ok: true, text: '', data: answer(args) };
  }
  return { sent, stats, boom, api: createKbApi({ invoke: invoke as never }) };
}

export const selfTestKnowledgeApi: Suite = ({ assert }) =>
  assert.case('knowledge-api', async () => {
    const { api, sent, stats, boom } = createTool();
    const last = () => sent.at(-1)?.args ?? {};

    assert.deepEqual(await api.listKbs(), [{ id: 'a' }]);
    assert.equal(sent.at(-1)?.tool, 'knowledge');
    assert.deepEqual(await api.listEntryPage('kb', { offset: 1 }), { items: ['e'], total: 2 });
    // A limit that was not given must be absent, not sent as undefined.
    assert.ok(!('limit' in last()));
    await api.listEntries('kb', { limit: 50 });
    assert.equal(last().limit, 50);

    await api.search('', 'q', 'keyword');
    // An empty base means searching everywhere, so the argument is dropped, and the number of hits
    // defaults to the shared maximum.
    assert.ok(!('kb' in last()));
    assert.equal(last().top_n, SEARCH_MAX_TOP_N);
    // The count may come as text and is sent as the number 8.
    await api.search('docs', 'q', 'hybrid', { tags: ['t'] }, 'f', '8');
    assert.equal(last().top_n, 8);
    assert.equal(last().under, 'f');

    await api.related('docs', 'k_1', 2, 'parent');
    assert.deepEqual([last().target, last().depth, last().rel], ['entry', 2, 'parent']);
    // Without an entry id the question is about the whole base. The options may be an object
    // instead of depth and relation, and a limit of 0 is left out.
    await api.related('docs', '', { depth: 4, walk: 'out', paths: true, limit: 0 });
    assert.deepEqual(last(), { action: 'related', target: 'kb', kb: 'docs', depth: 4, walk: 'out', paths: true });

    await api.getEntry('docs', 'k_missing');
    assert.deepEqual(last(), { action: 'get', target: 'entry', kb: 'docs', id: 'k_missing' });
    // Looking up an entry that may be missing is normal, so the tool is told not to report the
    // error itself.
    assert.deepEqual(sent.at(-1)?.options, { reportError: false });

    // 1001 ids plus a duplicate, a lost one and an empty one. The duplicate and the empty id are
    // dropped, leaving 1002, which go out in batches of 500, 500 and 2.
    const ids = Array.from({ length: 1001 }, (_, index) => `k_${index}`);
    const before = sent.length;
    const metas = await api.entryMetas('docs', [...ids, 'k_0', 'gone', '']);
    assert.deepEqual(
      sent.slice(before).map(({ args }) => (args.ids as string[]).length),
      [500, 500, 2],
    );
    // The answer's tree also holds a root and a parent nobody asked for. Both must be filtered
    // out, and 'gone' simply has no result.
    assert.deepEqual(
      metas.map(({ id }) => id),
      ids,
    );
    assert.ok(!('children' in (metas[0] ?? {})));

    // The data is passed on as the same object, and below the thrown error arrives as the same
    // error, not wrapped.
    assert.equal(await api.inv({ action: 'stats', kb: 'docs' }, { timeoutMs: 1 }), stats);
    assert.deepEqual(sent.at(-1)?.options, { timeoutMs: 1 });
    const failure: unknown = await api.inv({ action: 'boom' }).catch((error: unknown) => error);
    assert.equal(failure, boom);
  });
