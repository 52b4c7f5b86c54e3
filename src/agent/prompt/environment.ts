/*
 * Assembles the environment context from the arguments of a prompt. Each helper turns one group of
 * facts into text, or into an empty value when there is nothing to tell; section wraps what is
 * left in its tag, and paragraphs drops the empty pieces, so a condition in front of a piece is
 * enough to leave it out. Nothing is kept between calls, and the whole is wrapped once more at the
 * end.
 */
import { join, resolve } from 'node:path';
import type { SkillRecord } from '../../common/skill.ts';
import { preview } from '../../common/shorten.ts';
import type { MessageKey, Translate } from '../../platform/foundation/i18n/i18n.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import { isInside } from '../../platform/security/canonical-path.ts';
import { renderPlanState } from '../plan.ts';
import { renderSkills } from '../skills/listing.ts';
import type { SubagentBrief } from '../subagents/records.ts';
import type { PromptArgs, PromptInstance, PromptPlugin } from './args.ts';
import { dateLine, runtimeLines, terminalLine } from './machine.ts';
import { lines, paragraphs, section } from './sections.ts';
import { instructionSection } from './system.ts';

type AppDirs = Pick<Paths, 'apps' | 'mivos'>;

/**
 * Used when the arguments carry no instance, and so no paths.
 */
const DEFAULT_APP_DIRS: AppDirs = { apps: '~/.ostrel/apps', mivos: '~/.ostrel/mivos' };

/**
 * With each name cut by preview to 100, this bounds how much of the prompt the withheld files can
 * fill.
 */
const WITHHELD_NAMED = 10;

/**
 * A plugin whose name is not listed here is described as a third party's.
 */
const PLUGIN_DESCRIPTIONS = new Map<string, MessageKey>([
  ['wechat-rorevur', 'prompt.pluginWechatRorevur'],
  ['feishu', 'prompt.pluginFeishu'],
  ['telegram', 'prompt.pluginTelegram'],
  ['slack', 'prompt.pluginSlack'],
  ['wecom', 'prompt.pluginWecom'],
]);

/**
 * The local snapshot that goes out as the first user message of every request and is never stored. What changes
 * least comes first, so that consecutive requests share as long a leading text as they can.
 */
export function buildEnvironmentContext(args: PromptArgs): string {
  const { channel, workspaceRoot, instance, memory, agentsMd, subagentBrief, plugins, summary, plan } = args;
  const { t } = args.i18n;
  const onWeb = channel === 'web';
  // The order of these pieces is the order in the text. The note that instruction files were
  // truncated goes with the global part only when the project's text is blank; otherwise the
  // system prompt's agents_md section carries it, and it would appear twice.
  const parts = paragraphs(
    section('subagent_task', subagentBrief && briefLines(subagentBrief, t)),
    runtimeLines(t),
    section('channel_plugins', plugins && pluginLines(plugins, instance?.configPath, t)),
    lines(t('prompt.workspace', { workspace: workspaceRoot }), dateLine(t)),
    instance && instanceLines(instance, t),
    section('skills', lines(renderSkills(args.skills ?? [], t, args.skillsOmitted), evolveLine(args.skillsEvolve, t))),
    agentsMd &&
      instructionSection('agents_md_global', agentsMd.globalText, agentsMd.truncated && !agentsMd.text.trim(), t),
    withheldLine(args.withheld ?? [], t),
    section('first_run', memory?.isEmpty() && t('prompt.firstRun')),
    section('memory_snapshot', memory?.snapshot()),
    section('ostrel_apps', onWeb && appLines(args.apps ?? [], instance?.paths ?? DEFAULT_APP_DIRS, t)),
    section('web_runtime', onWeb && workspaceRoot && webLines(workspaceRoot, t)),
    instance?.sessionId && sessionLine(instance, t),
    channel === 'cli' && terminalLine(t, args.terminal),
    section('history_summary', summary && t('prompt.historySummary', { summary })),
    section('plan_state', plan?.length ? renderPlanState(plan, t) : ''),
  );
  return section('environment_context', parts);
}

/** Whether an app is the user's own, came from the market, or ships with the program. */
export function classifyAppSource({ dir }: Pick<SkillRecord, 'dir'>, dirs: AppDirs): 'user' | 'mivo' | 'bundled' {
  // An app without a directory counts as the user's own. With apps in /h/apps and mivos in
  // /h/mivos, /h/mivos/x gives 'mivo' and /opt/x gives 'bundled'.
  if (!dir || isInside(resolve(dir), resolve(dirs.apps))) return 'user';
  return isInside(resolve(dir), resolve(dirs.mivos)) ? 'mivo' : 'bundled';
}

function briefLines({ name, task, dir, depth, maxDepth }: SubagentBrief, t: Translate): string {
  // A missing directory is stated outright, not left out. With a maxDepth of 2, a subagent at
  // depth 1 may fork and one at depth 2 may not.
  return lines(
    t('prompt.subagentRole', { name: name || t('prompt.subagentUnnamed') }),
    task && t('prompt.subagentGoal', { task }),
    dir ? t('prompt.subagentDir', { dir }) : t('prompt.subagentNoDir'),
    t('prompt.subagentDesktop'),
    t('prompt.subagentReport'),
    depth < maxDepth ? t('prompt.subagentMayFork') : t('prompt.subagentNoFork'),
  );
}

function pluginLines(plugins: readonly PromptPlugin[], configPath: string | undefined, t: Translate): string {
  // Disabled plugins are listed too, with their state, so the model can tell one that is switched
  // off from one that is absent.
  const items = plugins.map(({ name, enabled }) =>
    t('prompt.pluginItem', {
      name,
      state: enabled ? t('prompt.pluginStateOn') : t('prompt.pluginStateOff'),
      description: t(PLUGIN_DESCRIPTIONS.get(name) ?? 'prompt.pluginThirdParty'),
    }),
  );
  const intro = t('prompt.pluginsIntro', { config: configPath || '~/.ostrel/config.json' });
  return lines(intro, ...items, t('prompt.pluginsHowto'), t('prompt.pluginsMessage'));
}

function instanceLines({ model, configPath, paths, skillDirs }: PromptInstance, t: Translate): string {
  // Model and configuration path may be empty and then lose their line; the directories are always
  // given. The length is compared with 0 because lines accepts no number as a piece.
  return lines(
    model && t('prompt.currentModel', { model }),
    configPath && t('prompt.configPath', { path: configPath }),
    t('prompt.runtimeRoot', { path: paths.root }),
    t('prompt.sessionsDir', { path: paths.sessions }),
    t('prompt.memoryDir', { path: paths.memory }),
    t('prompt.localSkillsDir', { path: paths.skills }),
    t('prompt.logsDir', { path: paths.logs }),
    skillDirs.length > 0 && t('prompt.skillDirs', { dirs: skillDirs.join('; ') }),
  );
}

/** The files may be a hostile command's, and without number. */
function withheldLine(files: readonly string[], t: Translate): string {
  if (files.length === 0) return '';
  const named = files.slice(0, WITHHELD_NAMED).map((file) => preview(file, 100));
  // Twelve files give ten names followed by ', …'; exactly ten give no ellipsis.
  return t('prompt.instructionsWithheld', { files: named.join(', ') + (files.length > named.length ? ', …' : '') });
}

/**
 * Without a mode the text for asking is used, so only 'off' silences this line. The skills section
 * therefore appears even when there are no skills.
 */
function evolveLine(mode: string | undefined, t: Translate): string {
  if (mode === 'off') return '';
  return mode === 'auto' ? t('skills.evolveAuto') : t('skills.evolveAsk');
}

function appLines(apps: readonly SkillRecord[], dirs: AppDirs, t: Translate): string {
  // Returning here keeps the introduction from standing without a list; section then drops the tag
  // as well.
  if (apps.length === 0) return '';
  // The user's own apps carry no tag, so an untagged item means 'user'.
  const tags = { user: '', mivo: t('prompt.appTagMivo'), bundled: t('prompt.appTagBundled') };
  const items = apps.map((app) => {
    const { name: id, title } = app;
    // A title equal to the id would only repeat it, so the plain form is used.
    const item = title && title !== id ? t('prompt.appItem', { id, name: title }) : t('prompt.appItemPlain', { id });
    return item + tags[classifyAppSource(app, dirs)];
  });
  return lines(t('prompt.appsIntro', { appsDir: dirs.apps, mivosDir: dirs.mivos }), ...items);
}

/**
 * Needs a workspace, which the caller checks: joined to an empty root, the paths would become
 * relative.
 */
function webLines(workspaceRoot: string, t: Translate): string {
  return t('prompt.webRuntime', { uploads: join(workspaceRoot, 'uploads'), mounts: join(workspaceRoot, 'mounts') });
}

function sessionLine({ sessionId, sessionRestored }: PromptInstance, t: Translate): string {
  // The restored value is filled in either way, so one message serves both new and resumed
  // sessions.
  return t('prompt.session', { id: sessionId, restored: sessionRestored ? t('prompt.restored') : '' });
}
