import { listSessionSummaries } from '../../../agent/sessions/listing.ts';
import { resolveSkillDirs } from '../../../agent/skills/dirs.ts';
import { loadSkills } from '../../../agent/skills/loader.ts';
import type { Config } from '../../../common/config.ts';
import { asTexts, isRecord } from '../../../common/json.ts';
import { resolveMcpTransport } from '../../../platform/foundation/config/mcp-transport.ts';
import type { I18n } from '../../../platform/foundation/i18n/i18n.ts';
import type { Paths } from '../../../platform/foundation/paths.ts';
import { print } from '../output.ts';
import type { Run } from '../run.ts';
import { formatSessionRow } from '../text/rows.ts';
import { plainText } from '../text/sanitize.ts';

const SESSIONS_SHOWN = 20;

function printList(rows: string[], whenEmpty: string): void {
  print(...(rows.length > 0 ? rows.map(plainText) : [whenEmpty]));
}

export function printSessions(paths: Paths, { t }: I18n): void {
  const sessions = listSessionSummaries(paths).slice(0, SESSIONS_SHOWN);
  const rows = sessions.map((session) => formatSessionRow(session, t));
  printList(rows, t('cli.sessionsNone'));
}

export function printSkills({ config, paths, logger, i18n }: Run): void {
  const skills = loadSkills(resolveSkillDirs(paths, config.security.workspaceRoot, config.skills), logger);
  const rows = skills.map(({ name, description }) => `- ${name}: ${description}`);
  printList(rows, i18n.t('index.skills.none'));
}

/** As configured: nothing is started or connected. */
export function printMcpServers(config: Config, { t }: I18n): void {
  // An entry that is no object is for `doctor` to report.
  const servers = Object.entries(config.mcp.servers ?? {}).filter(([, server]) => isRecord(server));
  const rows = servers.map(([name, server]) => {
    const { url, command, args, enabled } = server;
    const transport = resolveMcpTransport(server);
    const target = transport === 'http' || transport === 'sse' ? url : [command, ...asTexts(args)].join(' ');
    return `- ${name} [${transport}] ${t(enabled === false ? 'mcp.cliDisabled' : 'mcp.cliEnabled')}: ${target ?? ''}`;
  });
  printList(rows, t('mcp.none'));
}
