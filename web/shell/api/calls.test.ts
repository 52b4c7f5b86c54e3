// @vitest-environment happy-dom
import { describe, expect, test, vi } from 'vitest';
import { freshCore } from '../../../test/support/browser/shell-core.ts';
import { createWindowRecord } from '../../core/windows/create.ts';
import { createOsMentionSearch } from './mention-search.ts';
import { type ModelFilter, pickLlmModel } from './pick-model.ts';
import { guardedAsk, guardedInvoke, type Invoke } from './window-calls.ts';

const newWindow = () => createWindowRecord('notes', {});

// `win.appError` is the mark that these tests look for: wrong calls and cut-off reads set it,
// while handled failures and a lost connection leave it null.
describe('calls through a window', () => {
  // Each row gives the member, its arguments and a part of the English message. The guards test
  // whether an option is present, not its value, so `model: ''` and `onDelta: null` are refused
  // too.
  test.each([
    [guardedAsk, [' '], 'non-empty string prompt'],
    [guardedAsk, ['Hi', () => {}], 'wrap the callback'],
    [guardedAsk, ['Hi', { model: '' }], 'no model option'],
    [guardedInvoke, [{ name: 'grep' }], 'tool name string first'],
    [guardedInvoke, ['grep', 'needle'], 'os.invoke("grep") expects an args object'],
    [guardedInvoke, ['grep', { onDelta: null }], 'belong in the 3rd parameter'],
    [guardedInvoke, ['llm', { action: 'image' }], 'llm image requires "model"'],
  ])('a wrong call (%#) is refused unsent and marks the window', async (member, args, message) => {
    const { sent } = freshCore();
    const win = newWindow();
    // `Reflect.apply` takes the arguments as a list, so one test body can make every kind of wrong
    // call.
    await expect(Reflect.apply(member(win), null, args)).rejects.toThrow(message);
    expect([sent, win.appError?.message]).toEqual([[], expect.stringContaining(message)]);
  });

  // A cut-off reply shows either by the flag in `data` or by the notice in `result`; the mere word
  // "truncated" in the text does not count. A call that names its own `start_line` is left
  // unmarked even when the flag is set.
  test.each([
    [{ path: 'a.json' }, { data: { truncated: true } }, true],
    [{ path: 'a.json' }, { result: '[ Showing lines 1-9 ]' }, true],
    [{ path: 'a.json' }, { result: 'a story about truncated cones', data: {} }, false],
    [{ path: 'a.json', start_line: 1 }, { data: { truncated: true } }, false],
  ])('read_file of %j answered with %j marks the window: %s', async (args, reply, marked) => {
    const { replyToLast } = freshCore();
    const win = newWindow();
    // Not awaited yet, because only the reply sent below can settle it.
    const reading = guardedInvoke(win)('read_file', args);
    await replyToLast('invoke_result', { ok: true, result: '', ...reply });
    await reading;
    expect(win.appError !== null).toBe(marked);
  });

  test('neither a failure that the app handles nor a lost connection marks the window', async () => {
    const { socket } = freshCore();
    const win = newWindow();
    await expect(guardedInvoke(win)('', {}, { reportError: false })).rejects.toThrow();
    await expect(guardedAsk(win)('', { reportError: false })).rejects.toThrow();
    // This last call does not pass `reportError: false`, so it is the closed socket alone that
    // must keep the window unmarked.
    socket.readyState = WebSocket.CLOSED;
    await expect(guardedInvoke(win)('list_dir')).rejects.toThrow();
    expect(win.appError).toBeNull();
  });
});

// With no capability named, 3 models are expected out of the four text and vision entries, so one
// is left out. For `model3d` with image input only `c/sculptor` fits, as `c/writer` takes text
// alone. No match gives an empty name and no models.
test.each<[ModelFilter, string, number]>([
  [{}, 'a/seeing', 3],
  [{ prefer: 'mini' }, 'b/mini', 3],
  [{ capability: 'model3d', input: 'image' }, 'c/sculptor', 1],
  [{ capability: 'music' }, '', 0],
])('the filter %j picks "%s" among %d models', async (filter, model, count) => {
  const models = [
    { name: 'a/whisper-1', capability: 'text' },
    { name: 'a/plain', capability: 'text' },
    { name: 'a/seeing', capability: 'vision' },
    { name: 'b/mini', capability: 'text' },
    { name: 'c/writer', capability: 'model3d', input: ['text'] },
    { name: 'c/sculptor', capability: 'model3d', input: ['text', 'image'] },
  ];
  const invoke = vi.fn().mockResolvedValue({ data: { models } }) as Invoke;
  // The default is not the first entry of the list, so the first row shows that the default is
  // used and not mere order.
  const picked = await pickLlmModel(invoke, filter, { defaultModel: 'a/seeing' });
  expect([picked.model, picked.models.length]).toEqual([model, count]);
});

test('file mentions are listed once for each workspace, and a failed listing is not remembered', async () => {
  const listing = { data: { entries: [{ path: 'a.md' }, { path: 'docs', type: 'dir' }] } };
  const invoke = vi.fn().mockRejectedValueOnce(new Error('busy')).mockResolvedValue(listing);
  let workspace = '';
  const search = createOsMentionSearch(invoke as Invoke, () => workspace);
  const files = async () => (await search('', ['file'])).map(({ id }) => id);

  // The three searches run one after the other: the first meets the rejection and yields nothing,
  // the second lists again, and the third is served from memory.
  expect([await files(), await files(), await files()]).toEqual([[], ['a.md'], ['a.md']]);
  workspace = '/other';
  await files();
  // Four searches make three listings: the failed one, its repeat and the one for the new
  // workspace. The empty workspace is asked for as `.`.
  expect(invoke.mock.calls.map(([, args]) => args.path)).toEqual(['.', '.', '/other']);
});
