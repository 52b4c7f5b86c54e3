export default {
  'skills.promptIntro':
    "Skills are tested procedures for particular kinds of work. Only their descriptions are listed here. When the task fits one, or the user names one, read its SKILL.md before you start (with the `skills` tool, or by its path) and follow it. Paths inside a skill are relative to its folder. Don't read skills that the task doesn't call for.",
  'skills.promptDir': 'In {dir}:',
  'skills.promptItem': '- {name}: {description} ({path})',
  'skills.promptFolderNote': ' [its folder is named "{folder}"]',
  'skills.promptOmitted': 'Skills not shown here: {count}. The `skills` tool lists them all.',
  'skills.evolveAsk':
    "When you have worked out a procedure that took real effort and is likely to be needed again, or found a mistake in one of the user's skills, finish the task and then offer in one sentence to save or correct the skill. Write it only if the user agrees.",
  'skills.evolveAuto':
    "When you have worked out a procedure that took real effort and is likely to be needed again, or found a mistake in one of the user's skills, finish the task, save or correct the skill with the `skills` tool, and mention that you did. Improve an existing skill rather than adding a similar one, and save only what you saw work.",
  'skills.toolDescription': `List, read and maintain skills: reusable procedures, each a folder with a SKILL.md. For facts and preferences use \`memory\` instead.

- list: every known skill with its description, its path, and whether it is local, shared or disabled.
- read: a skill's SKILL.md and the names in its folder. Read a skill before you follow it, and open the files it mentions with read_file.
- write: create a local skill, or replace its SKILL.md whole, from \`name\`, \`description\` and \`content\`. A good skill says when it applies, gives the steps with the exact commands that worked, names the pitfalls and says how to check the result. Keep secrets out of it.
- edit: change part of a local skill's SKILL.md, in exactly one way for each call: \`old_string\` with \`new_string\`, or \`edits\`, or \`line_edits\`. Returns the changed lines. Prefer it to write for small corrections.
- remove: delete a local skill's folder with everything in it. This cannot be undone.

Only local skills, those in the user's own skills directory, can be changed here. To adapt a shared skill, write a local one of the same name, which then takes its place.`,
  'skills.paramName':
    'The name of the skill; needed for all actions but list. For a new skill choose a short lower-case name with hyphens, such as "release-notes".',
  'skills.paramDescription':
    'For write: one line on what the skill does and when to use it. Later sessions choose the skill by this line alone.',
  'skills.paramContent':
    'For write: the document in Markdown. Front matter is made from `name` and `description`, unless the text begins with its own "---" block.',
  'skills.paramOldString':
    'For edit: the text to replace, copied from the document, with enough around it to occur only once.',
  'skills.paramNewString': 'For edit: the text to put in place of `old_string`; empty to delete it.',
  'skills.paramReplaceAll': 'For edit: replace every occurrence of `old_string`. False by default.',
  'skills.paramEdits': 'For edit: several replacements, applied all together or not at all.',
  'skills.paramLineEdits':
    'For edit: line ranges to replace with `new_string`, counted from 1 with both ends included, front matter too. Give `verify_first_line` and `verify_last_line`, the present text of those lines, to guard against stale numbers.',
  'skills.none': 'There are no skills yet. Create one with the action "write".',
  'skills.listItem': '- {name} [{scope}]: {description} ({path})',
  'skills.local': 'local',
  'skills.shared': 'shared',
  'skills.disabledMark': ', disabled',
  'skills.total': 'Skills in all: {count}',
  'skills.dirCount': '  {dir}: {count}',
  'skills.readHeader': 'Skill folder (relative paths below start here): {dir}\nDocument: {path}',
  'skills.readListing': 'In the folder: {listing}',
  'skills.readListingMore': ', and {count} more',
  'skills.saved': 'Saved the skill "{name}" to {file}.',
  'skills.deleted': 'Deleted the skill "{name}" and its folder.',
  'skills.unknownAction': 'Unknown action "{action}". Use list, read, write, edit or remove.',
  'skills.readNeedsName': 'read needs `name`. The action "list" shows the names.',
  'skills.editNeedsName': 'edit needs `name`: the local skill to change.',
  'skills.removeNeedsName': 'remove needs `name`: the local skill to delete.',
  'skills.notFound': 'There is no skill named "{name}". The action "list" shows the names.',
  'skills.localNotFound':
    'There is no local skill named "{name}". Shared skills cannot be changed here; to adapt one, write a local skill of the same name.',
  'skills.invalidName': 'write needs `name`, such as "release-notes".',
  'skills.writeNeedsContent': 'write needs `content`: the document in Markdown.',
  'skills.folderTaken':
    'Not saved: the folder "{folder}" holds another skill, "{name}". Choose a different name, or use exactly that one to replace it.',
  'skills.editUsage': 'edit takes exactly one of these: `old_string` with `new_string`, `edits`, or `line_edits`.',
  'skills.readFailed': 'Could not read the skill: {message}',
  'skills.saveFailed': 'Could not save the skill: {message}',
  'skills.deleteFailed': 'Could not delete the skill: {message}',
} as const;
