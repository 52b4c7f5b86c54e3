/*
 * Runs the program as a process of its own, mostly with piped input, and judges it by its output,
 * its exit status and the files it leaves. The model is scripted: each request takes the next step
 * in line, so a line that is lost or sent twice shifts the answers that follow. Commands such as
 * "touch made" leave a trace in the workspace, which tells whether an approval took effect.
 */
import { spawnSync } from 'node:child_process';
import { cpSync, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { expect, test } from 'vitest';
import manifest from '../../package.json' with { type: 'json' };
import { tempDir, tempHome, writeTree } from '../support/home.ts';
import { sendJson, serve } from '../support/loopback.ts';
import { call, type ChatRequest, scriptedModel, type Step } from '../support/model.ts';
import { LAUNCHER, runProgram, startProgram } from '../support/program.ts';

/**
 * Each call of chat is a whole run of the program, whose input ends after the last line; the runs
 * share one home, so a later one can find the sessions of an earlier one. The spread of extra
 * comes last and replaces whole top-level keys: passing security there would drop the workspace.
 */
async function configured(steps: Step[] = [], { extra = {}, aside }: { extra?: object; aside?: Step } = {}) {
  const model = await scriptedModel(steps, { aside });
  const workspace = tempDir();
  const home = tempHome({ ...model.config, ui: { language: 'en' }, security: { workspaceRoot: workspace }, ...extra });
  const chat = (lines: string[], args: string[] = []) => runProgram(home, args, { input: lines.join('\n') });
  return { model, workspace, home, chat };
}

// "constructor" is a name that every plain object inherits, so looking a command up in an object
// without care would find something.
test.each([
  [['--version'], 0, `ostrel ${manifest.version}\n`],
  [['help'], 0, '\n  resume [id]'],
  [['doctor'], 0, 'Needs attention:\n  - '],
  [['sessions'], 0, 'no sessions'],
  [['mcp'], 0, '- files [stdio] enabled: npx files --ro\n- far [sse] disabled: http://127.0.0.1/sse\n'],
  [['skills'], 0, '- greet: Says hello\n'],
  [['-h'], 0, 'the setup is not complete'],
  [['chat'], 1, 'Unknown command "chat"'],
  [['constructor'], 1, 'Unknown command'],
])('without a model, %j ends with %i', async (args, status, printed) => {
  // The entry that is null must neither stop the list nor appear in it: the expected text has the
  // lines of the other two directly after one another.
  const servers = {
    files: { command: 'npx', args: ['files', '--ro'] },
    mistyped: null,
    far: { url: 'http://127.0.0.1/sse', enabled: false },
  };
  const home = tempHome({ ui: { language: 'en' }, mcp: { servers } });
  writeTree(home.dataRoot, { 'skills/greet/SKILL.md': '---\nname: greet\ndescription: Says hello\n---\n' });
  expect(await runProgram(home, args)).toEqual({ status, stdout: expect.stringContaining(printed), stderr: '' });
});

test('a failure on the way up is printed, with status 1', async () => {
  const home = tempHome();
  // A file takes the place where the folder .ostrel belongs, so the program can't set up its home.
  writeFileSync(join(home.dir, '.ostrel'), 'in the way');
  expect(await runProgram(home, ['version'])).toMatchObject({
    status: 1,
    stdout: expect.stringContaining('stopped because of an error'),
  });
});

test('an ordinary failure is told without a stack, and a damaged configuration by its file', async () => {
  const home = tempHome({ ui: { language: 'en' } });
  // The "$" makes the message the very end of the output, so a stack printed after it would fail
  // the test.
  expect(await runProgram(home, ['kb', 'check', 'absent'])).toMatchObject({
    status: 1,
    stdout: expect.stringMatching(/error:\nKnowledge base not found: absent\n$/),
  });

  const damaged = tempHome();
  writeTree(damaged.dir, { '.ostrel/config.json': '{ "llm": ' });
  const { status, stdout } = await runProgram(damaged, ['doctor']);
  // After the first line exactly one more may follow, and it names the damaged file.
  expect([status, stdout.trim().split('\n').slice(1)]).toEqual([1, [expect.stringContaining(damaged.configFile)]]);
});

test('a workspace that is gone holds no start back', async () => {
  const home = tempHome({ ui: { language: 'en' }, security: { workspaceRoot: '/dev/null/gone' } });
  const told = expect.stringContaining('There is no folder at /dev/null/gone');
  expect(await runProgram(home, ['doctor'])).toEqual({ status: 0, stdout: told, stderr: told });
});

test('update names a newer version', async () => {
  // A local server plays the npm registry and answers every request with a version far above the
  // current one.
  const { url } = await serve((_req, res) => sendJson(res, { version: '999.0.0' }));
  const { stdout } = await runProgram(tempHome(), ['update'], { env: { npm_config_registry: url } });
  expect(stdout).toContain('999.0.0');
});

test('a piped chat loses no line, answers approvals from its input, and prints a long reply to its end', async () => {
  // This makes 300,000 characters, more than a pipe usually holds at once, so a program that exits
  // before its output has drained would cut the end off.
  const long = 'word '.repeat(60_000);
  const { chat, workspace } = await configured([
    call('exec', { command: 'touch made' }),
    'Made.',
    'Again.',
    `${long}END`,
  ]);
  // "y" answers the approval and the empty line asks the model nothing. "/retry" then gets
  // "Again." and "last" gets the long reply, which uses up the four steps exactly.
  const { stdout, status } = await chat(['make it', 'y', '', '/retry', 'last']);
  expect(status).toBe(0);
  expect(stdout).toMatch(/▸ Made\.[^]*▸ Again\./);
  expect(stdout.includes(`${long}END\n`)).toBe(true);
  expect(existsSync(join(workspace, 'made'))).toBe(true);
});

test('a piped chat ends with 1 when its model call failed', async () => {
  const { chat } = await configured([{ status: 400, text: 'Refused' }]);
  expect(await chat(['go'])).toMatchObject({ status: 1, stdout: expect.stringContaining('Refused') });
});

test.each(['web --help', 'sessions -h', 'market search --help', 'tool list -h', 'kb find --help'])(
  '%s shows help and does nothing else',
  async (line) => {
    // Help may go to either stream, so both are joined before the match.
    const { stdout, stderr, status } = await runProgram(tempHome(), line.split(' '));
    expect([stdout + stderr, status]).toEqual([expect.stringMatching(/ostrel (\[command\]|market|tool|kb)/), 0]);
  },
);

test('the end of the input refuses an approval and cancels a question', async () => {
  const question = call('clarify', { questions: [{ id: 'name', prompt: 'Name?', type: 'text' }] });
  const { chat, workspace } = await configured([call('exec', { command: 'touch made' }), question, 'Never mind.']);
  // The input holds only "go", so the approval and then the question both meet its end. The run
  // still goes on to the model's last answer.
  expect((await chat(['go'])).stdout).toMatch(/✗ [^]*were skipped[^]*▸ Never mind\./);
  expect(existsSync(join(workspace, 'made'))).toBe(false);
});

test('the progress of a sub-agent is shown', async () => {
  const delegate = call('subagent', { action: 'run', tasks: [{ name: 'scout', task: 'Look around' }] });
  const { chat } = await configured([delegate, 'Found it.', 'Done.']);
  // "y" approves the delegation. The parent waits for its sub-agent, so "Found it." goes to the
  // child and "Done." to the parent.
  expect((await chat(['go', 'y'])).stdout).toMatch(/⤷ 🤖 scout ▶[^]*⤷ 🤖 scout ✓ · Found it\.[^]*▸ Done\./);
});

test('the question of a sub-agent that is stopped is withdrawn, and takes no answer from the next', async () => {
  const { model, home, workspace } = await configured([call('subagent', { action: 'fork', task: 'Touch' })]);
  const program = startProgram(home, []);
  // Parent and child ask the model at the same moment, in either order.
  const either = async ({ messages }: ChatRequest) => {
    // Only the parent has a tool result in its messages, that of the fork, and this tells the two
    // requests apart.
    const forked = messages.find(({ role }) => role === 'tool');
    if (!forked) return call('exec', { command: 'touch child' });
    // The child's question has to be on the screen before the child is stopped; otherwise there
    // would be nothing to withdraw.
    await program.printed(/\n {2}[^⚙\n]*touch child\n/);
    return call('subagent', { action: 'kill', id: /sess_\w+/.exec(JSON.stringify(forked.content))?.[0] });
  };
  // The function is queued twice because either agent may ask first. The third step is then the
  // parent's own command.
  model.say(either, either, call('exec', { command: 'touch parent' }), 'Done.');

  program.child.stdin.write('go\ny\n');
  await program.printed(/\n {2}[^⚙\n]*touch parent\n/);
  // This "y" is sent only once the parent's question is shown. If it went to the withdrawn
  // question instead, the workspace would not end up with "parent" alone.
  program.child.stdin.end('y\n');
  await program.ended;
  expect(readdirSync(workspace)).toEqual(['parent']);
});

test('slash commands change the model, the access, the session and the language', async () => {
  const { chat, model } = await configured(['One.']);
  // Lines such as "2", "9" and the empty one answer the list that the command before them shows.
  const script: [lines: string[], printed: string][] = [
    [['/retry'], 'nothing to retry'],
    [['/Model'], 'Unknown command /Model'],
    [['/model', ''], '2. test/other'],
    [['/model nowhere/x'], 'You can choose from:'],
    [['/model   test/', '2'], 'now uses test/other'],
    [['first question', '/usage'], '100 in, 10 out'],
    [['/auto-run', 'y', '/auto-run'], 'Full access is off'],
    [['/task add every 1h | News | Read it', '/task'], 'every 1h · News'],
    [['/new', '/messages'], 'not said anything'],
    [['/sessions', '9'], 'not one of the numbers'],
    [['/sessions', '2'], 'Continuing session'],
    [['/language fr', '/language', '2'], '语言已切换为 zh-CN'],
  ];
  let { stdout } = await chat([...script.flatMap(([lines]) => lines), '/quit', 'never sent']);
  for (const [, printed] of script) {
    expect(stdout).toContain(printed);
    // Cuts the output at the text just found, so the next one has to come no earlier. This checks
    // the order as well as the words.
    stdout = stdout.slice(stdout.indexOf(printed));
  }
  // A single request shows that no slash command reached the model and that "/quit" kept the last
  // line from being sent. Its model is the one chosen by number before.
  expect(model.requests.map((request) => request.model)).toEqual(['other']);
});

test('/compact reports a summary that failed', async () => {
  const turns = ['a', 'b', 'c', 'd'].map((letter) => `${letter} `.repeat(2000));
  // Every turn is 4,000 characters long and the share to be kept is tiny, so there is something to
  // summarize. The failing step is given as aside, apart from the answers to the turns.
  const { chat } = await configured(turns, {
    extra: { memory: { keepRecentRatio: 0.01 } },
    aside: { status: 400, text: 'No summaries today' },
  });
  const { stdout } = await chat([...turns, '/compact']);
  expect(stdout).toMatch(/Compaction failed[^]*No summaries today/);
  expect(stdout).not.toContain('has been compacted');
});

test('resume finds the conversation after a tool run, and fails on an unknown id', async () => {
  const { chat, home } = await configured(['Noted.'], { extra: { session: { restore: 'none' } } });
  await chat(['remember this']);
  // A run of a tool comes in between, and resume must still find the conversation before it.
  await runProgram(home, ['tool', 'list']);
  const { stdout } = await chat([], ['resume']);
  expect(stdout).toContain('› remember this');

  const [id] = /sess_\w+/.exec(stdout) ?? [];
  // The same session can also be named by the path of its file. A start without resume shows
  // nothing of it, since restore is "none".
  expect((await chat([], ['resume', `sessions/${id}.jsonl`])).stdout).toContain('› remember this');
  expect((await chat([])).stdout).not.toContain('remember this');
  expect((await chat([], ['resume', 'sess_nope'])).status).toBe(1);
});

test.skipIf(process.platform === 'win32')('resume finds the conversation after a crash', async () => {
  const { chat, home } = await configured(['Old.', 'Noted.'], { extra: { session: { restore: 'none' } } });
  await chat(['an older session']);
  // Node loads this small module before the program, and its handler throws when the signal
  // arrives. That gives a real uncaught error at a moment the test picks, here after the reply has
  // been printed.
  const trap = encodeURIComponent("process.on('SIGUSR2', () => { throw new Error('crash'); })");
  const program = startProgram(home, [], { NODE_OPTIONS: `--import=data:text/javascript,${trap}` });
  program.child.stdin.write('remember this\n');
  await program.printed(/Noted\.\n\n/);
  program.child.kill('SIGUSR2');
  expect((await program.ended).status).toBe(1);
  expect((await chat([], ['resume'])).stdout).toContain('› remember this');
});

test('the tool runner serves scripts', async () => {
  const { home } = await configured();
  const workspace = writeTree(tempDir(), { 'note.txt': 'hello', 'args.json': '{"path":"note.txt"}' });
  const tool = (...args: string[]) => runProgram(home, ['tool', '-w', workspace, ...args]);
  const touch = ['call', 'exec', '--args', '{"command":"echo made > made"}'];
  // The seven runs go side by side, and Promise.all returns them in the order written, which the
  // list of statuses below relies on.
  const [none, unknown, prompt, list, read, broken, refused] = await Promise.all([
    tool(),
    tool('frob'),
    tool('prompt'),
    tool('list'),
    tool('call', 'read_file', '--args', '{}', '--args-file', join(workspace, 'args.json')),
    tool('call', 'read_file', '--raw', '--args', '{'),
    tool(...touch),
  ]);

  expect([none, unknown, prompt, list, read, broken, refused]).toMatchObject(
    [0, 2, 0, 0, 0, 1, 1].map((status) => ({ status })),
  );
  expect(unknown).toMatchObject({ stdout: '', stderr: expect.stringContaining('ostrel tool call <name>') });
  expect(prompt.stdout).toContain(workspace);
  expect(JSON.parse(list.stdout)).toContainEqual({
    type: 'function',
    function: expect.objectContaining({ name: 'ostrel' }),
  });
  const meta = { file: null, plan: null };
  expect(JSON.parse(read.stdout)).toEqual({
    name: 'read_file',
    isError: false,
    content: expect.stringContaining('hello'),
    meta,
  });
  expect(JSON.parse(broken.stdout).content).toMatch(/^invalid --args JSON: /);
  // The command was refused for want of "-y", so no file may exist yet. This must be checked
  // before the next run, which is allowed to make it.
  expect(existsSync(join(workspace, 'made'))).toBe(false);

  expect((await tool(...touch, '-y', '--raw')).status).toBe(0);
  expect(readFileSync(join(workspace, 'made'), 'utf8')).toBe('made\n');
});

/**
 * Takes the first node on the PATH whose major version is below 24: "22.3.1" is read as 22. A file
 * that prints no version gives NaN, which is never smaller, so it is passed over.
 */
const olderNode = (process.env.PATH ?? '')
  .split(delimiter)
  .map((dir) => join(dir, 'node'))
  .filter((file) => existsSync(file))
  .find((file) => Number.parseInt(spawnSync(file, ['-p', 'process.versions.node'], { encoding: 'utf8' }).stdout) < 24);

test.skipIf(!olderNode)('the launcher hands over from an older Node, arguments and status included', () => {
  const { env } = tempHome();
  const run = (word: string) => spawnSync(olderNode ?? '', [LAUNCHER, word], { env, encoding: 'utf8' });
  // The version printed must be the one pinned in package.json and not that of the Node which ran
  // the launcher.
  expect(run('doctor')).toMatchObject({
    status: 0,
    stdout: expect.stringContaining(`Node.js: v${manifest.devDependencies.node}`),
  });
  expect(run('frob').status).toBe(1);
});

test('without a build, the launcher says in one line what to do', () => {
  const root = writeTree(tempDir(), { 'package.json': '{"type":"module"}' });
  // The launcher is copied alone, with a package.json that makes Node read it as an ES module, so
  // it finds no build beside it.
  cpSync(LAUNCHER, join(root, 'bin/ostrel.js'));
  const { status, stderr } = spawnSync(process.execPath, [join(root, 'bin/ostrel.js')], { encoding: 'utf8' });
  // The dot doesn't match a line break, so the pattern allows one line and no stack.
  expect(stderr).toMatch(/^ostrel: .*not built.*"npm start".*\n$/);
  expect(status).toBe(1);
});
