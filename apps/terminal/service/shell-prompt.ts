import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { basename, join } from 'node:path';

export interface ShellOptions {
  args: string[];
  env: Record<string, string>;
  /** Removes the start-up files. */
  cleanup: () => void;
}

const quote = (text: string): string => `'${text.replaceAll("'", String.raw`'\''`)}'`;

const lines = (...text: string[]) => `${text.join('\n')}\n`;

/** Both files of zsh: they run the user's own from the user's own directory, and then set the prompt. */
function zshFiles(dir: string, own: string): Record<string, string> {
  return {
    '.zshenv': lines(
      `ZDOTDIR=${quote(own)}`,
      '[[ -r "$ZDOTDIR/.zshenv" ]] && source "$ZDOTDIR/.zshenv"',
      'export OSTREL_USER_ZDOTDIR="$ZDOTDIR"',
      `ZDOTDIR=${quote(dir)}`,
    ),
    '.zshrc': lines(
      'ZDOTDIR="$OSTREL_USER_ZDOTDIR"',
      'unset OSTREL_USER_ZDOTDIR',
      // Some systems have put the history beside these files by now.
      `[[ "$HISTFILE" == ${quote(dir)}/* ]] && HISTFILE="$ZDOTDIR/\${HISTFILE:t}"`,
      '[[ -r "$ZDOTDIR/.zshrc" ]] && source "$ZDOTDIR/.zshrc"',
      "PROMPT='%n@%m %# '",
      "RPROMPT=''",
    ),
  };
}

const bashFiles = (home: string) => ({
  bashrc: lines(
    `[ -r ${quote(join(home, '.bashrc'))} ] && . ${quote(join(home, '.bashrc'))}`,
    String.raw`PS1='\u@\h\$ '`,
  ),
});

/** What zsh and bash are started with, so that they are as the user has set them up, but for a short prompt. */
export function terminalShellOptions(program: string, env: NodeJS.ProcessEnv = process.env): ShellOptions {
  const shell = basename(program);
  if (shell !== 'zsh' && shell !== 'bash') return { args: [], env: {}, cleanup: () => {} };
  const home = env.HOME || homedir();
  const dir = mkdtempSync(join(tmpdir(), 'ostrel-terminal-'));
  const cleanup = () => rmSync(dir, { recursive: true, force: true });
  try {
    const files = shell === 'zsh' ? zshFiles(dir, env.ZDOTDIR || home) : bashFiles(home);
    for (const [name, text] of Object.entries(files)) writeFileSync(join(dir, name), text, { mode: 0o600 });
  } catch (error) {
    cleanup();
    throw error;
  }
  if (shell === 'zsh') return { args: [], env: { ZDOTDIR: dir }, cleanup };
  return { args: ['--rcfile', join(dir, 'bashrc')], env: {}, cleanup };
}
