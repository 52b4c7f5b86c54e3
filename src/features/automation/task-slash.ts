/*
 * Translates one typed line into an action name and arguments for handleTasksAction, which does
 * the work. The first word picks the command, and the rest is read to suit it: pieces between bars
 * for add, an id with flags for update, an id alone for those in ACTIONS_ON_ID. An empty line
 * lists the tasks.
 */
import { fail, type ToolResult } from '../../agent/tools/result.ts';
import type { JsonObject } from '../../common/json.ts';
import { handleTasksAction, type TaskActionOptions } from './task-actions.ts';
import type { TaskStore } from './task-store.ts';

const ACTIONS_ON_ID = new Map([
  ['get', 'get'],
  ['rm', 'remove'],
  ['remove', 'remove'],
  ['on', 'enable'],
  ['off', 'disable'],
  ['run', 'run'],
]);

/**
 * A value with spaces needs quotes: `--name Daily news` gives only `Daily`.
 */
const FLAG = /--(schedule|name|prompt|notify|enabled)\s+(?:"([^"]*)"|'([^']*)'|(\S+))/g;

/** Runs a one-line task command, such as `add every 1h | News | Sum up the news` or `off <id>`. */
export async function handleTaskSlash(
  body: string,
  { store, source = 'cli', ...options }: TaskActionOptions & { store: TaskStore },
): Promise<ToolResult> {
  const act = (action: string, args: JsonObject = {}) => handleTasksAction(store, action, args, { ...options, source });
  const [word, rest] = firstWord(body);
  const command = word.toLowerCase() || 'list';
  const [id, flags] = firstWord(rest);

  if (command === 'list') return act('list');
  if (command === 'update') return act('update', { id, ...parseFlags(flags) });
  if (command === 'add') {
    // Bars inside the prompt survive: `every 1h | News | a | b` gives the prompt `a|b`, without
    // the spaces around the bar.
    const [schedule, name, ...prompt] = rest.split('|').map((piece) => piece.trim());
    if (prompt.length === 0) return fail(options.t('tasks.addUsage'));
    return act('add', { schedule, name, prompt: prompt.join('|') });
  }
  const action = ACTIONS_ON_ID.get(command);
  return action ? act(action, { id }) : fail(options.t('tasks.usage'));
}

function firstWord(text: string): [word: string, rest: string] {
  const trimmed = text.trim();
  const [word = ''] = trimmed.split(/\s/, 1);
  return [word, trimmed.slice(word.length).trim()];
}

function parseFlags(text: string): JsonObject {
  const flags: JsonObject = {};
  for (const [, key = '', doubleQuoted, singleQuoted, bare = ''] of text.matchAll(FLAG)) {
    const value = doubleQuoted ?? singleQuoted ?? bare;
    // These two become booleans, and a word outside the list, such as `off` or a typo, counts as
    // false. A repeated flag keeps its last value.
    flags[key] = key === 'notify' || key === 'enabled' ? /^(?:1|true|on|yes)$/i.test(value) : value;
  }
  return flags;
}
