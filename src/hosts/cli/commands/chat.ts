import { existsSync } from 'node:fs';
import { basename, join } from 'node:path';
import { createKnowledgeClient, shouldUseKnowledgeService } from '../../../features/knowledge/client.ts';
import { c } from '../../../platform/foundation/colors.ts';
import { loadConfig } from '../../../platform/foundation/config/store.ts';
import { startupIssues } from '../../../platform/foundation/config/validation.ts';
import { createI18n } from '../../../platform/foundation/i18n/i18n.ts';
import { pkgVersion } from '../../../platform/foundation/version.ts';
import type { AgentHarness } from '../../../runtime/harness/contract.ts';
import { createHarness } from '../../../runtime/harness/harness.ts';
import { startCli } from '../chat/chat-loop.ts';
import { createChatUi } from '../chat/chat-ui.ts';
import { subagentProgress } from '../chat/turn-printer.ts';
import { exitWhenDrained, print } from '../output.ts';
import type { Run } from '../run.ts';

interface ChatOptions {
  /** An id, or the path of a session's file. */
  sessionId?: string;
  /** Follows `session.restore` unless given. */
  restoreLatest?: boolean;
}

export async function startChat(run: Run, options: ChatOptions = {}): Promise<void> {
  const configured = await ensureConfigured(run);
  if (!configured) return;
  const { config, paths, logger, i18n } = configured;

  const sessionId = options.sessionId && basename(options.sessionId, '.jsonl');
  if (options.sessionId && !existsSync(join(paths.sessions, `${sessionId}.jsonl`))) {
    print(
      c.red(i18n.t('index.chat.sessionNotFound', { id: options.sessionId })),
      c.gray(i18n.t('index.chat.sessionListHint')),
    );
    process.exitCode = 1;
    return;
  }

  // The service asks only while it serves a call of the harness.
  const fromHarness = { getMcp: () => harness.mcp, getBoundKbs: () => harness.knowledgeBound };
  const knowledge = shouldUseKnowledgeService(config)
    ? createKnowledgeClient({ paths, config, logger, ...fromHarness })
    : null;
  const harness: AgentHarness = createHarness({
    config,
    paths,
    logger,
    knowledgeProvider: knowledge,
    sessionId,
    restoreLatest: options.restoreLatest ?? config.session.restore !== 'none',
    hooks: { onSubagentEvent: (event): void => ui.write(subagentProgress(event)) },
  });
  if ((sessionId || options.restoreLatest) && !harness.sessionRestored)
    print(c.yellow(i18n.t('index.chat.notResumed')));
  const ui = createChatUi(harness);
  const succeeded = await startCli(harness, ui, { version: pkgVersion() }).finally(knowledge?.close);
  // Background jobs and open connections would keep the process alive. A script has only the status to go by.
  await exitWhenDrained(succeeded || process.stdin.isTTY ? 0 : 1);
}

/** The run with a configuration that can chat, after the wizard if need be; null when there is none to be had. */
async function ensureConfigured(run: Run): Promise<Run | null> {
  const issuesOf = ({ config, i18n }: Run) => startupIssues(config, i18n.t);
  if (issuesOf(run).length > 0 && process.stdin.isTTY && process.stdout.isTTY) {
    const { runOnboarding } = await import('../wizard/onboarding.ts');
    if (!(await runOnboarding({ paths: run.paths, i18n: run.i18n })).saved) return null;
    const { config } = loadConfig(run.paths.config);
    run = { ...run, config, i18n: createI18n(config) };
  }

  const issues = issuesOf(run).map((issue) => `  - ${issue}`);
  if (issues.length === 0) return run;
  const { t } = run.i18n;
  print(c.yellow(t('index.chat.setupIncomplete')), ...issues, '', c.gray(t('index.chat.runConfig')));
  return null;
}
