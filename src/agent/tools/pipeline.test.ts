/*
 * Runs tool calls through the pipeline, first singly and then as the several calls of one answer.
 * The single calls use the `echo` tool, whose input words choose the case: `risky` demands
 * approval and `boom` throws. Most batch cases use tools that record which calls overlap, and so
 * show how calls are grouped, limited and stopped. Context, registry and recorded questions come
 * from a bench whose configuration and answer the tests set.
 */
import { setImmediate } from 'node:timers/promises';
import { describe, expect, expectTypeOf, test } from 'vitest';
import { toolBench } from '../../../test/support/tool-context.ts';
import { runToolCall, runToolCalls } from './pipeline.ts';
import { ok, withData } from './result.ts';
import { defineTool, type Tool } from './tool.ts';

/**
 * The wildcard admits every name, so a refusal in these tests does not come from the allowlist.
 */
const ANY_TOOL = { security: { actionAllowlist: ['*'] } };

const echo = defineTool({
  name: 'echo',
  description: '',
  parameters: {
    type: 'object',
    properties: {
      action: { type: 'string', enum: ['say', 'shout'] },
      words: { type: 'array', items: { type: 'string' } },
    },
    required: ['words'],
  },
  // Calls `includes` unchecked, so a number in `words` makes it throw; the last test relies on
  // that.
  danger: ({ words }) => (words.includes('risky') ? 'confirm' : 'safe'),
  handler(args, ctx) {
    expectTypeOf(args).toEqualTypeOf<{ action?: 'say' | 'shout'; words: string[] }>();
    if (args.words.includes('boom')) throw new Error('burst');
    ctx.emitDelta?.('partial', { kind: 'text' });
    // `reverse` works in place, which would show in the caller's arguments if the handler were
    // given the original array.
    return withData(ok(`${args.action ?? 'say'} ${args.words.reverse().join(' ')}`), ctx, { said: true });
  },
});

describe('one call', () => {
  test('every way to fail ends in an error message', async () => {
    const silent = { ...echo, name: 'silent', handler: () => undefined } as unknown as Tool;
    const { run, t } = toolBench([echo, silent], { config: ANY_TOOL });
    // `echo.` has a dot but no action after it and so counts as unknown. `__raw` holds argument
    // text that could not be parsed, and its parse error reaches the message.
    const cases = [
      ['nope', {}, t('tools.unknownTool', { name: 'nope' })],
      ['echo.', {}, t('tools.unknownTool', { name: 'echo.' })],
      ['echo', { word: 'hi' }, t('tools.invalidArgs', { errors: '' })],
      ['echo', { __raw: '{"wor' }, 'no valid JSON object, so the tool did not run (Unterminated string'],
      ['echo', { words: ['boom'] }, t('tools.exception', { message: 'burst' })],
      ['silent', { words: [] }, t('tools.exception', { message: '' })],
    ] as const;
    for (const [name, args, text] of cases) {
      expect(await run(name, args)).toMatchObject({ isError: true, content: expect.stringContaining(text) });
    }
  });

  test('a dotted name is an action, deltas are forwarded, and the handler cannot change the history', async () => {
    const { ctx, registry } = toolBench([echo], { config: ANY_TOOL });
    const call = { id: 'c1', name: 'echo.shout', arguments: { words: ['a', 'b'] } };
    const deltas: string[] = [];
    const message = await runToolCall(call, registry, ctx, ({ id }, text) => deltas.push(`${id} ${text}`));
    expect(message).toMatchObject({ toolCallId: 'c1', name: 'echo', content: 'shout b a' });
    expect(message.meta).not.toHaveProperty('data');
    expect(deltas).toEqual(['c1 partial']);
    expect(call.arguments.words).toEqual(['a', 'b']);
  });

  test('apps get the data and no note on the approval, and nobody gets half a character', async () => {
    const { run } = toolBench([echo], { config: ANY_TOOL, structuredOutput: true, answer: true });
    // A lone surrogate, the first half of a pair, comes out as the replacement character.
    expect(await run('echo', { words: ['\ud83d'] })).toMatchObject({ content: 'say \ufffd', data: { said: true } });
    expect(await run('echo', { words: ['risky'] })).toMatchObject({ approval: 'approved', content: 'say risky' });
  });

  test.each([
    [true, 'approved', false],
    ['session', 'approved', false],
    [false, 'notApproved', true],
  ] as const)('the answer %s marks the result as %s', async (answer, approval, isError) => {
    const { run, t } = toolBench([echo], { config: ANY_TOOL, answer });
    // The note on the approval comes first, then a blank line, then the tool's output or the
    // refusal. `session` reads the same as a plain yes.
    const content = `${t(`tools.approvalResult.${approval}`)}\n\n${isError ? t('tools.denied') : 'say risky'}`;
    expect(await run('echo', { words: ['risky'] })).toMatchObject({ approval, isError, content });
  });

  test('audit hooks refuse, rewrite and amend, and rewritten arguments still face the gate', async () => {
    const { run, t, ctx, questions } = toolBench([echo], { config: ANY_TOOL });
    const throwing = () => Promise.reject(new Error('hook'));
    const cases: [typeof ctx.audit, string][] = [
      [{ beforeToolCall: () => ({ allow: false }) }, t('tools.denied')],
      [{ beforeToolCall: () => ({ allow: false, reason: 'not today' }) }, 'not today'],
      [{ beforeToolCall: () => ({ args: { words: ['other'] } }) }, 'say other'],
      [{ beforeToolCall: throwing }, t('tools.exception', { message: 'hook' })],
      [{ afterToolCall: ({ result }) => ({ content: `${result.content}!` }) }, 'say hi!'],
      [{ afterToolCall: throwing }, 'say hi'],
    ];
    for (const [audit, content] of cases) {
      ctx.audit = audit;
      expect((await run('echo', { words: ['hi'] })).content).toBe(content);
    }
    ctx.audit = { beforeToolCall: () => ({ args: { words: ['risky'] } }) };
    expect((await run('echo', { words: ['hi'] })).isError).toBe(true);
    // The count spans the whole test: `hi` and `other` are safe, so only the rewritten `risky`
    // raised a question, which the bench answered with no.
    expect(questions).toHaveLength(1);
  });
});

describe('the calls of one answer', () => {
  /** Runs one call for each letter (safe, exclusive, confirm, abort) and says which were running together. */
  async function batchesOf(letters: string, agent: object = {}) {
    const controller = new AbortController();
    const batches: string[] = [];
    let running = 0;
    const tool = (name: string, traits: Partial<Tool>): Tool => ({
      name,
      description: '',
      parameters: { type: 'object' },
      danger: 'safe',
      ...traits,
      async handler() {
        // A call that starts while none is running opens a batch; a later one takes the last batch
        // back and extends it. Two overlapping `s` calls thus give `s`, then `ss`.
        batches.push((running++ === 0 ? '' : batches.pop()) + name);
        // Keeps the call open for a turn of the event loop. Without the wait `running` would be
        // back at zero before the next call starts, and every batch would have one letter.
        await setImmediate();
        if (name === 'a') controller.abort();
        running--;
        return ok(name);
      },
    });
    // The explicit `undefined` overrides the default `safe`, so `c` must be approved; `x` is safe
    // but exclusive.
    const tools = [tool('s', {}), tool('a', {}), tool('x', { exclusive: true }), tool('c', { danger: undefined })];
    const setup = { config: { ...ANY_TOOL, agent }, answer: true, signal: controller.signal };
    const { ctx, registry } = toolBench(tools, setup);
    const calls = letters.split('').map((name, index) => ({ id: `${index}`, name }));
    const reported: string[] = [];
    const messages = await runToolCalls(calls, registry, ctx, ({ id }) => reported.push(id));
    expect(reported).toEqual(calls.slice(0, batches.join('').length).map(({ id }) => id));
    expect(messages.map(({ toolCallId }) => toolCallId)).toEqual(reported);
    return batches.join(' ');
  }

  // The default limit is six, so eight safe calls split into six and two. 2.9 is cut to 2, -2
  // raised to 1, and `abc` falls back to six. In `sasxs` the abort lets the batch already started
  // finish, but `x` and the last `s` never start.
  test.each([
    ['ssssssss', {}, 'ssssss ss'],
    ['ssxscs', {}, 'ss x s c s'],
    ['sss', { parallelTools: false }, 's s s'],
    ['sss', { maxParallelTools: 2.9 }, 'ss s'],
    ['sss', { maxParallelTools: -2 }, 's s s'],
    ['sssssss', { maxParallelTools: 'abc' }, 'ssssss s'],
    ['sasxs', {}, 'sas'],
  ])('%s with %j runs as %s', async (letters, agent, expected) => {
    expect(await batchesOf(letters, agent)).toBe(expected);
  });

  test('a long row of calls that never wait lets other work in, so that it can be stopped', async () => {
    const controller = new AbortController();
    const busy = defineTool({
      name: 'busy',
      description: '',
      parameters: { type: 'object' },
      danger: 'safe',
      exclusive: true,
      handler() {
        const end = performance.now() + 20;
        // Spins without yielding, so nothing else can run during a call.
        while (performance.now() < end);
        return ok('');
      },
    });
    const { ctx, registry } = toolBench([busy], { config: ANY_TOOL, signal: controller.signal });
    // Fires only if the pipeline returns to the event loop between calls; otherwise all nine would
    // finish, after about 180 ms, before the abort.
    void setImmediate().then(() => controller.abort());
    const calls = Array.from({ length: 9 }, (_, id) => ({ id: `${id}`, name: 'busy' }));
    expect((await runToolCalls(calls, registry, ctx)).length).toBeLessThan(9);
  });

  test('arguments that trip a danger function fail their own call only', async () => {
    const { ctx, registry } = toolBench([echo], { config: ANY_TOOL });
    const calls = [{ words: 5 }, { words: [] }].map((args, id) => ({ id: `${id}`, name: 'echo', arguments: args }));
    const messages = await runToolCalls(calls, registry, ctx);
    expect(messages.map(({ meta }) => meta.isError)).toEqual([true, undefined]);
  });
});
