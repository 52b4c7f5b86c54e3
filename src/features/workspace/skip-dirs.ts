/** Directories of dependencies, build output and tool state: listings show them, but no walk enters them. */
export const SKIP_DIRS: ReadonlySet<string> = new Set([
  '.git',
  'node_modules',
  '__pycache__',
  '.venv',
  'venv',
  'dist',
  'build',
  '.next',
  '.nuxt',
  'target',
  '.cache',
  '.idea',
  '.vscode',
]);
