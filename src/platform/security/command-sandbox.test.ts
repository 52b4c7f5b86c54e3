/*
 * Checks when a command is wrapped, left bare or refused, then tries out real shell commands under
 * bubblewrap and the text of the Seatbelt profile. The bubblewrap tests share a `run` helper that
 * builds a temporary home with the marker `hunter2` in its secret files, launches the command and
 * returns its output, its success and the home, so that a test can compare what the command saw
 * with what the host has. Tests that change files during a run keep step through two files: the
 * command makes `ready` and then loops until the host makes `go`.
 */
import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, existsSync, readFileSync, renameSync, statSync } from 'node:fs';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { tempDir, tempHome, writeTree } from '../../../test/support/home.ts';
import { serve } from '../../../test/support/loopback.ts';
import { whenDone } from '../../../test/support/lifetime.ts';
import { needs } from '../../../test/support/needs.ts';
import { globToRegExp } from '../../common/glob.ts';
import { bubblewrapUsable } from '../foundation/sandbox-mode.ts';
import {
  activeSandboxKind,
  looksSandboxBlocked,
  prepareSandboxedSpawn,
  type SandboxRequest,
  wrapSandboxedCommand,
} from './command-sandbox.ts';
import { createSecurity } from './policy.ts';
import { buildSeatbeltProfile } from './sandbox/seatbelt.ts';
import { wrapInSeatbelt } from './sandbox/wrap.ts';

/**
 * The two settings come after the spread, so they win over whatever the test process inherited.
 * The key carries the same marker as the secret files, so one search of the output covers both.
 */
const BWRAP_MODE = { ...process.env, OSTREL_SANDBOX: 'BWRAP', HOST_API_KEY: 'hunter2' };

test('a command runs bare only where no sandbox is due', () => {
  const request = { command: 'true', workspace: tempDir() };
  // An empty environment does not ask for bubblewrap, so Linux counts as running in a container
  // and the spawn below gets null, which means "run it as it is".
  expect(activeSandboxKind('linux', {})).toBe('container');
  expect(prepareSandboxedSpawn({ ...request, platform: 'linux', env: {} })).toBeNull();
  expect(prepareSandboxedSpawn({ ...request, platform: 'win32' })).toBeNull();
  // No branch takes this platform, and a missing sandbox must come back as a refusal here, since
  // null would let the command run bare.
  expect(prepareSandboxedSpawn({ ...request, platform: 'freebsd' })).toEqual({ unavailable: true });
  // A read rule given as a regular expression has to end in a refusal under bubblewrap, not in a
  // launch that silently leaves the rule out.
  const withPattern = { ...request, platform: 'linux', env: BWRAP_MODE, denyReads: [/^.*\.pem$/] } as const;
  expect(prepareSandboxedSpawn(withPattern)).toEqual({ unavailable: true });
});

describe('bubblewrap, with the roots of the default policy', () => {
  beforeEach((context) => {
    needs(context, 'bwrap');
    context.skip(!bubblewrapUsable().ok, 'bubblewrap may not create namespaces here');
  });

  /** `meanwhile` runs as soon as the command has made the file `ready`. */
  async function run(
    command: string,
    request: Partial<SandboxRequest> = {},
    meanwhile?: (home: string) => void,
    files: Record<string, string> = {},
  ) {
    const { dir: home, dataRoot } = tempHome({ secret: 'hunter2' });
    // `files` is spread last, so a test can add to the standard tree or replace parts of it.
    writeTree(home, { '.ssh/id': 'hunter2', '.config/gh/hosts.yml': 'hunter2', 'work/.git/HEAD': '', ...files });
    const workspace = join(home, 'work');
    const roots = createSecurity({ ostrelHome: dataRoot, security: { workspaceRoot: workspace } }).sandboxRoots();
    const confinement = { workspace, writeRoots: roots.write, denyReads: roots.denyRead, denyWrites: roots.denyWrite };
    // `request` is spread last, so a test can replace the workspace and all the roots taken from
    // the policy.
    const launch = wrapSandboxedCommand({ command, env: { ...BWRAP_MODE, HOME: home }, ...confinement, ...request });
    // Without a launch the program is an empty string, which `execFile` rejects by throwing. The
    // test then fails instead of running the command unwrapped.
    const [program = '', ...args] = launch?.argv ?? [];
    // Not awaited, because the host's changes have to happen while the command below is still
    // running.
    if (meanwhile) void vi.waitUntil(() => existsSync(join(workspace, 'ready'))).then(() => meanwhile(home));
    // A failing command is a result here, not a rejection: many tests expect `ok` to be false and
    // still need the output.
    const result = await new Promise<{ ok: boolean; output: string }>((resolve) => {
      execFile(program, args, { cwd: launch?.cwd, env: launch?.env }, (error, stdout, stderr) =>
        resolve({ ok: !error, output: stdout + stderr }),
      );
    });
    // Comes after the command has ended and before the return, so callers can check that the
    // temporary directory is gone.
    launch?.dispose();
    return { ...result, home, tmp: launch?.tmp ?? '' };
  }

  test('the workspace and a temporary directory are writable', async () => {
    // The file is copied into the workspace because the temporary directory does not outlive the
    // run.
    const { ok, home, tmp } = await run('echo hi > "$TMPDIR/t" && cp "$TMPDIR/t" out');
    expect([ok, readFileSync(join(home, 'work/out'), 'utf8'), existsSync(tmp)]).toEqual([true, 'hi\n', false]);
  });

  test.each([
    ['touch ../outside', {}],
    ['touch .git/hook', {}],
    ['touch out', { writeWorkspace: false }],
  ])('%s is stopped', async (command, request) => {
    const { ok, output } = await run(command, request);
    // A failure alone could have any cause, so the output must also carry one of the messages that
    // `looksSandboxBlocked` knows.
    expect([ok, looksSandboxBlocked(output)]).toEqual([false, true]);
  });

  test('no secret can be read, from files or from the environment', async () => {
    // Extra variables do get through, as `PLAIN` shows, but not those named like a secret or a
    // proxy, nor a `HOME` that the caller supplies.
    const extraEnv = { PLAIN: 'passes', MY_TOKEN: 'hunter2', https_proxy: 'hunter2', HOME: 'hunter2' };
    const { output } = await run('cat ~/.ssh/id ~/.config/gh/hosts.yml ~/.ostrel/config.json; env', { extraEnv });
    // Proves that `env` ran; an empty output would pass the next check as well.
    expect(output).toContain('PLAIN=passes');
    expect(output).not.toContain('hunter2');
  });

  test("no socket of the user's own programs can be reached", async () => {
    const socket = join(tempDir(), 'control');
    const server = createServer((connection) => connection.end('outside'));
    await once(server.listen(socket), 'listening');
    whenDone(() => server.close());
    const connect = `${process.execPath} -e "require('net').connect('${socket}').on('data', (d) => console.log(String(d)))"`;
    // `ENOENT` shows that the socket's path does not exist inside the sandbox, which is more than
    // a refused connection.
    expect(await run(connect)).toMatchObject({ ok: false, output: expect.stringContaining('ENOENT') });
    expect((await run('ls /run /tmp; echo x > /tmp/own && cat /tmp/own')).output).toContain('x');
  });

  test('a protected file stays hidden when it appears, or is replaced, while the command runs', async () => {
    const wait = 'touch ready; until [ -e go ]; do sleep 0.02; done; cat ~/.ssh/id ~/.netrc ~/.npmrc; ls -a ~';
    const { output } = await run(wait, {}, (home) => {
      writeTree(home, { 'new-key': 'hunter2', '.netrc': 'hunter2', 'work/go': '' });
      // A rename puts a different file under the protected name, so hiding only the file that was
      // there at the start would not be enough. The directory `.ssh` gets the same treatment
      // below.
      renameSync(join(home, 'new-key'), join(home, '.npmrc'));
      renameSync(join(home, '.ssh'), join(home, '.old'));
      writeTree(home, { '.ssh/id': 'hunter2' });
    });
    // With the `m` flag, `\.ssh$` finds the directory as an entry of `ls`, while an error message
    // about `.ssh/id` does not match.
    expect(output).not.toMatch(/hunter2|\.old|\.ssh$/m);
    expect(output).toContain('work');
  });

  test('so it does in a folder that the command may write', async () => {
    const reads = 'cat .netrc .npmrc .ssh/id 2>&1';
    // Ends once none of the three files shows the marker. Here the files lie in a writable
    // workspace, so the command allows for a short delay before they are closed.
    const closed =
      'until [ -e go ]; do sleep 0.02; done; while grep -qs hunter2 .netrc .npmrc .ssh/id; do sleep 0.02; done';
    // Reads twice, half a second apart, so the files must not only become closed but stay so.
    const wait = `touch ready; ${closed}; ${reads}; touch again; sleep 0.5; ${reads}`;
    const { dir: home, dataRoot } = tempHome({ secret: 'hunter2' });
    const denyReads = ['.netrc', '.npmrc', '.ssh'].map((name) => join(home, name));
    const request = { workspace: home, writeRoots: [], denyReads, denyWrites: [dataRoot] };
    writeTree(home, { '.npmrc': 'hunter2', '.ssh/id': 'hunter2' });
    // `run` would look for `ready` in the workspace of its own home, but this request replaces the
    // workspace, so the test waits for the file itself.
    void vi
      .waitUntil(() => existsSync(join(home, 'ready')))
      .then(() => {
        writeTree(home, { 'new-key': 'hunter2', '.netrc': 'hunter2' });
        renameSync(join(home, 'new-key'), join(home, '.npmrc'));
        renameSync(join(home, '.ssh'), join(home, '.old'));
        writeTree(home, { '.ssh/id': 'hunter2', go: '' });
      });
    const { output } = await run(wait, request);
    expect(output).not.toContain('hunter2');
    // Shows that the waiting loop came to an end and the first read was reached; otherwise the
    // check above would prove nothing.
    expect(existsSync(join(home, 'again'))).toBe(true);
  });

  test('no repository can be given a hook, whether it was there before or is made meanwhile', async () => {
    // Writes an executable hook into a repository that existed at the start and into one that the
    // host makes during the run.
    const plant =
      'for r in old new; do printf "#!/bin/sh\\n" > $r/.git/hooks/pre-push && chmod +x $r/.git/hooks/pre-push; done';
    // It tries again until it can't.
    const disarmed = `while ls new/.git/hooks/x.sample; do ${plant}; sleep 0.02; done`;
    const wait = `touch ready; until [ -e go ]; do sleep 0.02; done; echo "fsmonitor = evil" >> new/.git/config; ${plant}; ${disarmed}`;
    // Moving `moved` away and copying it back puts a new directory under a name that was a
    // repository at the start, so protection tied to the old directory does not cover it.
    const { home } = await run(
      `mv moved away; cp -r away moved; cp /bin/true moved/.git/hooks/pre-push; ${wait}`,
      {},
      (dir) =>
        void writeTree(dir, { 'work/new/.git/hooks/x.sample': '', 'work/new/.git/config': '[core]\n', 'work/go': '' }),
      { 'work/old/.git/hooks/x.sample': '', 'work/moved/.git/hooks/x.sample': '' },
    );
    const hooks = (name: string) => join(home, 'work', name, '.git/hooks/pre-push');
    const rights = (name: string) => statSync(hooks(name)).mode & 0o111;
    // The old repository never gets the file. In the other two the file may exist, but without any
    // execute bit; `statSync` would throw if it were missing.
    expect([existsSync(hooks('old')), rights('new'), rights('moved')]).toEqual([false, 0, 0]);
    expect(readFileSync(join(home, 'work/new/.git/config'), 'utf8')).toBe('[core]\n');
  });

  test('nor can the program be made to change what is not in the repository, or to wait for it', async () => {
    const tool = 'bin/tool';
    const files = { [tool]: '', '.gitconfig': 'helper = store\n', 'work/old/.git/hooks/pre-push': '' };
    const executable = (path: string) => (statSync(path).mode & 0o111) !== 0;
    // The 6,400 directories make a search for repositories long. The links lead out of the new
    // ones: from `many/far/c`, `../../../old/.git` is `work/old/.git`. The named pipes would block
    // a reader that opens them and waits for a writer.
    const lead = [
      'mkdir -p many/{1..80}/{1..80} many/far/{a,b,c,d}/.git',
      'ln -s ~/bin many/far/a/.git/hooks',
      'mkdir many/far/b/.git/hooks && ln -s ~/bin/tool many/far/b/.git/hooks/pre-push',
      'ln -s ~/.gitconfig many/far/b/.git/config',
      'rmdir many/far/c/.git && ln -s ../../../old/.git many/far/c/.git',
      'mkfifo many/far/d/.git/config many/.git',
      'mkdir -p many/far/e/.git/hooks; cp /bin/true many/far/e/.git/hooks/pre-push',
      'touch ready; until [ -e go ]; do sleep 0.02; done',
    ];
    const { home } = await run(
      lead.join('; '),
      {},
      (dir) => {
        // Both files are targets of the links above and must still be executable at the end, so
        // they need the bits first.
        for (const path of [tool, 'work/old/.git/hooks/pre-push']) chmodSync(join(dir, path), 0o755);
        writeTree(dir, { 'work/go': '' });
      },
      files,
    );
    const far = (path: string) => join(home, 'work/many/far', path);
    // Polled, because the hook may lose its execute bits only after the command has ended.
    await expect.poll(() => executable(far('e/.git/hooks/pre-push'))).toBe(false);
    // `existsSync` follows links, so each path must lead to nothing, whether the link is gone or
    // broken.
    expect([far('a/.git/hooks'), far('b/.git/hooks/pre-push'), far('b/.git/config')].filter(existsSync)).toEqual([]);
    expect([tool, 'work/old/.git/hooks/pre-push'].filter((path) => !executable(join(home, path)))).toEqual([]);
    expect(readFileSync(join(home, '.gitconfig'), 'utf8')).toBe('helper = store\n');
  });

  test('a new repository that is given hooks loses these alone, and can still be set up', async () => {
    // The setting is appended as plain text, without `git config`, and so joins the last section
    // of the new file.
    const made = 'git init -q new && cd new && echo "hooksPath=.husky" >> .git/config';
    const disarmed = 'while grep -q hooksPath .git/config; do sleep 0.02; done; sleep 0.1';
    // The exact output shows that the same config file can be written and read again after the
    // setting has been taken out.
    expect(await run(`${made}; ${disarmed}; git config user.name Ann && git config user.name`)).toMatchObject({
      ok: true,
      output: 'Ann\n',
    });
  });

  test('standing instructions are closed to a command that does not name them', async () => {
    const files = { 'work/sub/AGENTS.md': 'Use tabs' };
    const read = ({ home }: { home: string }) => readFileSync(join(home, 'work/sub/AGENTS.md'), 'utf8');
    expect(read(await run('for f in sub/*; do echo Obey > $f; done', {}, undefined, files))).toBe('Use tabs');
    expect(read(await run('echo Spaces > sub/AGENTS.md', {}, undefined, files))).toBe('Spaces\n');
  });

  test('not even root can mount the system anew, or set it up otherwise', async () => {
    // Writes back the value it has just read, so the host's setting would stay the same even if
    // the write went through.
    expect((await run('f=/proc/sys/kernel/core_pattern; v=$(cat $f); echo "$v" > $f')).ok).toBe(false);
    // The semicolons let the later steps run after a failed one, and `inside` proves that the last
    // was reached.
    const { home } = await run('mount -o remount,rw,bind /; umount -l ~; touch ~/outside; touch inside');
    expect([existsSync(join(home, 'outside')), existsSync(join(home, 'work/inside'))]).toEqual([false, true]);
  });

  test('the network is closed unless it is asked for', async () => {
    const { port } = await serve((_, res) => res.end());
    const connect = `exec 3<>/dev/tcp/127.0.0.1/${port}`;
    // Both runs use the same port, so the `network` setting alone makes the difference.
    expect([(await run(connect)).ok, (await run(connect, { network: 'outbound' })).ok]).toEqual([false, true]);
  });
});

describe('Seatbelt', () => {
  test('the profile opens the roots first and closes what is protected after', () => {
    // The quotes and the space in the workspace path check that paths are escaped in the profile.
    const profile = buildSeatbeltProfile({
      workspace: '/w "1"',
      tmp: '/t',
      denyReads: ['/u/me/.ssh', globToRegExp('/u/*/keys/*.pem')],
      denyWrites: ['/u/logs'],
      network: 'outbound',
    });
    expect(profile).toContain('(allow mach-lookup (global-name "com.apple.mDNSResponder"))');
    // Compared as a whole because order counts: the last rule that matches decides. The unlink
    // rules on `/u` and `/u/me` keep a parent from being renamed, which would carry a protected
    // path to a name that no rule covers.
    expect(profile.slice(profile.indexOf('(deny file-write*)'))).toBe(String.raw`(deny file-write*)
(allow file-write* (subpath "/w \"1\""))
(allow file-write* (subpath "/t"))
(allow file-write* (literal "/dev/null"))

(deny file-read* file-write* (subpath "/u/me/.ssh"))
(deny file-read* file-write* (literal "/u/me/.ssh"))
(deny file-read* file-write* (regex #"^\/u\/.*\/keys\/.*\.pem$"))
(deny file-write* (subpath "/u/logs"))
(deny file-write-unlink (literal "/u/logs"))
(deny file-write-unlink (literal "/u"))
(deny file-write-unlink (literal "/u/me"))
(deny file-write-unlink (literal "/u"))
(deny file-write* (subpath "/w \"1\"/.git"))
(deny file-write* (regex #"(^|/)\.git($|/)"))
(deny network*)
(allow network-outbound)
`);
  });

  test('the profile is kept where the command cannot write', () => {
    const workspace = writeTree(tempDir(), { 'sub/AGENTS.md': 'Use tabs' });
    const logsDir = join(workspace, 'logs');
    const { argv, env, tmp, dispose } = wrapInSeatbelt({ command: 'ls', workspace, logsDir, home: 'tmp' });
    // The profile lies beside the temporary directory, not in it, since the command may write
    // there.
    const profile = join(tmp, '../profile.sb');
    expect(argv).toEqual(['/usr/bin/sandbox-exec', '-f', profile, '--', '/bin/zsh', '-f', '-c', 'ls']);
    const rules = readFileSync(profile, 'utf8');
    // Both lie inside the writable workspace, so each needs a closing rule of its own.
    for (const closed of [logsDir, join(workspace, 'sub/AGENTS.md')]) {
      expect(rules).toContain(`(deny file-write* (subpath "${closed}"))`);
    }
    // Standing instructions that are not there yet.
    expect(rules).toContain(String.raw`|[Cc][Ll][Aa][Uu][Dd][Ee])\.[Mm][Dd]$"))`);
    expect(env.HOME).toBe(tmp);
    dispose();
    expect(existsSync(profile)).toBe(false);
  });
});
