import { spawn } from 'node:child_process';
import { dirname } from 'node:path';
import { probe } from './file-probe.ts';
import { expandHome } from './paths.ts';

export interface OpenCommand {
  file: string;
  args: string[];
}

export interface OpenOptions {
  /** Show the path in the file manager instead of opening it. */
  reveal?: boolean;
  platform?: NodeJS.Platform;
}

/** The command that opens or reveals a path, or null for a blank one. No command interpreter ever sees the path. */
export function localOpenCommand(
  path: string,
  { reveal = false, platform = process.platform }: OpenOptions = {},
): OpenCommand | null {
  const target = expandHome(path.trim());
  if (!target) return null;
  if (platform === 'win32') {
    return reveal
      ? { file: 'explorer', args: [`/select,${target}`] }
      : { file: 'rundll32', args: ['url.dll,FileProtocolHandler', target] };
  }
  // A leading dash would be read as an option.
  const operand = target.startsWith('-') ? `./${target}` : target;
  if (platform === 'darwin') return { file: 'open', args: reveal ? ['-R', operand] : [operand] };
  return { file: 'xdg-open', args: [reveal && !probe(operand)?.isDirectory() ? dirname(operand) : operand] };
}

function succeeds({ file, args }: OpenCommand): Promise<boolean> {
  return new Promise<boolean>((resolve, reject) => {
    spawn(file, args, { stdio: 'ignore' })
      .once('error', reject)
      .once('exit', (status) => resolve(status === 0));
  }).catch(() => false);
}

/** Opens a path with its default program, or reveals it. With `OSTREL_DRY_OPEN=1` nothing starts. */
export async function openLocalPath(path: string, options: OpenOptions = {}): Promise<boolean> {
  const command = localOpenCommand(path, options);
  if (!command) return false;
  if (process.env.OSTREL_DRY_OPEN === '1') return true;
  // Explorer exits with a non-zero status even when it has done its work.
  return (await succeeds(command)) || command.file === 'explorer';
}

/** Opens a URL in the system's browser. Every platform's launcher takes a URL where it takes a path. */
export function openExternalUrl(url: string): Promise<boolean> {
  return openLocalPath(url);
}
