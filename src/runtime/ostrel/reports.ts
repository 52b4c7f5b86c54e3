/*
 * Each command here answers with a text and leaves the configuration alone. It takes what it needs
 * from the harness, hands it to a helper that gathers or formats it, and wraps the translated
 * lines with `ok`. Even bad news, such as a failed update check, comes back as a successful
 * answer.
 */
import { listUserMessages } from '../../agent/sessions/readers.ts';
import { summarizeSkills } from '../../agent/skills/listing.ts';
import { ok } from '../../agent/tools/result.ts';
import { errorMessage } from '../../common/errors.ts';
import { formatUserMessageRow } from '../../common/message/row.ts';
import { renderMcpStatus } from '../../features/mcp/status.ts';
import { doctorReport, renderDoctorReport } from '../doctor.ts';
import { describeUpdate } from '../update-check.ts';
import type { Command } from './runtime.ts';

export const usage: Command = ({ harness: { session, i18n } }) => {
  const { promptTokens: prompt, completionTokens: completion, totalTokens: total } = session.usage;
  return ok(i18n.t('ostrel.usage', { prompt, completion, total }));
};

/** From the session's file, so that compaction hides none. */
export const messages: Command = async ({ harness: { session, paths, i18n } }) => {
  // The list is read from disk, so what the session has not yet written must get there first, or
  // the newest messages could be missing.
  await session.flush();
  const rows = listUserMessages(paths, session.id).map((message) => formatUserMessageRow(message));
  return ok([i18n.t(rows.length > 0 ? 'ostrel.messagesHeader' : 'ostrel.messagesNone'), ...rows].join('\n'));
};

export const skills: Command = ({ harness }) => {
  // The skills are loaded anew, so the list and its total agree with what the session uses from
  // here on.
  const loaded = harness.reloadSkills();
  const { total, byDir } = summarizeSkills(loaded);
  const lines = [
    ...loaded.map(({ name, description }) => `- ${name}: ${description}`),
    '',
    harness.i18n.t('ostrel.skillsTotal', { count: total }),
    ...byDir.map(({ dir, count }) => `- ${dir}: ${count}`),
  ];
  return ok(lines.join('\n'));
};

export const doctor: Command = ({ harness: { config, paths, i18n }, getMcp }) =>
  ok(renderDoctorReport(doctorReport({ config, paths, i18n, mcpStatus: getMcp?.()?.status() }), i18n));

/**
 * A host without MCP, or one whose manager is still null, gives an empty list instead of an error.
 */
export const mcp: Command = ({ harness, getMcp }) => ok(renderMcpStatus(getMcp?.()?.status() ?? [], harness.i18n));

export const update: Command = async ({ harness }) => {
  const { t } = harness.i18n;
  // The rejection becomes text here, so a registry that cannot be reached does not make the
  // command fail.
  return ok(await describeUpdate(t).catch((error) => t('ostrel.updateCheckFailed', { message: errorMessage(error) })));
};
