import { basename } from 'node:path';

const DESKTOP_ALIASES = ['vovazore', 'oos'];

/** The words after the program's name. Under one of its aliases, the program opens the desktop. */
export function normalizeArgv([, invokedAs = '', ...args]: string[] = process.argv): string[] {
  const name = basename(invokedAs.toLowerCase()).replace(/\.(?:cmd|exe|ps1|[cm]?js)$/, '');
  if (!DESKTOP_ALIASES.includes(name)) return args;
  return [...(args[0] === 'web' ? [] : ['web']), ...args, ...(args.includes('--open') ? [] : ['--open'])];
}
