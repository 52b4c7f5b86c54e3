/**
 * Covers skills from the prompt that lists them to the tool's description, parameters, results and
 * errors. Several entries are fragments whose leading space or comma matters: the scope "local"
 * followed by the disabled mark gives "[local, disabled]", and the folder note follows a list item
 * directly. The two evolve texts are alternatives, one asking before a skill is saved and one
 * saving it unasked, so sending both would contradict itself. Line ranges include both ends and
 * count the front matter, so 3 to 5 means three lines of the whole file. The tool description and
 * the errors must name the same actions.
 */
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
  'skills.toolDescription': `List, read and maintain skills: reusable procedures, each a folder with a SKILL.md. Facts and preferences belong in memory.
- read a skill before you follow it, and open the files it mentions with read_file.
- write creates a local skill, or replaces its SKILL.md whole. A good skill says when it applies, gives the steps with the exact commands that worked, names the pitfalls and says how to check the result. No secrets.
- edit changes part of one, by old_string with new_string, edits, or line_edits.
- remove deletes the whole folder for good.
Only local skills can be changed. To adapt a shared one, write a local skill of the same name, which takes its place.`,
  'skills.paramName': 'A new one is short, such as release-notes.',
  'skills.paramDescription':
    'write: what it does and when to use it, in one line. Later sessions choose the skill by this alone.',
  'skills.paramContent': 'write: the document in Markdown, without front matter.',
  'skills.paramOldString': 'edit: copied from the document, with enough around it to occur only once.',
  'skills.paramNewString': '',
  'skills.paramReplaceAll': '',
  'skills.paramEdits': 'edit: all or none.',
  'skills.paramLineEdits':
    'edit: line ranges, both ends included, front matter counted. verify_first_line and verify_last_line guard against stale numbers.',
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
