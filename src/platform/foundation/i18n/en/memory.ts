export default {
  'memory.labelMemory': 'Agent notes',
  'memory.labelUser': 'About the user',
  'memory.labelPrinciples': 'Working principles',
  'memory.labelPrinciplesIndex': 'Index of working principles',
  'memory.principleIndexHint':
    'These are first lines only. When one bears on the task, read it whole with the memory tool: action "read", file "MEMORY-principles.md" and its index.',
  'memory.principleIndexItem': '{index}. {summary} ({size} characters)',
  'memory.toolDescription': `Read and change your long-term memory, which lasts across sessions and which the user can read and edit. Store what will still matter later: the user's preferences and corrections, stable facts about their projects and environment, and lessons that were hard to learn. Do not store task progress, what is easily looked up, or secrets (these are refused). A reusable procedure belongs in a skill.

Where things go:
- Main files, chosen by \`target\`, are part of every prompt, so keep to one short fact per entry: "user" (USER.md: who the user is and how they like to work) and "memory" (MEMORY.md: your own notes; the default).
- Secondary files, chosen by \`file\`, hold longer material and are read on demand: MEMORY-<topic>.md, PROJECT-<name>.md, USER-<topic>.md, APP-<id>.md (experience with one app) and MEMORY-ostrel-app.md (experience of building apps). MEMORY-principles.md holds general working principles and is also part of every prompt, as an index once it is long. Begin each entry of a secondary file with a line "[tag] one-line summary"; text without a tag joins the entry before it.

Actions:
- add: append \`content\` as a new entry. If an entry on the subject exists, replace it instead.
- replace, remove: pick one entry by \`index\` or by \`old_text\`. Replace swaps the whole entry for \`content\`. Numbers shift after a removal.
- list: the numbered entries of the main files, shortened, with their usage.
- search: the 5 best entries of all files for the words of \`query\`.
- read: a whole secondary file, or with \`index\` or \`query\` single entries of it.
- write: replace a whole secondary file with \`content\`. Read it first.

A change of a main file reports how full it is. When it nears its limit, merge related entries, drop stale ones and move detail to a secondary file.`,
  'memory.paramTarget':
    'The main file: "memory" (your notes) or "user" (facts about the user). Changes default to "memory"; list shows both unless one is named. Not used when `file` is given.',
  'memory.paramContent':
    'For add and replace, the whole new entry, written to make sense without this conversation. For write, the whole text of the file; an empty text empties it.',
  'memory.paramOldText': 'For replace and remove: a piece of text, exact in case, that occurs in just one entry.',
  'memory.paramIndex':
    'The number of an entry, from 1, as list or search shows it. It wins over `old_text` and `query`.',
  'memory.paramQuery':
    'For search, or for read within one file: keywords separated by spaces. Each is matched as a substring, case aside, so give short words rather than a sentence.',
  'memory.paramFile':
    'The name of a secondary file, such as "PROJECT-website.md": it starts with MEMORY-, USER-, PROJECT- or APP- and ends in .md. Needed for read and write; with add, replace and remove it takes the place of `target`.',
  'memory.paramFormat':
    'The form of the result: "text" (the default) or "json". A JSON list has the entries whole and names the secondary files too.',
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
