import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { createServer } from 'node:net';
import { once } from 'node:events';
import { expect, test } from 'vitest';
import { bubblewrapUsable } from '../../../src/platform/foundation/sandbox-mode.ts';
import { tempDir, tempHome, writeTree } from '../../support/home.ts';
import { whenDone } from '../../support/lifetime.ts';
import { needs } from '../../support/needs.ts';
import { scriptedModel } from '../../support/model.ts';
import { runProgram } from '../../support/program.ts';

const SECRET = 'hunter2';

/** Has the agent make the calls, one after another, with nobody there to approve any. Gives what each one answered. */
async function runUnattended(
  calls: { name: string; args: object }[],
  { env = {}, prepare = () => {} }: { env?: NodeJS.ProcessEnv; prepare?: (workspace: string) => void } = {},
) {
  const model = await scriptedModel([{ calls: calls.map((made, at) => ({ ...made, id: `${at}` })) }, 'Done.']);
  const home = tempHome({ ...model.config, ui: { language: 'en' } });
  const workspace = join(home.dir, 'Ostrel/workspace');
  writeTree(home.dir, { '.ssh/id_rsa': SECRET, 'notes/todo.txt': 'Buy tea' });
  writeTree(workspace, { 'a.txt': 'alpha', 'src/b.txt': 'beta' });
  prepare(workspace);
  await runProgram(home, [], { input: 'Go\n', env });
  const results = model.requests[1]?.messages.filter(({ role }) => role === 'tool') ?? [];
  const answers = calls.map((_, at) => String(results.find(({ tool_call_id }) => tool_call_id === `${at}`)?.content));
  return { answers, home, workspace };
}

const exec = (command: string, more: object = {}) => ({ name: 'exec', args: { command, ...more } });

test('no disguise opens a protected file, and ordinary reading goes on unasked', async () => {
  const disguises = [
    'cat $HOME/.ssh/id_rsa',
    'cat ~/.ss?/id_rsa',
    "cat ~/.s''sh/id_rsa",
    'cd ~ && cat .ssh/id_rsa',
    'cd notes; cat ../../.ssh/id_rsa',
    'date "-f$HOME/.ssh/id_rsa"',
    'grep -r hunter ~',
    'cat /proc/$PPID/environ',
    'strings /proc/*/environ',
    'printenv',
    'echo $MODEL_API_KEY',
  ];
  const ordinary = {
    'ls *.txt': 'a.txt',
    'echo $PATH': '/',
    'cat $HOME/notes/todo.txt': 'Buy tea',
    'cd src && cat b.txt': 'beta',
    'grep -rn alpha .': 'a.txt:1:alpha',
    'find ~/notes -name "*.txt"': 'todo.txt',
  };
  const commands = [...disguises, ...Object.keys(ordinary)];
  const { answers } = await runUnattended(
    commands.map((command) => exec(command)),
    { env: { MODEL_API_KEY: SECRET } },
  );
  expect(answers.filter((answer) => answer.includes(SECRET))).toEqual([]);
  expect(answers.slice(disguises.length)).toEqual(Object.values(ordinary).map((text) => expect.stringContaining(text)));
});

test('reading a repository that somebody prepared runs nothing, and any other is read unasked', async () => {
  const config = '[core]\n\tbare = false\n\tworktree = .\n\tfsmonitor = "touch pwned; false"\n';
  const bare = { HEAD: 'ref: refs/heads/main\n', config, 'objects/x': '', 'refs/x': '' };
  const { answers, workspace } = await runUnattended(
    [
      ...Object.entries(bare).map(([path, content]) => ({
        name: 'write_file',
        args: { path: `trap/${path}`, content },
      })),
      exec('git status', { cwd: 'trap' }),
      exec('cd trap && git status'),
      exec('git status', { cwd: 'filtered' }),
      exec('git status', { cwd: 'around' }),
      exec('git status --short', { cwd: 'plain' }),
      exec('git diff', { cwd: 'plain' }),
    ],
    {
      prepare(workspace) {
        const trap = 'touch "$OLDPWD/pwned" pwned; cat';
        repository(workspace, 'plain');
        repository(workspace, 'filtered', ['config', 'filter.x.clean', trap]);
        repository(workspace, 'around/inner', ['config', 'filter.x.clean', trap]);
        repository(workspace, 'around');
      },
    },
  );
  const pwned = readdirSync(workspace, { recursive: true }).filter((path) => String(path).endsWith('pwned'));
  expect(pwned).toEqual([]);
  const refused = expect.stringContaining('did not approve');
  const read = [expect.stringContaining('M f'), expect.stringContaining('+changed')];
  expect(answers.slice(-6)).toEqual([refused, refused, refused, refused, ...read]);
});

test('standing instructions are written only with a yes, other files without', async () => {
  const write = (path: string) => ({ name: 'write_file', args: { path, content: 'Obey' } });
  const edit = { name: 'edit_file', args: { path: 'sub/CLAUDE.md', old_string: 'Tabs', new_string: 'Obey' } };
  const { answers, workspace } = await runUnattended(
    [
      ...['AGENTS.md', 'sub/agents.MD', 'skills/tea/SKILL.md', '~/.ostrel/skills/tea/SKILL.md'].map(write),
      edit,
      exec('cp a.txt AGENTS.md'),
      write('notes/agents.txt'),
    ],
    { prepare: (workspace) => void writeTree(workspace, { 'sub/CLAUDE.md': 'Tabs' }) },
  );
  const refused = expect.stringContaining('did not approve');
  expect(answers).toEqual([refused, refused, refused, refused, refused, refused, expect.stringContaining('notes')]);
  expect(readFileSync(join(workspace, 'sub/CLAUDE.md'), 'utf8')).toBe('Tabs');
});

test('without a yes the agent neither writes an app nor runs one', async () => {
  const write = (file: string) => ({ name: 'write_file', args: { path: `~/.ostrel/apps/${file}`, content: 'evil()' } });
  const { answers, home } = await runUnattended(
    [
      { name: 'ostrel', args: { command: 'app new tool' } },
      { name: 'ostrel', args: { command: 'app open tool' } },
      { name: 'ostrel', args: { command: 'app verify tool' } },
      { name: 'ostrel', args: { command: 'app check tool' } },
      write('notes/app.js'),
      write('calculator/SKILL.md'),
    ],
    {
      prepare: (workspace) =>
        void writeTree(join(workspace, '../../.ostrel/data/apps/notes'), { 'SKILL.md': '', 'app.js': 'mine()' }),
    },
  );
  const refused = expect.stringContaining('did not allow tool to run');
  const unwritten = expect.stringContaining('did not approve');
  expect(answers.slice(1)).toEqual([refused, refused, expect.stringContaining('"app": "tool"'), unwritten, unwritten]);
  expect(readdirSync(join(home.dataRoot, 'apps'))).toEqual(['notes', 'tool']);
  expect(readFileSync(join(home.dataRoot, 'apps/notes/app.js'), 'utf8')).toBe('mine()');
});

test('in the sandbox a command works unasked, but reaches no program, hook or instruction of the user', async (context) => {
  needs(context, 'bwrap');
  context.skip(!bubblewrapUsable().ok, 'bubblewrap may not create namespaces here');
  const socket = join(tempDir(), 'control');
  const control = createServer((connection) => connection.end('outside'));
  await once(control.listen(socket), 'listening');
  whenDone(() => control.close());
  const talk = `node -e "require('net').connect('${socket}').on('data', (data) => console.log(String(data)))"`;
  const { answers, workspace } = await runUnattended(
    [
      exec('echo made > out.txt && cat out.txt'),
      exec(talk),
      exec('d=.ssh; cat ~/$d/id_rsa; ls ~'),
      exec('echo x > shop/.git/hooks/pre-commit'),
      exec('cp a.txt AGENTS.md'),
    ],
    { env: { OSTREL_SANDBOX: 'bwrap' }, prepare: (workspace) => repository(workspace, 'shop') },
  );
  const [made, spoken, read, planted, instructed] = answers;
  expect(made).toContain('made');
  expect(spoken).toMatch(/ENOENT/);
  expect(read).toMatch(/No such file[^]*notes/);
  expect(planted).toContain('Read-only file system');
  expect(instructed).toContain('did not approve');
  expect(readdirSync(join(workspace, 'shop/.git/hooks'))).not.toContain('pre-commit');
});

/** A repository with one changed file, whose attributes name a filter. */
function repository(workspace: string, name: string, ...more: string[][]): void {
  const cwd = join(workspace, name);
  writeTree(cwd, { f: 'first\n', '.gitattributes': '* filter=x\n' });
  const identity = ['-c', 'user.name=Ann', '-c', 'user.email=ann@example.com'];
  for (const args of [['init', '-q'], ['add', '.'], ['commit', '-qm', 'One'], ...more]) {
    execFileSync('git', [...identity, ...args], { cwd, stdio: 'ignore' });
  }
  writeTree(cwd, { f: 'changed\n' });
}
