/*
 * Holds the chat's slash commands and runs the one that a line names. `handleSlash` splits the
 * line, looks the word up in `COMMANDS` and awaits the function it finds there, or passes a text
 * such as `exit` back to its caller. The commands share no state of their own: they act on the
 * harness and speak through the `ui`. Several catch their failures and complain, but an error that
 * a command lets through rejects `handleSlash`.
 */
import { listUserMessages } from '../../../agent/sessions/readers.ts';
import { summarizeSkills } from '../../../agent/skills/listing.ts';
import { errorMessage } from '../../../common/errors.ts';
import { formatUserMessageRow } from '../../../common/message/row.ts';
import { splitSlashCommand } from '../../../common/slash-command.ts';
import { taskStoreForPaths } from '../../../features/automation/task-store.ts';
import { c } from '../../../platform/foundation/colors.ts';
import { recordSecurityEvent } from '../../../platform/foundation/log/security-log.ts';
import type { AgentHarness } from '../../../runtime/harness/contract.ts';
import { baseLine } from '../kb/base-line.ts';
import { skillRowParts } from '../text/rows.ts';
import { plainText } from '../text/sanitize.ts';
import { terminalSize } from '../text/width.ts';
import type { ChatUi } from './chat-ui.ts';
import { modelCommand } from './model-command.ts';
import { languageCommand, sessionsPicker } from './pickers.ts';

/**
 * The result is ignored apart from being awaited, so a command may be synchronous or return a
 * promise.
 */
type SlashCommand = (harness: AgentHarness, ui: ChatUi, argument: string) => unknown;

const newSession: SlashCommand = (harness, ui) => {
  harness.newSession();
  ui.say(ui.t('cli.newSession'));
};

const compact: SlashCommand = (harness, ui) => {
  ui.say(ui.t('cli.compactRunning'));
  // The returned promise keeps `handleSlash` waiting until compaction has ended.
  return ui.whileBusy(async () => {
    const outcome = await harness.compactNow();
    // A failure arrives as a status with its error; any status other than `failed` and `done` is
    // reported as nothing to compact.
    if (outcome.status === 'failed') ui.complain(ui.t('cli.compactFailed', { error: outcome.error }));
    else ui.say(ui.t(outcome.status === 'done' ? 'cli.compactDone' : 'cli.compactNothing'));
  });
};

const usage: SlashCommand = ({ session }, ui) => {
  const { promptTokens: prompt, completionTokens: completion, totalTokens: total } = session.usage;
  ui.say(ui.t('cli.usage', { prompt, completion, total }));
};

const messages: SlashCommand = async ({ session, paths }, ui) => {
  // The rows are listed by path and session id, not taken from the session object, so pending
  // writes must land first or the latest messages could be absent.
  await session.flush();
  const rows = listUserMessages(paths, session.id).map((message) => formatUserMessageRow(message));
  ui.say(ui.t(rows.length > 0 ? 'cli.messagesHeader' : 'cli.messagesNone'), ...rows);
};

const skills: SlashCommand = (harness, { t, say, write }) => {
  // Skills are loaded again on each call, so the list also brings the harness up to date.
  const loaded = harness.reloadSkills();
  const header = [t('cli.skillsColName'), t('cli.skillsColVersion'), t('cli.skillsColDesc')].join('  ');
  say(loaded.length > 0 ? header : t('cli.skillsNone'));
  for (const skill of loaded) {
    // The width is read for every row, so a resize midway affects the rows still to come.
    const { name, version, description } = skillRowParts(skill, terminalSize().cols);
    write(`${c.cyan(name)}${c.gray(`  ${version}  ${description}`)}\n`);
  }
  // Printed for an empty list as well, where it follows the notice that there are no skills.
  const { total, byDir } = summarizeSkills(loaded);
  say('', t('cli.skillsTotal', { count: total }), ...byDir.map(({ dir, count }) => `- ${dir}: ${count}`));
};

const reload: SlashCommand = (harness, { t, say, complain }) => {
  // An error takes precedence over `reloaded`; without one, the flag tells a real change from an
  // unchanged configuration.
  const { error, reloaded } = harness.reloadConfig({ force: true });
  if (error) complain(t('cli.reloadFailed', { error }));
  else say(reloaded ? t('cli.reloadDone', { model: harness.model }) : t('cli.reloadUnchanged'));
};

const autoRun: SlashCommand = async (harness, ui, argument) => {
  // Without an argument the command toggles: full access becomes `off`, any other mode becomes
  // `on`.
  const wanted = argument || (harness.access === 'full' ? 'off' : 'on');
  if (wanted === 'off') {
    harness.setAccessMode('default');
    ui.say(ui.t('cli.autoRunDisabled'));
  } else if (wanted !== 'on') {
    ui.complain(ui.t('ostrel.autoRunUsage'));
  } else if (await ui.confirm(ui.t('cli.fullAccessConfirm'))) {
    harness.setAccessMode('full');
  } else {
    // Only a declined confirmation gets here. Access stays as it was, and the refusal is entered
    // in the security log.
    const { paths, session, security, workspaceRoot: resource } = harness;
    recordSecurityEvent(
      { logsDir: paths.logs, sessionId: session.id, security },
      { kind: 'access', action: 'full_access_on', resource, result: 'rejected', rule: 'approval' },
    );
  }
};

const kb: SlashCommand = async (harness, ui, argument) => {
  const { t, say } = ui;
  if (!harness.knowledge) return say(t('knowledge.disabled'));
  // `use a b` gives the action `use` and the ids `a` and `b`; `use` alone has no ids and falls
  // through to the listing.
  const [action, ...ids] = argument.split(' ');
  try {
    if (action === 'use' && ids.length > 0) say(t('cli.kbBound', { ids: harness.setKnowledge(ids).join(', ') }));
    else if (action === 'clear') {
      harness.setKnowledge([]);
      say(t('cli.kbCleared'));
    } else await listBases(harness, ui);
  } catch (error) {
    ui.complain(errorMessage(error));
  }
};

async function listBases({ knowledge, knowledgeBound }: AgentHarness, { t, say, write }: ChatUi): Promise<void> {
  // Without knowledge or a way to list it, the result is an empty list, and the user still gets
  // the notice and the hint.
  const bases = (await knowledge?.listKbs?.()) ?? [];
  if (bases.length === 0) say(t('knowledge.noKbs'));
  for (const base of bases) {
    // The star marks a base that is bound to the session; the others are indented by the same two
    // columns.
    write(`${knowledgeBound.includes(base.id) ? c.cyan('* ') : '  '}${plainText(baseLine(base, t))}\n`);
  }
  say(t('cli.kbHint'));
}

const task: SlashCommand = async ({ paths, logger }, { t, say, complain }, body) => {
  // Loaded on the first use of the command, so other chats do not load it.
  const { handleTaskSlash } = await import('../../../features/automation/task-slash.ts');
  const { content, isError } = await handleTaskSlash(body, { store: taskStoreForPaths(paths), t, logger });
  (isError ? complain : say)(content);
};

/** A text in place of a command is a request to the chat's loop. */
const COMMANDS: Record<string, SlashCommand | 'exit' | 'retry'> = {
  help: (_harness, { write, t }) => write(`${t('cli.help.text')}\n`),
  exit: 'exit',
  quit: 'exit',
  new: newSession,
  reset: newSession,
  sessions: sessionsPicker,
  compact,
  model: modelCommand,
  language: languageCommand,
  usage,
  messages,
  skills,
  reload,
  'auto-run': autoRun,
  retry: 'retry',
  task,
  kb,
};

/**
 * The names carry no slash, and include aliases such as `quit` and `reset`.
 */
export const SLASH_COMMANDS = Object.keys(COMMANDS);

/** Runs a line that begins with a slash, and says how the chat goes on. */
export async function handleSlash(line: string, harness: AgentHarness, ui: ChatUi): Promise<'exit' | 'retry' | 'done'> {
  const { word, argument } = splitSlashCommand(line);
  // Only the table's own keys count; a plain lookup of `/constructor` would find an inherited
  // function and call it.
  const command = Object.hasOwn(COMMANDS, word) ? COMMANDS[word] : undefined;
  if (typeof command === 'string') return command;
  if (command) await command(harness, ui, argument);
  else ui.complain(ui.t('cli.unknownSlash', { cmd: word }));
  return 'done';
}
