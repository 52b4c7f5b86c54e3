/**
 * Gives the wording through which the model reads and edits its long-term memory: instructions
 * first, then listings, confirmations and refusals that name the next step. Entries are numbered
 * from 1, so in a file of 5 both 0 and 6 get the bad-index text. Listings print that number, and
 * replace and remove take it back as `index`. The closest-entry hint starts with its own line
 * break and fills {closest} right after a full stop, so an empty value leaves a complete sentence.
 * Write accepts empty text, which empties the file; its refusal is for missing content. The seven
 * action names recur in the unknown-action text and must match the description.
 */
export default {
  'memory.labelMemory': 'Agent notes',
  'memory.labelUser': 'About the user',
  'memory.labelPrinciples': 'Working principles',
  'memory.labelPrinciplesIndex': 'Index of working principles',
  'memory.principleIndexHint':
    'These are first lines only. When one bears on the task, read it whole with the memory tool: action "read", file "MEMORY-principles.md" and its index.',
  'memory.principleIndexItem': '{index}. {summary} ({size} characters)',
  'memory.toolDescription': `Read and change your long-term memory, which lasts across sessions. Store what will still matter later: the user's preferences and corrections, stable facts about their projects and environment, lessons that were hard to learn. No task progress, nothing that is easily looked up, no secrets. A reusable procedure belongs in a skill.
- Main files (target) are part of every prompt, so keep to one short fact per entry: user is who the user is and how they like to work, memory your own notes.
- Secondary files (file) hold longer material, read on demand: MEMORY-<topic>.md, PROJECT-<name>.md, USER-<topic>.md, APP-<id>.md (using an app), MEMORY-ostrel-app.md (building apps). Begin each entry there with a line "[tag] one-line summary". MEMORY-principles.md, your working principles, is in every prompt, too.
add appends an entry; if one on the subject exists, replace it. replace and remove pick an entry by index or old_text. list shows the main files, search finds the 5 best entries of all files, read gives a secondary file or, by index or query, entries of it. write replaces a secondary file whole: read it first.`,
  'memory.paramTarget': 'Default for changes: memory.',
  'memory.paramContent': 'The whole new entry, understandable without this conversation. write: the whole file.',
  'memory.paramOldText': 'replace, remove: exact text that occurs in just one entry.',
  'memory.paramIndex': "An entry's number, as list or search shows it.",
  'memory.paramQuery': 'search, read: a few short words; each is matched as a substring.',
  'memory.paramFile': 'A secondary file; for read and write, or in place of target.',
  'memory.paramFormat': 'json lists entries whole, and the secondary files.',
  'memory.listHeader': '{label} ({file}; entries: {count}; {pct}% full)',
  'memory.listEmpty': '(no entries)',
  'memory.entryLine': '{index}. {entry}',
  'memory.searchNone': 'No entry matches. Try fewer or shorter words.',
  'memory.updated': 'Memory updated ({action} in "{target}"). Entries: {count}; {pct}% full.',
  'memory.fileUpdated': 'Memory updated ({action} in {file}).',
  'memory.nearLimit':
    'At {pct}%, the file has reached its {threshold}% mark. Merge related entries and remove stale ones soon.',
  'memory.overLimit':
    'The file is over its limit of {limit} characters. Shrink it now: merge entries, remove stale ones, or move detail to a secondary file.',
  'memory.poisoned':
    'Not saved: the text reads like an attempt to steer the model. If it holds a real fact, state that fact plainly and try again.',
  'memory.secretBlocked':
    'Not saved: the text seems to hold a credential. Note where the credential is kept, not its value.',
  'memory.invalidTarget': '`target` must be "memory" or "user". For a secondary file, use `file`.',
  'memory.readInvalidFile':
    '`file` must name a secondary file: MEMORY-<topic>.md, USER-<topic>.md, PROJECT-<name>.md or APP-<id>.md. To see MEMORY.md and USER.md, use list.',
  'memory.readNotFound': 'There is no memory file {file}. List with format "json" names the files that exist.',
  'memory.addNeedsContent': 'add needs `content`: the text of the new entry.',
  'memory.replaceNeedsContent': 'replace needs `content`: the whole new entry. To delete an entry, use remove.',
  'memory.writeNeedsContent': 'write needs `content`: the whole text of the file. An empty text empties it.',
  'memory.badIndex': 'There is no entry {index}. Entries are numbered from 1, and the file has {total}.',
  'memory.needsSelector': 'Say which entry, with `index` or `old_text`.',
  'memory.multiMatch': '`old_text` occurs in {count} entries. Pick one with `index`:\n{entries}',
  'memory.noMatch': 'No entry contains `old_text`. Check the wording, or pick the entry with `index`.{closest}',
  'memory.closestHint': '\nThe closest is entry {index}: {entry}',
  'memory.searchNeedsQuery': 'search needs `query`: a few keywords.',
  'memory.unknownAction': 'Unknown action "{action}". Use add, replace, remove, list, search, read or write.',
} as const;
