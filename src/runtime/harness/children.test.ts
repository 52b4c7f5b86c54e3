/*
 * Runs parents and their sub-agents against a scripted model to check overlap, confinement,
 * questions to the user, and killing. `family` hands out replies by first question, so a test can
 * hold one agent at a chosen point while another goes on. Promises resolved from inside a script,
 * and polls on stored sessions or the supervisor, set the order of events. Tests either let a `Go`
 * turn fan out through the `subagent` tool or fork directly through `harness.supervisor`.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { type HarnessSetup, testHarness } from '../../../test/support/harness.ts';
import { type Answer, call, type ChatRequest } from '../../../test/support/model.ts';
import { readSessionMessages } from '../../agent/sessions/readers.ts';
import { latestSessionId } from '../../agent/sessions/state-file.ts';
import { tEnglish as t } from '../../platform/foundation/i18n/i18n.ts';

/**
 * Keyed by an agent's first question. A step given as a function runs when its request arrives, so
 * it can signal that moment or keep the agent waiting.
 */
type Script = Record<string, (string | Answer | (() => Promise<string>))[]>;

/**
 * For a child forked directly, with no parent turn running that could answer a question. Its own
 * fork call then needs no confirmation.
 */
const AUTO = { config: { security: { approval: 'auto' } } } satisfies HarnessSetup;

const never = () => new Promise<string>(() => {});
const fanOut = (...tasks: object[]) => call('subagent', { action: 'run', tasks });

/** A harness whose model follows one script for each first question, in whatever order the agents ask. */
function family(scripts: Script, setup?: HarnessSetup) {
  // The third message holds the first question, which tells the agents apart. For "A" each request
  // shifts the next step off `scripts.A`; an empty or unknown script gives plain text without a
  // tool call.
  const answer = ({ messages }: ChatRequest) => {
    const step = scripts[String(messages[2]?.content)]?.shift() ?? 'Out of script';
    return typeof step === 'function' ? step() : step;
  };
  // The same function fills each place in the list, so it does not matter which agent's request
  // comes first.
  return testHarness(
    Array.from({ length: 30 }, () => answer),
    setup,
  );
}

test('sub-agents overlap, work in their own folders, and report back', async () => {
  // A's second request waits until B's first one arrives. If the children ran one after the other,
  // A would never finish. C exceeds `maxParallel: 2` and is refused, not queued.
  const bothStarted = Promise.withResolvers<string>();
  const { harness, model, paths, workspace } = await family(
    {
      Go: [fanOut({ task: 'A', dir: 'a' }, { task: 'B', name: 'Bee' }, { task: 'C', name: 'Third' }), 'Done'],
      A: [call('write_file', { path: 'out.txt', content: 'from A' }), () => bothStarted.promise],
      B: [async () => (bothStarted.resolve('Report A'), 'Report B')],
    },
    { config: { agent: { subagent: { maxParallel: 2 } } } },
  );
  await harness.runTurn('Go', { confirm: () => true });

  expect(model.requests.at(-1)?.messages.at(-1)?.content).toMatch(
    /Report A\n\nBee [^]*Report B\n\n"Third" could not be started: At most 2/,
  );
  expect(readFileSync(join(workspace, 'a/out.txt'), 'utf8')).toBe('from A');
  // The children's sessions must not replace the parent's as the one to restore.
  expect(latestSessionId(paths, workspace)).toBe(harness.session.id);
});

test('under "auto" a write outside a child\'s folder still goes to the user, one question at a time', async () => {
  // The process id keeps simultaneous test runs from sharing a file.
  const outside = (name: string) => [
    call('write_file', { path: `/var/tmp/ostrel-${process.pid}-${name}`, content: 'x' }),
    'Refused',
  ];
  const { harness } = await family(
    { Go: [fanOut({ task: 'A', dir: 'a' }, { task: 'B', dir: 'b' }), 'Done'], A: outside('a'), B: outside('b') },
    { config: { security: { approval: 'auto' }, agent: { subagent: { approval: 'auto' } } } },
  );
  const asked: string[] = [];
  const confirm = async () => {
    asked.push('question');
    // Keeps the first question open until both children have stored their write call. Otherwise
    // the second question might come later merely because its child was slow.
    await expect
      .poll(
        () =>
          harness.supervisor
            .list()
            .filter(({ id }) =>
              readFileSync(join(harness.paths.sessions, `${id}.jsonl`), 'utf8').includes('write_file'),
            ).length,
      )
      .toBe(2);
    // Gives a second question one more round of the event loop in which to slip in before this
    // answer.
    await setImmediate();
    asked.push('answer');
    return false;
  };
  await harness.runTurn('Go', { confirm });

  // Overlapping questions would give question, question, answer, answer.
  expect(asked).toEqual(['question', 'answer', 'question', 'answer']);
  expect(existsSync(`/var/tmp/ostrel-${process.pid}-a`)).toBe(false);
});

test('a child keeps its folder and policy through a reload, and cannot be given one outside the workspace', async () => {
  const { harness, workspace } = await family(
    { A: [never] },
    { config: { agent: { subagent: { approval: 'deny' } } } },
  );
  expect(() => harness.supervisor.fork({ task: 'A', dir: '/var/tmp/elsewhere' })).toThrow(/outside the workspace/);

  const child = harness.supervisor.fork({ task: 'A', dir: 'a' }).harness as typeof harness;
  // `force` reloads even an unchanged configuration. The child's folder and policy survive because
  // its overlay narrows the configuration again.
  expect(child.reloadConfig({ force: true }).reloaded).toBe(true);
  expect([child.workspaceRoot, child.security.approval]).toEqual([join(workspace, 'a'), 'deny']);
});

test('an abort of the turn kills the whole tree', async () => {
  // Resolved by the grandchild's own request, so the abort comes while all three levels are in
  // flight.
  const deepest = Promise.withResolvers<void>();
  const onSubagentEvent = vi.fn();
  const { harness, model } = await family(
    {
      Go: [fanOut({ task: 'A', name: 'child' })],
      A: [fanOut({ task: 'B', name: 'grandchild' })],
      B: [() => (deepest.resolve(), never())],
    },
    { hooks: { onSubagentEvent } },
  );
  const abort = new AbortController();
  const turn = harness.runTurn('Go', { confirm: () => true }, abort.signal);
  await deepest.promise;
  // The latest request is the grandchild's. It sits at the depth limit, so the tool for forking is
  // not offered to it.
  expect(model.requests.at(-1)?.tools?.map((tool) => tool.function.name)).not.toContain('subagent');

  abort.abort();
  expect(await turn).toEqual({ aborted: true });
  // Keeps the names from "killed" events and drops the rest. The grandchild's event arrives here
  // too, because a child inherits `onSubagentEvent`.
  const killed = () => onSubagentEvent.mock.calls.flatMap(([{ phase, name }]) => (phase === 'killed' ? name : []));
  await expect.poll(killed).toEqual(expect.arrayContaining(['child', 'grandchild']));
});

test('letting go of the session also kills a grandchild whose parent has already ended', async () => {
  const { harness } = await family(
    { A: [call('subagent', { action: 'fork', task: 'B' }), 'Started'], B: [never] },
    AUTO,
  );
  const child = harness.supervisor.fork({ task: 'A' });
  // The child's turn is over, yet its supervisor still holds the running grandchild.
  await child.promise;
  const grandchildren = () => child.harness.supervisor.list();
  expect(grandchildren()).toMatchObject([{ status: 'running' }]);

  await harness.saveState();
  await expect.poll(grandchildren).toMatchObject([{ status: 'killed' }]);
});

test('the question of a child that was killed while it waited its turn is never put', async () => {
  const remember = (content: string) => [call('memory', { action: 'add', content }), 'Refused'];
  const { harness } = await family({
    Go: [fanOut({ task: 'A' }, { task: 'B' }), 'Done'],
    A: remember('a'),
    B: remember('b'),
  });
  // Approves the fan-out itself, then holds the first memory question until both children have
  // more than their opening message stored. Disposing of the supervisor at that point kills one
  // child whose question is open and one whose question is still waiting.
  const onceBothAskKillThem = async (question: string) => {
    if (!question.includes('memory')) return true;
    const asking = () =>
      harness.supervisor.list().filter(({ id }) => readSessionMessages(harness.paths, id).length > 1);
    await expect.poll(asking).toHaveLength(2);
    await setImmediate();
    harness.supervisor.dispose();
    return false;
  };
  const confirm = vi.fn(onceBothAskKillThem);
  await harness.runTurn('Go', { confirm });
  expect(confirm.mock.calls.filter(([question]) => question.includes('memory'))).toHaveLength(1);
});

test('a child whose question nobody has answered, or was there to answer, is not told of a no', async () => {
  const remember = () => [call('memory', { action: 'add', content: 'x' }), 'Still waiting'];
  // A asks during the turn and gets null. B is forked after the turn, when nobody is there to ask.
  // Both must be told that the question went unanswered, hence the count of 2.
  const { harness, model } = await family({ Go: [fanOut({ task: 'A' }), 'Done'], A: remember(), B: remember() });
  await harness.runTurn('Go', { confirm: async (question) => (question.includes('memory') ? null : true) });
  await harness.supervisor.fork({ task: 'B' }).promise;
  const told = model.requests.map(({ messages }) => messages.at(-1)?.content);
  expect(told.filter((content) => content === t('tools.unanswered'))).toHaveLength(2);
});

test('a forked child outlives the turn, and the host hears of its end', async () => {
  const report = Promise.withResolvers<string>();
  const onSubagentSettled = vi.fn();
  const { harness } = await family(
    { Go: [call('subagent', { action: 'fork', task: 'A' }), 'Started'], A: [() => report.promise], B: [never] },
    { hooks: { onSubagentSettled } },
  );
  await harness.runTurn('Go', { confirm: () => true });
  // The turn has already returned, so the report can reach the host only through the hook, with
  // `awaited: false`.
  report.resolve('Late report');
  await expect
    .poll(() => onSubagentSettled.mock.lastCall)
    .toMatchObject([{ status: 'done', result: 'Late report' }, { awaited: false }]);

  const { id } = harness.supervisor.fork({ task: 'B' });
  // B never answers, so the limit of 1 runs out. Waiting in vain leaves the child running.
  expect(await harness.supervisor.awaitChildren(id, 1)).toMatchObject({
    timedOut: true,
    children: [{ status: 'running' }],
  });
  expect(harness.supervisor.kill(id)).toEqual({ ok: true });
  // Without a limit, this waits until the killed child has settled. A second kill then returns the
  // final status instead of `ok`.
  await harness.supervisor.awaitChildren(id);
  expect(harness.supervisor.kill(id)).toEqual({ ok: false, status: 'killed' });
});
