/**
 * Provides the English output for administering knowledge bases: import and service errors, the
 * label of the service process, and the help and result lines of the command line. The usage text
 * is one string whose \n and runs of spaces form the columns; the syntax of import is too long for
 * its column, so its description moves to the next line. Commands, flags and the exit code 2 for
 * damage are promises made in words, which must change together with the commands themselves.
 */
export default {
  'knowledge.importNoSource': 'There is no folder or ZIP file at {path}. A relative path starts at the workspace root.',
  'knowledge.importNothing':
    'There is nothing to import at {path}: no export, no backup and no Markdown or text files.',
  'knowledge.importBadManifest':
    'This is not a knowledge package of version 3 (its manifest says version {version}). Export the base again with a current release.',
  'knowledge.nodeMissing':
    'The knowledge service needs Node.js, which was not found. Install it, or set knowledge.service.enabled to false.',
  'knowledge.serviceExit':
    'The knowledge service stopped unexpectedly ({code}) and is restarting. Try again in a moment.',
  'knowledge.serviceError': 'The knowledge service could not be reached: {error}',
  'web.proc.knowledge': 'Knowledge service',
  'web.proc.knowledgeRole': 'Searches, imports and indexes the knowledge bases',

  'knowledge.cliUsage':
    'Usage: ostrel kb <command>\n\n  list                                   List the knowledge bases\n  ls                                     List them with their size on disk\n  find <words>                           Find a base by title or id\n  get <kb> <entry id> | --path <A/B>     Print an entry as Markdown\n  export <kb> [--out <path>] [--zip]     Write a base as a folder or a ZIP file\n  import <path> [--id <id>] [--title <title>] [--force]\n                                         Read an export, a backup or a folder of Markdown files\n  backup <kb> <folder>                   Copy a base, also while it is in use\n  check <kb>                             Look for damage; exits with 2 if there is any\n  reindex <kb>                           Bring the search indexes up to date\n  normalize-titles <kb> [--apply]        Find headings that repeat or hold the title\n  plugins                                Show the provider plugins\n\nRelative paths start at the workspace root.',
  'knowledge.cliLsLine': '{id}  {title} (entries: {count}; {size})',
  'knowledge.cliFindLine': '{id}  {title}  {dir}',
  'knowledge.cliFindNone': 'No knowledge base matches "{kw}".',
  'knowledge.cliGetNone': 'No such entry: {ref}',
  'knowledge.cliExported': 'Exported {id} to {path} (files: {files}).',
  'knowledge.cliImported': 'Imported {id} (files: {files}; entries indexed: {entries}).',
  'knowledge.cliBackedUp': 'Backed up {id} to {path} (database: {size}; attachment files: {blobs}).',
  'knowledge.cliCheckSummary':
    '{id}: integrity {integrity}; unused files: {orphans}; missing files: {missing}; lost parents: {parents}',
  'knowledge.cliCheckOrphan': '- Nothing refers to {path}',
  'knowledge.cliCheckMissing': '- The attachment {name} of {id} has lost its file {blob}',
  'knowledge.cliCheckParent': '- The parent {parent} of {kind} {id} does not exist',
  'knowledge.cliNormalizeTitlesLine': '[{kind}] {kb}/{id}  title "{oldTitle}", heading "{h1}"',
  'knowledge.cliNormalizeTitlesSummary':
    'Headings that repeat the title (A): {a}. Headings that should be the title (B): {b}. Only --apply changes them.',
  'knowledge.cliNormalizeTitlesApplied': 'Entries changed: {n}.',
  'knowledge.cliPlugins': 'Provider plugins: {enabled}; allowed: {allow}; folder: {dir}',
  'knowledge.cliPluginsNone': 'No plugins were found.',
} as const;
