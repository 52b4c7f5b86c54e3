/**
 * Explains why a path or a web address was refused, and mostly adds what to do instead, so that
 * the reader does not simply retry. The path texts have three strengths that must stay distinct:
 * audit logs are closed even with full access, start-up files and .git are closed without it, and
 * apps, instruction files or paths outside the workspace need the user's approval. Softening one
 * of them would promise a way through that the wording now rules out. In the fetch texts, the 20
 * redirects are written out rather than passed in a slot, so the number must change together with
 * the limit it reports.
 */
export default {
  'security.invalidPath':
    'The path is missing or is not text. Give a path relative to the workspace, or an absolute one.',
  'security.writeAuditLogDenied':
    'The audit logs, and the folders that hold them, cannot be written to, even with full access. Choose another path.',
  'security.hostOstrelDenied':
    'This path belongs to the desktop host or to another account and is not available to this one.',
  'security.readDenied':
    'Access to {path} is denied: it may hold credentials and is protected by the security policy. Do not look for another way to read it; ask the user for what you need.',
  'security.knowledgeBlobWrite':
    "A knowledge base's stored attachments cannot be changed directly. Use the knowledge tool to add or replace them.",
  'security.writeStartupDenied':
    'Shell start-up files and login settings cannot be written without full access. Show the user the change, so that they can make it.',
  'security.writeGitDenied':
    "Git's internal files (.git) cannot be written without full access. Change the files of the working tree instead.",
  'security.writeOstrelHomeDisabled':
    'Writing to the data folder is turned off (security.allowOstrelHome). Write inside the workspace instead.',
  'security.pathNotFound': 'The path does not exist. List its folder to check the name.',
  'security.writeOutsideWorkspace':
    "The path is outside the workspace ({workspace}), so writing to it needs the user's approval.",
  'security.writeApp':
    "Apps run with the user's rights, so writing one needs the user's approval. Write it with write_file or edit_file, which ask for it once in a conversation.",
  'security.writeInstructions':
    "Instruction files and skills stand in every later conversation, so writing one needs the user's approval. Write it with write_file, edit_file or skills, which ask for it.",
  'security.notDirectory': 'The path is not a folder.',

  'builtin.fetchInvalidUrl':
    '"{url}" is not a valid address ({message}). Give it in full, beginning with http:// or https://.',
  'builtin.fetchBadScheme': 'Only http and https addresses can be fetched: {url}',
  'builtin.fetchBlockedAddress':
    '{url} was not fetched, because it leads to a local or private address ({address}). The user can allow its host in security.fetchAllowHosts.',
  'builtin.fetchResolveFailed':
    'The host {host} could not be resolved ({message}). Check its spelling and the network connection.',
  'builtin.fetchRedirectRefused': '{url} answered with a redirect, which this request does not allow.',
  'builtin.fetchTooManyRedirects':
    'Stopped after 20 redirects. The site may be redirecting in a loop, or may need a login.',
} as const;
