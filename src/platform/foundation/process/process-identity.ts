import { execFileSync } from 'node:child_process';
import { LAUNCHER_FILE } from '../install-tree.ts';

const OUR_NAMES = /(?:^|[/\\])(?:ostrel|vovazore|oos)(?:\.js|\.exe)?$/i;
const NODE = /(?:^|[/\\])node(?:js|\.exe)?$/i;

/** Whether a process is this program. A pid in a file may have passed to any other since, which must get no signal. */
export function processLooksLikeOstrel(pid: number): boolean {
  return isOstrelCommand(commandLineOf(pid));
}

/** True when the program or, under Node, the script is ours. One that merely names us in an argument is not. */
export function isOstrelCommand(command: string): boolean {
  // `ps` shows a path with blanks unquoted, so that it cannot be told from several words.
  if (command.startsWith(`${process.execPath} ${LAUNCHER_FILE}`)) return true;
  const [program = '', ...args] = (command.match(/"[^"]*"|\S+/g) ?? []).map((word) => word.replaceAll('"', ''));
  return OUR_NAMES.test(NODE.test(program) ? (args.find((arg) => !arg.startsWith('-')) ?? '') : program);
}

function commandLineOf(pid: number): string {
  const query = `(Get-CimInstance Win32_Process -Filter 'ProcessId=${pid}').CommandLine`;
  const [file, args] =
    process.platform === 'win32'
      ? ['powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', query]]
      : ['ps', ['-p', String(pid), '-o', 'command=']];
  try {
    return execFileSync(file, args, { encoding: 'utf8', stdio: 'pipe', timeout: 10_000, windowsHide: true }).trim();
  } catch {
    // What cannot be identified is left alone.
    return '';
  }
}
